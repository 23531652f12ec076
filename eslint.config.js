import { readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path/posix';
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import tseslint from 'typescript-eslint';

/**
 * Subfolders from top to bottom: their files import only from folders further down. `*` stands for the files directly in
 * the outer folder.
 */
const layers = {
  '.': ['server', 'src', 'contract'],
  'src/app': ['pages', 'core', 'ui', 'domain'],
  server: [
    'testing',
    '*',
    'jobs',
    'sample',
    'rendering',
    'areas',
    'matching',
    'submissions',
    'artists',
    'calendar',
    'outbox',
    'http',
    'auth',
    'workplaces',
    'catalog',
    'media',
    'base',
    'database',
  ],
  'server/areas/studios': ['*', 'counter', 'today', 'profile', 'agenda', 'team', 'requests', 'stations'],
  'server/submissions': ['proposals', 'appointments', 'lifecycle', 'views', '*'],
  'src/app/core': [
    'testing',
    '*',
    'links',
    'native',
    'unsent',
    'pictures',
    'lists',
    'server-state',
    'api',
    'frame',
    'pull-to-refresh',
    'navigation',
    'session',
    'language',
    'http',
    'device',
  ],
  'src/app/domain': [
    'dictionary',
    'artists',
    'bookings',
    'pictures',
    'studios',
    'requests',
    'brief',
    'contacts',
    'dates',
    'catalog',
    '*',
  ],
};

/** Returns a pattern for the files directly in a folder. */
const filesIn = (folder) =>
  `(${readdirSync(new URL(folder, import.meta.url))
    .filter((name) => /^[^.]+\.ts$/.test(name))
    .join('|')})$`;

/** Returns patterns for the folders and files above a folder, in its own list and in those of the outer folders. */
function above(folder) {
  if (folder === '.') return [];
  const outer = dirname(folder);
  const names = layers[outer] ?? [];
  const higher = names.slice(0, names.indexOf(basename(folder)));
  return [...higher.map((name) => (name === '*' ? filesIn(outer) : `${name}/`)), ...above(outer)];
}

/** Exceptions that need something from a folder above them. */
const upwards = ['server/database/connect.ts', 'server/database/schema/columns.ts', 'src/app/core/routes.ts'];

/** The folders in `src/app/pages`. Others may import files directly in such a folder, but not from its subfolders. */
const areas = readdirSync(new URL('src/app/pages', import.meta.url), { withFileTypes: true })
  .filter((entry) => entry.isDirectory())
  .map(({ name }) => name);

/** Rules for the files in `src/`. */
const appPatterns = [
  {
    regex: '^(\\.\\./)+contract/(?!limits\\.ts)',
    allowTypeImports: true,
    message: 'Import only types from the contract. Schemas would add weight to every download.',
  },
  {
    regex: `^(\\.\\./)+(${areas.join('|')})/.+/`,
    message: 'Import only files directly in the folder of another area, not from its subfolders.',
  },
];

/** Returns what the files in a folder may not import. */
const restrictions = (folder) => [
  {
    regex: `^\\.{1,2}/(\\.\\./)*(${[...above(folder), 'src/app/(core|ui|pages)/'].join('|')})`,
    message: 'Imports point in one direction: see ARCHITECTURE.md.',
  },
  ...(folder.startsWith('src') ? appPatterns : []),
  ...(/^(server|contract|src.app.domain)/.test(folder)
    ? [{ group: ['@angular/*'], message: 'Don’t import Angular here.' }]
    : []),
];

/** ESLint only applies the last rule that matches, so each one includes those of the outer folders. */
const importRules = Object.entries(layers).flatMap(([outer, names]) =>
  names.map((name) => ({
    files: [join(outer, name === '*' ? '*.ts' : `${name}/**/*.ts`)],
    // Tests may use everything in their part of the project.
    ignores: outer === '.' ? [] : outer === 'src/app' ? upwards : [...upwards, '**/*.spec.ts'],
    rules: { 'no-restricted-imports': ['error', { patterns: restrictions(join(outer, name)) }] },
  })),
);

export default defineConfig(
  globalIgnores(['dist', 'data', '.angular', 'android', 'ios', 'coverage', 'test-results']),
  {
    files: ['**/*.ts'],
    extends: [tseslint.configs.recommended, tseslint.configs.stylistic],
    rules: {
      '@typescript-eslint/consistent-type-imports': ['error', { fixStyle: 'inline-type-imports' }],
      '@typescript-eslint/consistent-type-definitions': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { ignoreRestSiblings: true, argsIgnorePattern: '^_' }],
    },
  },
  {
    files: ['server/**/*.ts'],
    languageOptions: { parserOptions: { project: 'tsconfig.node.json' } },
    rules: {
      '@typescript-eslint/await-thenable': 'error',
      '@typescript-eslint/no-floating-promises': [
        'error',
        {
          // Queries are thenables, and run only once they are awaited.
          checkThenables: true,
          allowForKnownSafePromises: [{ from: 'package', package: 'fastify', name: 'FastifyReply' }],
        },
      ],
      '@typescript-eslint/no-misused-promises': [
        'error',
        // The database pool awaits `onConnect`, although its types say otherwise.
        { checksVoidReturn: { properties: false } },
      ],
    },
  },
  {
    files: ['src/app/**/*.ts', 'src/*.ts'],
    extends: [angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      '@angular-eslint/component-class-suffix': 'off',
      '@angular-eslint/directive-class-suffix': 'off',
      '@angular-eslint/directive-selector': 'off',
      '@angular-eslint/component-selector': 'off',
      '@angular-eslint/no-input-rename': 'off',
      '@angular-eslint/no-output-native': 'off',
      // The compiler checks which language features browsers lack, but not these.
      'no-restricted-properties': [
        'error',
        ...['parse', 'canParse'].map((property) => ({ object: 'URL', property, message: 'Use parseUrl.' })),
      ],
      'no-restricted-syntax': [
        'error',
        // On iOS 16, a script that contains such a pattern doesn't run at all.
        ...['Literal[regex.pattern=/\\(\\?<[=!]/]', 'Literal[regex.flags=/v/]'].map((selector) => ({
          selector,
          message: 'The browsers of iOS 16 can’t read this pattern.',
        })),
      ],
    },
  },
  {
    files: ['**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
    rules: {
      // Buttons and links of the UI kit render their own content, which the rule can't see.
      '@angular-eslint/template/elements-content': 'off',
    },
  },
  importRules,
);
