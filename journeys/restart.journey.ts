import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';
import { expect, test } from './journey.ts';

test('the server shuts down within seconds, even with open connections', async ({ dataDir }) => {
  test.slow();
  const settings = { PORT: '0', HOST: '127.0.0.1', DATA_DIR: join(dataDir, 'restarted'), SAMPLE_DATA: 'off' };
  const server = spawn(process.execPath, ['server/main.ts'], { env: { ...process.env, ...settings } });
  try {
    let said = '';
    server.stdout.on('data', (text) => (said += text));
    await expect.poll(() => said, { timeout: 60_000 }).toContain('Vellora is open');
    const upload = connect(Number(/open at \S+:(\d+)/.exec(said)?.[1]), '127.0.0.1');
    const type = 'Content-Type: multipart/form-data; boundary=x\r\nContent-Length: 9999';
    upload.write(
      `POST /api/media/upload?kind=reference HTTP/1.1\r\nHost: localhost\r\n${type}\r\n\r\n--x\r\n`,
    );
    await once(upload, 'connect');

    const begun = Date.now();
    server.kill('SIGTERM');
    server.kill('SIGTERM');
    expect(await once(server, 'exit')).toEqual([0, null]);
    expect(Date.now() - begun).toBeLessThan(15_000);
  } finally {
    server.kill('SIGKILL');
  }
});
