// npm test: runs all checks, starting with those that find errors fastest.
import { ensureBuild } from './build.mjs';
import { ensurePackages, runNow } from './project.mjs';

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
runNow('node', ['scripts/chromium.ts']);
ensureBuild();
console.log('\n— journeys');
runNow('playwright', ['test']);
