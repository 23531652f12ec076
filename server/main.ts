import { SECOND } from './base/clock.ts';
import { readSettings } from './base/settings.ts';
import { describeDatabase } from './database/connect.ts';
import { diskShortage } from './database/embedded.ts';
import { serve } from './serve.ts';

try {
  const settings = readSettings(process.env);
  const server = await serve(settings);
  console.log(`Vellora is open at ${server.url} with ${describeDatabase(settings)}`);
  if (server.samples) {
    const { password, people } = server.samples;
    console.log(`\nIt has sample accounts. Their password, shown only once: ${password}`);
    for (const { name, email, role } of people) console.log(`  ${email.padEnd(20)} ${name}, ${role}`);
  }

  let closing = false;
  const stop = () => {
    // Ctrl+C arrives twice: from the terminal, and from the command that started this server.
    if (closing) return;
    closing = true;
    // An unfinished upload or an unresponsive mail server must not delay the next start.
    setTimeout(() => process.exit(), 10 * SECOND);
    void server.close().finally(() => process.exit());
  };
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
  if (!settings.databaseUrl) {
    const watch = setInterval(() => {
      const shortage = diskShortage(settings.dataDir);
      if (!shortage) return;
      clearInterval(watch);
      console.error(shortage);
      process.exitCode = 1;
      stop();
    }, SECOND);
  }
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
