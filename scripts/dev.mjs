// npm run dev: restarts the server and reloads the page whenever a file is saved.
import { ensureBuild } from './build.mjs';
import { ensurePackages, runOn } from './project.mjs';

ensurePackages();
ensureBuild();

const tools = [
  runOn('node', ['--watch', 'server/main.ts'], { PORT: '3000', WEB_ORIGIN: 'http://localhost:4200' }),
  // Without this, `ng serve` would use the PORT that is set for the server.
  runOn('ng', ['serve'], { PORT: '4200' }),
];
const stop = () => tools.forEach((tool) => tool.kill());
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
tools.forEach((tool) => tool.on('exit', stop));
