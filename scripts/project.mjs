// What every command of the project needs first: its packages, and a way to run its own tools.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const modules = join(root, 'node_modules');
const stamp = join(modules, '.installed');
const bin = join(modules, '.bin');
const windows = process.platform === 'win32';

/** The environment in which the project's own Node and tools come before the machine's. */
const ownTools = { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH}` };

/** Installs the packages when the lock file has changed since the last time. */
export function ensurePackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  console.log('Installing packages…');
  // A folder that is in use keeps what it has: only a first install starts from nothing.
  const command = existsSync(modules) ? 'install' : 'ci';
  runNow('npm', [command, '--no-audit', '--no-fund', '--loglevel=error']);
  writeFileSync(stamp, lock);
}

/** Runs a tool to its end; ends this process with the same exit code when it fails. */
export function runNow(command, args, { quiet = false } = {}) {
  const { status, error, stdout, stderr } = spawnSync(command, args, {
    cwd: root,
    stdio: quiet ? 'pipe' : 'inherit',
    encoding: 'utf8',
    shell: windows,
    env: ownTools,
  });
  if (error) console.error(error.message);
  if (quiet && status !== 0) console.error(stdout + stderr);
  if (status !== 0) process.exit(status ?? 1);
}

/** Starts a tool that goes on until it is stopped. */
export function runOn(command, args, env = {}) {
  return spawn(command, args, { cwd: root, stdio: 'inherit', shell: windows, env: { ...ownTools, ...env } });
}
