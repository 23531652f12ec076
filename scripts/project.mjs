// What every command of the project needs first: its packages, and a way to run its own tools.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const modules = join(root, 'node_modules');
const stamp = join(modules, '.installed');
/** npm writes it last: where it is missing, an installation was broken off. */
const whole = join(modules, '.package-lock.json');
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
  refuseOldNode();
  console.log('Installing packages…');
  // A folder that is in use keeps what it has: only a first install, or one broken off, starts from nothing.
  const command = existsSync(whole) ? 'install' : 'ci';
  rmSync(whole, { force: true });
  // Where NODE_ENV says "production", npm would leave out what builds the app.
  runNow('npm', [command, '--include=dev', '--no-audit', '--no-fund', '--loglevel=error']);
  writeFileSync(stamp, lock);
}

/** For an older one npm leaves packages out without a word, and every build fails from then on. */
function refuseOldNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return;
  console.error(`Node.js ${process.versions.node} is too old. Take 20.19+, 22.12+, or 24 and later.`);
  process.exit(1);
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
