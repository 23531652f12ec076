import { sql } from 'drizzle-orm';
import { connectToServer } from '../server/database/connect.ts';
import type { Figure } from './figures.ts';
import { newAccount } from './costs.ts';
import { openSlowPhone } from './slow-phone.ts';

const PEOPLE = 5000;

/** Measures how long an artist's phone is unresponsive while it opens a waiting list with thousands of entries. */
export async function measureWaitingList(url: string, database: string): Promise<Figure[]> {
  const page = await openSlowPhone();
  const artist = newAccount('ARTIST');
  const answer = await page.request.post(`${url}/api/auth/register`, { data: artist });
  if (!answer.ok()) throw new Error(`Signing up returned ${answer.status()}`);
  await fill(database, artist.email);

  await page.addInitScript(() => {
    const stops: number[] = [];
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) stops.push(duration);
    }).observe({ type: 'longtask' });
    Object.assign(globalThis, { stops });
  });
  await page.goto(`${url}/artista/lista-attesa`);
  await page.getByText('cliente1@example.org', { exact: true }).waitFor();
  await page.waitForLoadState('networkidle');
  const longest = await page.evaluate<number>('Math.max(0, ...stops)');
  await page.context().browser()?.close();
  return [
    {
      what: `slow phone, ${PEOPLE} people waiting: longest task`,
      measured: Math.round(longest),
      unit: 'ms',
      atMost: 2500,
    },
  ];
}

async function fill(database: string, email: string): Promise<void> {
  const { db, close } = await connectToServer(database);
  await db.execute(
    sql`UPDATE artists SET onboarded = true FROM users WHERE users.id = user_id AND email = ${email}`,
  );
  await db.execute(sql`INSERT INTO waitlist_entries (artist_id, name, email, needed_hours, notice_hours, note, created_at)
    SELECT artists.id, 'Cliente ' || n, 'cliente' || n || '@example.org', 3, 24, 'Un ramo di pesco', now() + make_interval(secs => n)
    FROM users JOIN artists ON user_id = users.id, generate_series(1, ${PEOPLE}::int) n WHERE users.email = ${email}`);
  await close();
}
