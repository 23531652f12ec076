// Shared by all commands of the project: installs the packages, and runs the project's own tools.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const modules = join(root, 'node_modules');
const stamp = join(modules, '.installed');
/** npm writes this file last. If it is missing, an installation was interrupted. */
const whole = join(modules, '.package-lock.json');
const bin = join(modules, '.bin');
const windows = process.platform === 'win32';

/** Environment in which the project's own Node and tools take precedence over the machine's. */
const ownTools = { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH}` };

/** Installs the packages if the lock file has changed since the last installation. */
export function ensurePackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  refuseOldNode();
  console.log('Installing packages…');
  // Updates the folder in place, because it may be in use. Only a first or interrupted installation starts from
  // scratch.
  const command = existsSync(whole) ? 'install' : 'ci';
  rmSync(whole, { force: true });
  // With NODE_ENV=production, npm would leave out the build tools.
  runNow('npm', [command, '--include=dev', '--loglevel=error']);
  writeFileSync(stamp, lock);
}

/** On older versions, npm leaves out packages without an error, and every build fails. */
function refuseOldNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return;
  console.error(`Node.js ${process.versions.node} is too old. Install 20.19+, 22.12+, or 24 and later.`);
  process.exit(1);
}

/** Runs a tool and waits for it to finish. If the tool fails, exits with the same code. */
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

/** Starts a tool that runs until it is stopped. */
export function runOn(command, args, env = {}) {
  return spawn(command, args, { cwd: root, stdio: 'inherit', shell: windows, env: { ...ownTools, ...env } });
}
