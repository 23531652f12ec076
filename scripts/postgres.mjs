/**
 * Runs a command with a temporary PostgreSQL server, whose URL is in `TEST_DATABASE_URL`:
 *
 *   node scripts/postgres.mjs -- vitest run server
 *
 * The server only listens on this machine, on a free port. It is removed with all its data afterwards.
 */
import { execFileSync, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const [command, ...parameters] = process.argv.slice(process.argv.indexOf('--') + 1);
if (!process.argv.includes('--') || !command) {
  console.error('Usage: node scripts/postgres.mjs -- <command> [argument …]');
  process.exit(2);
}

const isRoot = process.getuid?.() === 0;
const programs = findPrograms() ?? installPrograms();
const owner = isRoot ? systemUser('postgres') : {};
const folder = mkdtempSync(join(tmpdir(), 'vellora-postgres-'));
if (isRoot) chownSync(folder, owner.uid, owner.gid);

let server;
try {
  const port = await freePort();
  const password = randomBytes(16).toString('hex');
  server = await startServer(port, password);
  const url = `postgres://postgres:${password}@127.0.0.1:${port}/postgres`;
  process.exitCode = await run(command, parameters, { ...process.env, TEST_DATABASE_URL: url });
} finally {
  if (server?.exitCode === null) {
    server.kill('SIGINT');
    await once(server, 'exit');
  }
  rmSync(folder, { recursive: true, force: true });
}

/** Returns the folder with `postgres` and `initdb`: Debian's newest version, or otherwise one in the PATH. */
function findPrograms() {
  const root = '/usr/lib/postgresql';
  const versions = existsSync(root) ? readdirSync(root).sort((a, b) => Number(b) - Number(a)) : [];
  const debian = versions.map((version) => join(root, version, 'bin'));
  const all = [...debian, ...(process.env.PATH ?? '').split(delimiter)];
  return all.find((path) => existsSync(join(path, 'initdb')) && existsSync(join(path, 'postgres')));
}

function installPrograms() {
  if (isRoot && existsSync('/usr/bin/apt-get')) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    const install = ['install', '--yes', '--no-install-recommends', 'postgresql'];
    for (const step of [['update'], install]) execFileSync('apt-get', step, { env, stdio: 'inherit' });
  }
  const found = findPrograms();
  if (found) return found;
  console.error('PostgreSQL is missing: install it and make sure that `initdb` is in the PATH.');
  process.exit(1);
}

/** PostgreSQL refuses to run as root. */
function systemUser(name) {
  const id = (kind) => Number(execFileSync('id', [kind, name], { encoding: 'utf8' }));
  return { uid: id('-u'), gid: id('-g') };
}

async function freePort() {
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = probe.address();
  probe.close();
  await once(probe, 'close');
  return port;
}

async function startServer(port, password) {
  const options = { ...owner, cwd: folder };
  const data = join(folder, 'data');
  const passwordFile = join(folder, 'password');
  writeFileSync(passwordFile, password, { mode: 0o600 });
  if (isRoot) chownSync(passwordFile, owner.uid, owner.gid);
  const access = ['--username=postgres', '--auth=scram-sha-256', `--pwfile=${passwordFile}`];
  const form = ['--encoding=UTF8', '--locale=C', '--no-sync'];
  execFileSync(join(programs, 'initdb'), [`--pgdata=${data}`, ...access, ...form], options);

  // The data doesn't have to survive a crash, so nothing waits for the disk.
  const speed = ['-F', '-c', 'synchronous_commit=off', '-c', 'full_page_writes=off'];
  const place = ['-D', data, '-h', '127.0.0.1', '-p', String(port), '-k', folder, '-N', '300'];
  const child = spawn(join(programs, 'postgres'), [...place, ...speed], {
    ...options,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  let log = '';
  child.stderr.on('data', (text) => (log = (log + text).slice(-10_000)));
  while (!log.includes('ready to accept connections')) {
    if (child.exitCode !== null) throw new Error(`PostgreSQL did not start:\n${log}`);
    await wait(50);
  }
  return child;
}

/** Runs the command until it exits. Passes on signals instead of exiting, so that the data is still deleted. */
async function run(file, args, env) {
  const child = spawn(file, args, { env, stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
  const [code] = await once(child, 'exit');
  return code ?? 1;
}
