// npm start: whatever is missing is installed and built, then the server runs until it is stopped.
import { constants } from 'node:os';
import { ensureBuild, removeOldBuilds } from './build.mjs';
import { ensurePackages, runOn } from './project.mjs';

ensurePackages();
ensureBuild();
removeOldBuilds();

// Signals come this far because package.json lets this command take the shell's place, where there is `exec`.
const server = runOn('node', ['server/main.ts']);
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));
// Killed, it has no code of its own. Whoever watches over this command must see that it was no end by itself.
server.on('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal]));
