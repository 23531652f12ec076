// npm test: everything that must hold, in the order in which it is quickest to know that it doesn't.
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { ensureBuild } from './build.mjs';
import { ensurePackages, runNow } from './project.mjs';

/** The journeys need a Chromium; on Debian it can be installed from here. */
function ensureChromium() {
  const names = ['chromium', 'chromium-browser', 'google-chrome'];
  const folders = (process.env.PATH ?? '').split(delimiter);
  if (process.env.CHROMIUM ?? names.some((name) => folders.some((folder) => existsSync(join(folder, name)))))
    return;
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) {
    console.error('The journeys need Chromium: install it, or name it in CHROMIUM.');
    process.exit(1);
  }
  console.log('Installing Chromium…');
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
  runNow('apt-get', ['update', '-qq'], quiet);
  runNow('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], quiet);
}

const steps = [
  ['format', 'prettier', ['--check', '--log-level', 'warn', '.']],
  ['lint', 'eslint', ['.']],
  ['types', 'tsc', ['--build', '--noEmit']],
  ['texts in every language', 'node', ['scripts/messages.mjs', '--check']],
  ['rules and server', 'vitest', ['run']],
  ['pages and widgets', 'ng', ['test']],
];

ensurePackages();
for (const [title, command, args] of steps) {
  console.log(`\n— ${title}`);
  runNow(command, args);
}
ensureChromium();
ensureBuild();
console.log('\n— journeys');
runNow('playwright', ['test']);
