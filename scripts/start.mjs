// npm start: installs and builds whatever is missing, then runs the server until it is stopped.
import { constants } from 'node:os';
import { ensureBuild, removeOldBuilds } from './build.mjs';
import { ensurePackages, runOn } from './project.mjs';

ensurePackages();
ensureBuild();
removeOldBuilds();

// Signals reach this process because package.json starts it with `exec`, if the shell supports that.
const server = runOn('node', ['server/main.ts']);
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));
// A killed process has no exit code. A supervisor must see that it didn't end normally.
server.on('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal]));
