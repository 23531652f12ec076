/**
 * `npm run admin -- anna@example.org` gives that account access to the staff pages. Append `off` to revoke
 * it.
 */
import { setAdmin } from './areas/admin/rights.ts';
import { readSettings } from './base/settings.ts';
import { connect, describeDatabase } from './database/connect.ts';

const [email = '', wish = 'on'] = process.argv.slice(2);
try {
  if (!email.includes('@') || !['on', 'off'].includes(wish)) {
    throw new Error('Usage: npm run admin -- anna@example.org [off]');
  }
  const settings = readSettings(process.env);
  const connection = await connect(settings);
  const isDone = await setAdmin(connection.db, email, wish === 'on').finally(() => connection.close());
  const database = describeDatabase(settings);
  if (!isDone) {
    throw new Error(
      `No account in ${database} has the confirmed email address ${email}. Its owner can confirm it with “Password dimenticata” on the sign-in page.`,
    );
  }
  console.log(
    `${email} ${wish === 'on' ? 'now has' : 'no longer has'} access to the staff pages of ${database}.`,
  );
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
