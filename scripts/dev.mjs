// npm run dev: the server restarts and the page reloads whenever a file is saved.
import { ensureBuild } from './build.mjs';
import { ensurePackages, runOn } from './project.mjs';

ensurePackages();
ensureBuild();

const tools = [
  runOn('node', ['--watch', 'server/main.ts'], { PORT: '3000', WEB_ORIGIN: 'http://localhost:4200' }),
  // It would rather listen on a PORT that is set for the server.
  runOn('ng', ['serve'], { PORT: '4200' }),
];
const stop = () => tools.forEach((tool) => tool.kill());
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
tools.forEach((tool) => tool.on('exit', stop));
