import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { AppointmentList, ProjectDetail } from '../../contract/projects.ts';
import type { StudioRole } from '../../contract/studios.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries, workWindows } from '../database/schema/calendar.ts';
import { studioRequests } from '../database/schema/projects.ts';
import { studioGuests, studioMembers } from '../database/schema/studios.ts';
import { openTestApp } from '../testing.ts';
import { inDays, newRequest, workEveryDay } from '../testing/exchange.ts';
import { Browser } from '../testing/people.ts';
import { joinStudio, newStudio } from '../testing/studios.ts';
import { placeLine, workplacesOf } from './workplace.ts';

const { app, db } = await openTestApp();

/** Somebody of a studio in Milano who belongs to one in Torino, too. */
async function traveller(role: StudioRole) {
  const home = await newStudio(db, { name: 'Casa', city: 'Milano', citySlug: 'milano' });
  const other = await newStudio(db, { name: 'Po', city: 'Torino', citySlug: 'torino' });
  const nina = await joinStudio(app, db, home.id, 'ARTIST', { intent: 'ARTIST', city: 'Milano' });
  const { id: userId, email, name } = nina.user;
  await workEveryDay(db, userId);
  const [artist] = await db.select().from(artists).where(eq(artists.userId, userId));
  const [member] = await db
    .insert(studioMembers)
    .values({ studioId: other.id, userId, email, name, role, status: 'ACTIVE' })
    .returning();
  /** As the settings store it, from eleven o'clock on the first day. */
  const announce = (
    city: string,
    [first, last]: [number, number],
    kind: 'GUEST_SPOT' | 'CONVENTION' = 'GUEST_SPOT',
  ) =>
    db.insert(workWindows).values({
      ...{ artistId: artist.id, kind, title: `A ${city}`, city, citySlug: city.toLowerCase() },
      ...{ startsAt: inDays(first, 11), endsAt: inDays(last, 19) },
    });
  const worksOn = async (day: number, submissionId?: string) => {
    const session = { personId: userId, startsAt: inDays(day, 9), submissionId };
    const [{ studioId, place }] = await workplacesOf(db, [session]);
    return [placeLine(place), [home, other].find(({ id }) => id === studioId)?.name];
  };
  return { ...nina, home, other, artist, member, announce, worksOn };
}

it('is where somebody is that day, whoever has announced it', async () => {
  const { other, member, announce, worksOn } = await traveller('GUEST');
  const stay = { startsAt: inDays(10, 0), endsAt: inDays(20, 23) };
  await db.insert(studioGuests).values({ ...stay, studioId: other.id, memberId: member.id, name: 'Nina' });
  await announce('Bologna', [3, 5]);
  await announce('Torino', [12, 18]);
  await announce('Rimini', [15, 16], 'CONVENTION');

  expect(await worksOn(2)).toEqual(['Casa, Milano', 'Casa']);
  expect(await worksOn(3)).toEqual(['Bologna', undefined]);
  expect(await worksOn(10)).toEqual(['Po, Torino', 'Po']);
  expect(await worksOn(12)).toEqual(['Po, Torino', 'Po']);
  expect(await worksOn(15)).toEqual(['A Rimini, Rimini', undefined]);
  expect(await worksOn(21)).toEqual(['Casa, Milano', 'Casa']);
});

it('is of several studios the one that gave the request, or whose city was announced', async () => {
  const { other, artist, member, announce, worksOn } = await traveller('ARTIST');
  await announce('Torino', [3, 5]);
  expect(await worksOn(2)).toEqual(['Milano', undefined]);
  expect(await worksOn(4)).toEqual(['Po, Torino', 'Po']);

  const { id: submissionId, project } = await newRequest(db, artist);
  const given = { state: 'ASSIGNED', source: 'STUDIO', assigneeId: member.id, submissionId } as const;
  await db.insert(studioRequests).values({ ...given, studioId: other.id, projectId: project.id });
  expect(await worksOn(2, submissionId)).toEqual(['Po, Torino', 'Po']);
});

it('is known to the client before a date is chosen, and changes when the appointment moves', async () => {
  const { browser, id: memberId, home, artist, announce } = await traveller('GUEST');
  const desk = await joinStudio(app, db, home.id, 'RECEPTION');
  await announce('Bologna', [3, 5]);
  const { id, project } = await newRequest(db, artist);
  const slots = [2, 3].map((day) => ({ startsAt: inDays(day, 10), durationMin: 60 }));
  await browser.post(`/studio/requests/${id}/proposal`, {
    priceCents: 9000,
    estimatedHours: 1,
    sessions: 1,
    slots,
  });
  const client = new Browser(app);
  const path = `/me/projects/${project.publicToken}`;
  const [{ proposal }] = (await client.get(path)).json<ProjectDetail>().replies;
  expect(proposal?.slots.map(({ place }) => place?.city)).toEqual(['Milano', 'Bologna']);

  await client.post(`${path}/artists/${artist.slug}/accept`, { slotId: proposal?.slots[1].id });
  const next = async () => {
    const list = (await client.get(`/me/appointments?tokens=${project.publicToken}`)).json<AppointmentList>();
    const [{ studioId }] = await db
      .select()
      .from(calendarEntries)
      .where(eq(calendarEntries.submissionId, id));
    return { id: list.next?.id, city: list.next?.place?.city, studioId };
  };
  const booked = await next();
  expect(booked).toMatchObject({ city: 'Bologna', studioId: null });
  const later = { startsAt: inDays(6, 10), durationMin: 60, notify: false };
  await browser.post(`/studio/calendar/bookings/${booked.id}/reschedule`, later);
  expect(await next()).toMatchObject({ city: 'Milano', studioId: home.id });

  // The desk learns of a journey that was announced later.
  const check = async () => {
    const asked = { memberId, startsAt: inDays(6, 15), durationMin: 60 };
    const answer = await desk.browser.post(`/studios/${home.id}/calendar/bookings/check`, asked);
    return answer.json().conflicts.map(({ rule }: { rule: string }) => rule);
  };
  expect(await check()).toEqual([]);
  await announce('Roma', [6, 7]);
  expect(await check()).toEqual(['OUTSIDE_AVAILABILITY']);
  expect(await next()).toMatchObject({ city: 'Milano', studioId: home.id });
});
