import { defineConfig } from 'vitest/config';

/** Tests that need no browser: domain rules, the contract and the server. */
export default defineConfig({
  test: {
    environment: 'node',
    testTimeout: 20_000,
    hookTimeout: 60_000,
    projects: [
      {
        extends: true,
        test: {
          name: 'rules',
          include: ['src/app/domain/**/*.spec.ts', 'contract/**/*.spec.ts'],
          setupFiles: ['src/test-clock.ts'],
        },
      },
      { extends: true, test: { name: 'server', include: ['server/**/*.spec.ts'] } },
    ],
  },
});
