import { readdirSync } from 'node:fs';
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import tseslint from 'typescript-eslint';

/** The server's folders, from top to bottom. Each may only import from those below it. */
const floors = [
  'testing',
  'sample',
  'areas',
  'matching',
  'exchange',
  'artists',
  'calendar',
  'outbox',
  'auth',
  'workplaces',
  'catalog',
  'media',
  'base',
  'database',
];

/** Exceptions that need something from a folder above them. */
const upwards = ['server/database/connect.ts', 'server/database/schema/columns.ts'];

/** Folders that each folder may not import from, so that imports only point in one direction. */
const rooms = [
  { files: ['src/app/domain/**/*.ts'], closed: ['core', 'ui', 'pages', 'server'], also: ['@angular/*'] },
  { files: ['src/app/ui/**/*.ts'], closed: ['core', 'pages', 'server'] },
  { files: ['src/app/core/**/*.ts'], closed: ['pages', 'server'], except: ['src/app/core/routes.ts'] },
  { files: ['src/app/pages/**/*.ts'], closed: ['server'] },
  { files: ['server/**/*.ts'], closed: ['core', 'ui', 'pages'], also: ['@angular/*'] },
  ...floors.map((floor, index) => ({
    files: [`server/${floor}/**/*.ts`],
    closed: ['core', 'ui', 'pages', ...floors.slice(0, index)],
    also: ['@angular/*'],
    except: ['**/*.spec.ts', ...upwards],
  })),
  { files: ['contract/**/*.ts'], closed: ['core', 'ui', 'pages', 'domain', 'server'], also: ['@angular/*'] },
];

/** The folders in `src/app/pages`. Others may import files directly in such a folder, but not from its subfolders. */
const areas = readdirSync(new URL('src/app/pages', import.meta.url), { withFileTypes: true })
  .filter((entry) => entry.isDirectory())
  .map(({ name }) => name);

const appPatterns = [
  {
    regex: '^(\\.\\./)+contract/(?!limits\\.ts)',
    allowTypeImports: true,
    message: 'The app takes only types from the contract: schemas would travel to every browser.',
  },
  {
    regex: `^(\\.\\./)+(${areas.join('|')})/.+/`,
    message: 'The folders of another area are its own business.',
  },
];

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
  ...rooms.map(({ files, closed, also = [], except = [] }) => ({
    files,
    ignores: except,
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            ...(also.length ? [{ group: also, message: 'This room stays free of the framework.' }] : []),
            {
              regex: `^\\.{1,2}/(.*/)?(${closed.join('|')})/`,
              message: 'Imports point one way: see ARCHITECTURE.md.',
            },
            ...(files[0].startsWith('src/') ? appPatterns : []),
          ],
        },
      ],
    },
  })),
);
