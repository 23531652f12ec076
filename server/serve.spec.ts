import { existsSync } from 'node:fs';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { serve } from './serve.ts';
import { testSettings } from './testing.ts';

it('doesn’t open the database when the port is taken', async () => {
  const other = createServer().listen(0);
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  const settings = testSettings({ port });
  await expect(serve(settings)).rejects.toThrow(`Port ${port}`);
  other.close();
  expect(existsSync(join(settings.dataDir, 'db'))).toBe(false);
});
