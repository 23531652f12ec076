import { defineConfig } from 'vitest/config';

/** The tests that need no page: domain rules, the contract and the server. */
export default defineConfig({
  test: {
    include: ['src/app/domain/**/*.spec.ts', 'contract/**/*.spec.ts', 'server/**/*.spec.ts'],
    environment: 'node',
    testTimeout: 20_000,
    hookTimeout: 60_000,
  },
});
