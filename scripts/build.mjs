// Builds the app, unless nothing that goes into it has changed since the last build.
import { existsSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync, constants, gzipSync } from 'node:zlib';
import { ensurePackages, root, runNow } from './project.mjs';

const sources = ['src', 'public', 'contract', 'angular.json', 'package-lock.json', 'tsconfig.json'];
const stamp = join(root, 'dist', '.built');

/** Names, sizes and times of all files below a path: changes whenever one of them does. */
function fingerprint(path) {
  const stats = statSync(path);
  if (stats.isFile()) return `${path}:${stats.size}:${stats.mtimeMs}\n`;
  return readdirSync(path)
    .sort()
    .map((name) => fingerprint(join(path, name)))
    .join('');
}

/** Text files are packed once here, so that serving them costs nothing. */
function compress(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true, recursive: true })) {
    if (!entry.isFile() || !/\.(js|css|json|svg|txt)$/.test(entry.name)) continue;
    const file = join(entry.parentPath, entry.name);
    const bytes = readFileSync(file);
    if (bytes.length < 1024) continue;
    writeFileSync(
      `${file}.br`,
      brotliCompressSync(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 10 } }),
    );
    writeFileSync(`${file}.gz`, gzipSync(bytes, { level: 9 }));
  }
}

/** The site's own address stands in links that people share: it is a part of the build. */
function siteOrigin() {
  const { WEB_ORIGIN, PORT = '3000' } = process.env;
  return new URL(WEB_ORIGIN || `http://localhost:${PORT}`).origin;
}

export function ensureBuild() {
  const origin = siteOrigin();
  const now = origin + sources.map((source) => fingerprint(join(root, source))).join('');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return;
  console.log('Building the app…');
  const define = `VELLORA_WEB_ORIGIN=${JSON.stringify(origin)}`;
  runNow('ng', ['build', '--define', define], { quiet: true });
  compress(join(root, 'dist', 'browser'));
  writeFileSync(stamp, now);
}

if (process.argv[1] === import.meta.filename) {
  ensurePackages();
  ensureBuild();
}
