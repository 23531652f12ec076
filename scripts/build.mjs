// Builds the app if any of its sources have changed since the last build.
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync, gzipSync } from 'node:zlib';
import { ensurePackages, root, runNow } from './project.mjs';

const sources = [
  'src',
  'public',
  'contract',
  'angular.json',
  'package-lock.json',
  'tsconfig.json',
  'scripts/join-scripts.mjs',
];
const builds = join(root, 'dist');

/** Returns names, sizes and modification times of all files below a path, to detect changes. */
function fingerprint(path) {
  const stats = statSync(path);
  if (stats.isFile()) return `${path}:${stats.size}:${stats.mtimeMs}\n`;
  return readdirSync(path)
    .sort()
    .map((name) => fingerprint(join(path, name)))
    .join('');
}

/** Compresses text files at build time, so that the server doesn't have to. */
function compress(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true, recursive: true })) {
    if (!entry.isFile() || !/\.(js|css|json|svg|txt)$/.test(entry.name)) continue;
    const file = join(entry.parentPath, entry.name);
    const bytes = readFileSync(file);
    if (bytes.length < 1024) continue;
    writeFileSync(`${file}.br`, brotliCompressSync(bytes));
    writeFileSync(`${file}.gz`, gzipSync(bytes, { level: 9 }));
  }
}

/**
 * Creates each build in a folder of its own, which only appears once it is complete. Running servers keep using theirs.
 */
export function ensureBuild() {
  const content = sources.map((source) => fingerprint(join(root, source))).join('');
  const name = `app-${createHash('sha1').update(content).digest('hex').slice(0, 12)}`;
  const folder = join(builds, name);
  if (!existsSync(folder)) {
    console.log('Building the app…');
    const draft = join(builds, `draft-${process.pid}`);
    runNow('ng', ['build', '--output-path', draft], { quiet: true });
    runNow('node', [join(import.meta.dirname, 'join-scripts.mjs'), draft]);
    compress(join(draft, 'browser'));
    // Another process may have created the same build meanwhile.
    if (existsSync(folder)) rmSync(draft, { recursive: true });
    else renameSync(draft, folder);
  }
  writeFileSync(join(builds, 'newest'), name);
}

/** Keeps the ten newest builds, because a running server may still use one of them. */
export function removeOldBuilds() {
  const madeAt = (name) => statSync(join(builds, name)).mtimeMs;
  const names = readdirSync(builds).filter((name) => name.startsWith('app-'));
  const old = names.sort((one, other) => madeAt(other) - madeAt(one)).slice(10);
  for (const name of old) rmSync(join(builds, name), { recursive: true });
}

if (process.argv[1] === import.meta.filename) {
  ensurePackages();
  ensureBuild();
}
