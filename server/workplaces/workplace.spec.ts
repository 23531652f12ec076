import { setTimeout as wait } from 'node:timers/promises';
import { and, eq, isNull } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { WalkIn } from '../../contract/discovery.ts';
import type { AppointmentList, ProjectDetail } from '../../contract/projects.ts';
import type { StudioOverview, StudioRole } from '../../contract/studios.ts';
import { missedSessions } from '../areas/artist-calendar/absences.ts';
import { comingSessions } from '../areas/artist-calendar/agenda.ts';
import { changeProfile } from '../areas/artist-work/own-profile.ts';
import { isoNow } from '../base/clock.ts';
import { addAppointment } from '../calendar/calendar-writes.ts';
import type { NewEntry } from '../calendar/entries.ts';
import { outbox } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries, openSlots, workWindows } from '../database/schema/calendar.ts';
import { studioRequests } from '../database/schema/projects.ts';
import { stations, studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import { TEMPLATES, type TemplateData } from '../outbox/templates.ts';
import { changeWorkplaces, findLostPlaces } from '../submissions/appointments/workplace-changes.ts';
import { offerDate } from '../submissions/proposals/gap-offers.ts';
import { openTestApp } from '../testing.ts';
import { Browser } from '../testing/people.ts';
import { joinStudio, newStudio } from '../testing/studios.ts';
import { inDays, newRequest, workEveryDay } from '../testing/submissions.ts';
import { placeLine, resolvePlaces, workplacesOf } from './workplace.ts';

const { app, db } = await openTestApp();

/** The upcoming appointments that the artist is going to miss. */
const missed = async (artist: typeof artists.$inferSelect) =>
  missedSessions(db, artist, await comingSessions(db, artist.userId));

/** An artist who belongs to a studio in Milano, and has the given role in another one in Torino. */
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
  /** Announces a guest spot or convention as the settings page does, starting at 11:00 on the first day. */
  const announce = (
    city: string,
    [first, last]: [number, number],
    kind: 'GUEST_SPOT' | 'CONVENTION' = 'GUEST_SPOT',
    venue: string | null = null,
  ) =>
    db.insert(workWindows).values({
      ...{ artistId: artist.id, kind, title: `A ${city}`, venue, city, citySlug: city.toLowerCase() },
      ...{ startsAt: inDays(first, 11), endsAt: inDays(last, 19) },
    });
  /** Cancels all guest spots, conventions and stays. */
  const stayHome = () =>
    changeWorkplaces(db, artist, async (tx) => {
      await tx.delete(workWindows).where(eq(workWindows.artistId, artist.id));
      await tx.delete(studioGuests).where(eq(studioGuests.memberId, member.id));
    });
  const worksOn = async (day: number, submissionId?: string) => {
    const session = { personId: userId, startsAt: inDays(day, 9), submissionId };
    const [plan] = await resolvePlaces(db, [session]);
    const [place] = await workplacesOf(db, [plan]);
    return [placeLine(place), [home, other].find(({ id }) => id === plan.studioId)?.name];
  };
  return { ...nina, home, other, artist, member, announce, stayHome, worksOn };
}

it('finds an artist’s workplace from announced guest spots and conventions, and from stays that a studio entered', async () => {
  const { other, member, announce, worksOn } = await traveller('GUEST');
  const stay = { startsAt: inDays(10, 0), endsAt: inDays(20, 23) };
  await db.insert(studioGuests).values({ ...stay, studioId: other.id, memberId: member.id, name: 'Nina' });
  await announce('Bologna', [3, 5]);
  await announce('Torino', [12, 18], 'GUEST_SPOT', 'Po Tattoo');
  await announce('Rimini', [15, 16], 'CONVENTION');

  expect(await worksOn(2)).toEqual(['Casa, Milano', 'Casa']);
  expect(await worksOn(3)).toEqual(['Bologna', undefined]);
  expect(await worksOn(10)).toEqual(['Po, Torino', 'Po']);
  expect(await worksOn(12)).toEqual(['Po, Torino', 'Po']);
  expect(await worksOn(15)).toEqual(['A Rimini, Rimini', undefined]);
  expect(await worksOn(21)).toEqual(['Casa, Milano', 'Casa']);
});

it('doesn’t send the coordinates of the city as those of the studio', async () => {
  const { user } = await traveller('GUEST');
  const plans = await resolvePlaces(db, [{ personId: user.id, startsAt: inDays(2, 9) }]);
  const places = await workplacesOf(db, plans);
  expect(places).toEqual([{ venue: 'Casa', address: null, city: 'Milano', lat: null, lng: null }]);
});

it('picks the studio that handed out the request, or the one in the announced city', async () => {
  const { home, other, artist, member, announce, worksOn } = await traveller('ARTIST');
  await announce('Torino', [3, 5]);
  expect(await worksOn(2)).toEqual(['Casa, Milano', 'Casa']);
  expect(await worksOn(4)).toEqual(['Po, Torino', 'Po']);

  const { id: submissionId, project } = await newRequest(db, artist);
  const given = { state: 'ASSIGNED', source: 'STUDIO', assigneeId: member.id, submissionId } as const;
  await db.insert(studioRequests).values({ ...given, studioId: other.id, projectId: project.id });
  expect(await worksOn(2, submissionId)).toEqual(['Po, Torino', 'Po']);

  // Clients who found the artist directly are sent to the studio chosen for her page, even after it is renamed.
  await changeProfile(db, artist, { studioName: 'Casa' });
  expect(await worksOn(2)).toEqual(['Casa, Milano', 'Casa']);
  expect(await worksOn(2, submissionId)).toEqual(['Po, Torino', 'Po']);
  const owner = await joinStudio(app, db, home.id, 'OWNER');
  await owner.browser.call('PATCH', `/studios/${home.id}`, { name: 'Bottega' });
  expect(await worksOn(2)).toEqual(['Bottega, Milano', 'Casa']);
});

it('finds the studio that a guest spot names, and never the one on the artist’s page', async () => {
  const { home, artist, announce, worksOn } = await traveller('ARTIST');
  await db.update(studios).set({ city: 'Torino', citySlug: 'torino' }).where(eq(studios.id, home.id));
  await changeProfile(db, artist, { city: 'Moncalieri', studioName: 'Casa' });
  await announce('Torino', [3, 4], 'GUEST_SPOT', 'PO');
  await announce('Torino', [6, 7], 'GUEST_SPOT', 'Giglio');
  expect(await worksOn(3)).toEqual(['Po, Torino', 'Po']);
  expect(await worksOn(6)).toEqual(['Giglio, Torino', undefined]);
});

it('a studio expects an artist from another city only on days when she is booked or has announced a visit', async () => {
  const { home, other, artist, user, announce, worksOn } = await traveller('ARTIST');
  await changeProfile(db, artist, { studioName: 'Casa' });
  const desks = await Promise.all([home, other].map(({ id }) => joinStudio(app, db, id, 'RECEPTION')));
  const expecting = async () => {
    const lists = [home, other].map(async ({ id, name }, index) => {
      const { roster } = (await desks[index].browser.get(`/studios/${id}/overview`)).json<StudioOverview>();
      return roster.length ? name : [];
    });
    return (await Promise.all(lists)).flat();
  };
  expect(await expecting()).toEqual(['Casa']);
  const session = { startsAt: inDays(0, 12), endsAt: inDays(0, 13), personId: user.id, studioId: other.id };
  const { id } = await db.transaction((tx) => addAppointment(tx, session));
  expect(await expecting()).toEqual(['Casa', 'Po']);
  await db.delete(calendarEntries).where(eq(calendarEntries.id, id));
  await announce('Torino', [0, 1]);
  expect(await expecting()).toEqual(['Po']);
  // The visit to Torino interrupts a longer guest spot.
  await announce('Bologna', [-1, 3]);
  expect(await worksOn(1)).toEqual(['Po, Torino', 'Po']);
  expect(await expecting()).toEqual(['Po']);
});

it('uses the artist’s city if the studio has none, as the walk-in board does', async () => {
  const studio = await newStudio(db, { name: 'Nuovo' });
  const { user } = await joinStudio(app, db, studio.id, 'ARTIST', { intent: 'ARTIST', city: 'Milano' });
  const [artist] = await db
    .update(artists)
    .set({ published: true })
    .where(eq(artists.userId, user.id))
    .returning();
  const time = { startsAt: inDays(2, 10), endsAt: inDays(2, 12) };
  const [{ id }] = await db
    .insert(openSlots)
    .values({ ...time, artistId: artist.id })
    .returning();
  const [shown] = (await new Browser(app).get(`/walk-ins?place=${id}`)).json<WalkIn[]>();
  const [place] = await workplacesOf(db, await resolvePlaces(db, [{ ...time, personId: user.id }]));
  expect([shown.city, placeLine(place)]).toEqual(['Milano', 'Nuovo, Milano']);
});

it('doesn’t place an artist in a studio that merely took the name on the artist’s page', async () => {
  const { home, other, artist, worksOn } = await traveller('ARTIST');
  await changeProfile(db, artist, { studioName: 'Da Nina' });
  for (const { id } of [home, other]) {
    const host = await joinStudio(app, db, id, 'OWNER');
    for (const name of ['Da Nina', 'Altrove']) {
      await host.browser.call('PATCH', `/studios/${id}`, { name });
      expect(await worksOn(2)).toEqual(['Da Nina, Milano', undefined]);
    }
  }
});

it('shows the client the city of each offered date, and updates it when the appointment is moved to another day', async () => {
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

  // The desk gets a warning about a guest spot that is announced after the booking.
  const check = async () => {
    const asked = { memberId, startsAt: inDays(6, 15), durationMin: 60 };
    const answer = await desk.browser.post(`/studios/${home.id}/calendar/bookings/check`, asked);
    return answer.json().conflicts.map(({ rule }: { rule: string }) => rule);
  };
  expect(await check()).toEqual([]);
  await announce('Roma', [6, 7]);
  expect(await check()).toEqual(['OUTSIDE_AVAILABILITY']);
  const { attention } = (await desk.browser.get(`/studios/${home.id}/overview`)).json<StudioOverview>();
  expect(attention).toMatchObject([{ kind: 'ARTIST_CONFLICT', data: { startsAt: inDays(6, 10) } }]);
  expect(await next()).toMatchObject({ city: 'Milano', studioId: home.id });
});

it('rejects a date whose city has changed since the client saw it, instead of booking it elsewhere', async () => {
  const { artist, announce } = await traveller('GUEST');
  await announce('Bologna', [3, 5]);
  const { id, project } = await newRequest(db, artist);
  await offerDate(db, artist, id, { startsAt: inDays(4, 10), durationMin: 60 });
  const client = new Browser(app);
  const path = `/me/projects/${project.publicToken}`;
  const choose = async () => {
    const [{ proposal }] = (await client.get(path)).json<ProjectDetail>().replies;
    const [{ id: slotId, place }] = proposal?.slots ?? [];
    return () => client.post(`${path}/artists/${artist.slug}/accept`, { slotId, city: place?.city });
  };
  const inBologna = await choose();
  await db.delete(workWindows).where(eq(workWindows.artistId, artist.id));
  expect((await inBologna()).json()).toMatchObject({ code: 'STATE_CHANGED' });
  const atHome = await choose();
  // The page warns the client, who may remember the city from the email.
  const [{ proposal }] = (await client.get(path)).json<ProjectDetail>().replies;
  expect(proposal?.slots).toMatchObject([{ place: { city: 'Milano' }, cityBefore: 'Bologna' }]);
  expect((await atHome()).json()).toMatchObject({ reply: { appointment: { place: { city: 'Milano' } } } });
});

describe('a booked appointment', () => {
  type Traveller = Awaited<ReturnType<typeof traveller>>;

  /** Books an appointment. `read` returns its place, then the old and new place from each email since the last call. */
  async function agree({ artist }: Traveller, day: number, studio: Partial<NewEntry> = {}) {
    const clientEmail = `${crypto.randomUUID()}@example.org`;
    const time = { startsAt: inDays(day, 10), endsAt: inDays(day, 12) };
    const entry = { clientName: 'Marta Rossi', clientEmail, personId: artist.userId, ...time, ...studio };
    const { id } = await db.transaction((tx) => addAppointment(tx, entry));
    const isMail = and(eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt));
    const ofClient = and(eq(outbox.toEmail, clientEmail), isMail);
    const stored = async () => (await db.select().from(calendarEntries).where(eq(calendarEntries.id, id)))[0];
    const read = async () => {
      const [place] = await workplacesOf(db, [await stored()]);
      const told = await db.delete(outbox).where(ofClient).returning({ data: outbox.data });
      const mails = told.map(({ data }) => data as { placeBefore: string; place: string });
      return [placeLine(place), ...mails.map((mail) => [mail.placeBefore, mail.place])];
    };
    return { id, read, stored };
  }

  it('has no place while its guest spot is on other days or in another city, and is at the same place again afterwards', async () => {
    const nina = await traveller('GUEST');
    const tour = { kind: 'GUEST_SPOT', title: 'Tour', venue: null };
    const path = '/studio/settings/windows';
    const ofNina = eq(workWindows.artistId, nina.artist.id);
    const announced = async () => `${path}/${(await db.select().from(workWindows).where(ofNina))[0].id}`;
    const change = async (city: string, [first, last]: [number, number], venue: string | null = null) => {
      const days = { startsAt: inDays(first, 0), endsAt: inDays(last, 23) };
      const answer = await nina.browser.call('PATCH', await announced(), { ...tour, ...days, city, venue });
      expect(answer.statusCode).toBe(200);
    };
    await nina.announce('Bologne', [3, 5]);
    const { read } = await agree(nina, 4);
    expect(await read()).toEqual(['Bologne']);
    // Another name of the same city is no news.
    await change('Bologna', [3, 5]);
    expect(await read()).toEqual(['Bologna']);
    // A typo isn't another city.
    await change('Bolonga', [3, 5], 'Giglio');
    expect(await read()).toEqual(['Giglio, Bolonga', ['Bologna', 'Giglio, Bolonga']]);
    await change('Bologna', [3, 5]);
    expect(await read()).toEqual(['Bologna', ['Giglio, Bolonga', 'Bologna']]);
    await change('Ferrara', [3, 5]);
    expect(await read()).toEqual([null, ['Bologna', null]]);
    await change('Bologna', [8, 9]);
    expect(await read()).toEqual([null]);
    await change('Bologna', [4, 9]);
    expect(await read()).toEqual(['Bologna', [null, 'Bologna']]);
    await change('Bologna', [4, 9], 'Ул. По 1');
    expect(await read()).toEqual(['Ул. По 1, Bologna', ['Bologna', 'Ул. По 1, Bologna']]);
    // The client gets no email if the guest spot is entered again before the first one is sent.
    await nina.browser.call('DELETE', await announced());
    const again = { ...tour, city: 'Bologna', startsAt: inDays(3, 0), endsAt: inDays(5, 23) };
    await nina.browser.post(path, { ...again, venue: 'ул. По, 1' });
    expect(await read()).toEqual(['ул. По, 1, Bologna']);
    await change('Bologna', [3, 5], 'Giglio');
    expect(await read()).toEqual(['Giglio, Bologna', ['ул. По, 1, Bologna', 'Giglio, Bologna']]);
    // A guest spot may also disappear while a client is choosing a date.
    await db.delete(workWindows).where(ofNina);
    await findLostPlaces(db);
    expect(await read()).toEqual([null, ['Giglio, Bologna', null]]);
    await findLostPlaces(db);
    expect(await read()).toEqual([null]);
  });

  it('has no place after its artist, a guest, was removed from the studio, unless the artist has announced another place', async () => {
    const nina = await traveller('GUEST');
    const { other, member, artist } = nina;
    const owner = await joinStudio(app, db, other.id, 'OWNER');
    const stay = { studioId: other.id, memberId: member.id, name: 'Nina' };
    await db.insert(studioGuests).values({ ...stay, startsAt: inDays(4, 0), endsAt: inDays(6, 23) });
    const [first, second] = [await agree(nina, 4), await agree(nina, 6)];
    expect([await first.read(), await second.read()]).toEqual([['Po, Torino'], ['Po, Torino']]);
    await nina.announce('Torino', [4, 5], 'GUEST_SPOT', 'Po');
    await nina.announce('Torino', [6, 7], 'GUEST_SPOT', 'Giglio');
    // Nina's page names the city of the guest studio, but she usually works in Milano.
    await db.update(artists).set({ city: 'Torino', citySlug: 'torino' }).where(eq(artists.id, artist.id));
    await owner.browser.call('DELETE', `/studios/${other.id}/team/${member.id}`);
    expect([await first.read(), await second.read()]).toEqual([
      [null, ['Po, Torino', null]],
      ['Giglio, Torino', ['Po, Torino', 'Giglio, Torino']],
    ]);
    const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'team-left'));
    const { lines } = TEMPLATES['team-left'].write(data as TemplateData<'team-left'>);
    expect(lines.slice(1)).toEqual([
      'Dove: Giglio, Torino',
      'Appuntamenti da spostare: 1. Avvisiamo noi i clienti di cui abbiamo l’email.',
    ]);
    await changeWorkplaces(db, artist, () => Promise.resolve());
    expect([await first.read(), await second.read()]).toEqual([[null], ['Giglio, Torino']]);
    expect(await missed(artist)).toMatchObject([{ id: first.id, place: 'Po, Torino' }]);
    // The studio no longer sees the guest's clients.
    expect([await first.stored(), await second.stored()]).toMatchObject([
      { studioId: null },
      { studioId: null },
    ]);
  });

  it('keeps its place when moved within the day, but gets a new one if its guest spot was cancelled, even at the same time', async () => {
    const nina = await traveller('ARTIST');
    const { id, read } = await agree(nina, 4);
    await nina.announce('Torino', [4, 5]);
    const move = async (startsAt: string) => {
      const path = `/studio/calendar/bookings/${id}/reschedule`;
      const answer = await nina.browser.post(path, { startsAt, durationMin: 120, notify: false });
      expect(answer.statusCode).toBe(204);
    };
    await move(inDays(4, 11));
    expect(await read()).toEqual(['Casa, Milano']);
    await move(inDays(5, 11));
    expect(await read()).toEqual(['Po, Torino', ['Casa, Milano', 'Po, Torino']]);
    await move(inDays(5, 12));
    expect(await read()).toEqual(['Po, Torino']);
    await nina.stayHome();
    expect(await read()).toEqual([null, ['Po, Torino', null]]);
    await move(inDays(5, 12));
    expect(await read()).toEqual(['Casa, Milano', ['Po, Torino', 'Casa, Milano']]);
  });

  it('for a guest stay leaves the studio if it is moved after the stay was cancelled', async () => {
    const nina = await traveller('GUEST');
    const { other, member, browser } = nina;
    const desk = await joinStudio(app, db, other.id, 'RECEPTION');
    const stay = { studioId: other.id, memberId: member.id, name: 'Nina' };
    await db.insert(studioGuests).values({ ...stay, startsAt: inDays(4, 0), endsAt: inDays(5, 23) });
    /** Returns the place after each of three moves by an hour. The stay is cancelled after the first. */
    const placesOf = async (by: Browser, day: number) => {
      const client = { clientName: 'Marta Rossi', status: 'CONFIRMED', stationId: null };
      const seat = { ...client, memberId: member.id, startsAt: inDays(day, 10), durationMin: 60 };
      const { id } = (await by.post(`/studios/${other.id}/calendar/bookings`, seat)).json();
      const places = [];
      for (const hour of [11, 12, 13]) {
        const to = { startsAt: inDays(day, hour), durationMin: 60, notify: false };
        await browser.post(`/studio/calendar/bookings/${id}/reschedule`, to);
        const [entry] = await db.select().from(calendarEntries).where(eq(calendarEntries.id, id));
        places.push(placeLine((await workplacesOf(db, [entry]))[0]));
        await nina.stayHome();
      }
      return places;
    };
    expect(await placesOf(desk.browser, 4)).toEqual(['Po, Torino', 'Casa, Milano', 'Casa, Milano']);
    // With conflict checks off, the artist can also book herself there without a stay.
    await db.update(studios).set({ preventConflicts: false }).where(eq(studios.id, other.id));
    expect(await placesOf(browser, 7)).toEqual(['Po, Torino', 'Po, Torino', 'Po, Torino']);
  });

  it('has to be moved when the journey to its studio is cancelled or leads elsewhere, even if the desk booked it', async () => {
    const nina = await traveller('ARTIST');
    const { other, browser } = nina;
    const owner = await joinStudio(app, db, other.id, 'OWNER');
    const days = { startsAt: inDays(4, 0), endsAt: inDays(5, 23) };
    const tour = { kind: 'GUEST_SPOT', title: 'Tour', city: 'Torino', venue: 'Po', ...days };
    await browser.post('/studio/settings/windows', tour);
    const [{ id }] = await db.select().from(workWindows).where(eq(workWindows.artistId, nina.artist.id));
    const own = await agree(nina, 4);
    const ofDesk = await agree(nina, 5, { studioId: other.id, deskStudioId: other.id });
    expect([await own.read(), await ofDesk.read()]).toEqual([['Po, Torino'], ['Po, Torino']]);
    const change = (city: string) =>
      browser.call('PATCH', `/studio/settings/windows/${id}`, { ...tour, city });
    const lost = [null, ['Po, Torino', null]];
    const regained = ['Po, Torino', [null, 'Po, Torino']];
    // A typo doesn't mean that the studio has cancelled the visit.
    await change('Tornio');
    expect(await own.read()).toEqual(['Po, Tornio', ['Po, Torino', 'Po, Tornio']]);
    await change('Torino');
    expect([(await own.read())[0], (await ofDesk.read())[0]]).toEqual(['Po, Torino', 'Po, Torino']);
    await change('Bologna');
    expect([await own.read(), await ofDesk.read()]).toEqual([lost, lost]);
    await change('Torino');
    expect([await own.read(), await ofDesk.read()]).toEqual([regained, regained]);
    // A convention interrupts the guest spot.
    await nina.announce('Rimini', [5, 5], 'CONVENTION');
    expect(await missed(nina.artist)).toMatchObject([{ id: ofDesk.id }]);
    await browser.call('DELETE', `/studio/settings/windows/${id}`);
    expect([await own.read(), await ofDesk.read()]).toEqual([lost, lost]);
    expect(await missed(nina.artist)).toMatchObject([{ id: own.id }, { id: ofDesk.id }]);
    const { attention } = (await owner.browser.get(`/studios/${other.id}/overview`)).json<StudioOverview>();
    expect(attention.map(({ data }) => [data.startsAt, data.away])).toEqual([
      [inDays(4, 10), true],
      [inDays(5, 10), true],
    ]);
    // The clients know that the artist won't be there, so the studio's new address is no news.
    await owner.browser.call('PATCH', `/studios/${other.id}`, { address: 'Via Po 1' });
    expect([await own.read(), await ofDesk.read()]).toEqual([[null], [null]]);
  });

  it('that has begun keeps its place when the guest spot is deleted, but gets none if it was cancelled before', async () => {
    const nina = await traveller('GUEST');
    const { other, member } = nina;
    const stay = { studioId: other.id, memberId: member.id, name: 'Nina' };
    await db.insert(studioGuests).values({ ...stay, startsAt: inDays(-9, 0), endsAt: inDays(-8, 23) });
    await nina.announce('Bologna', [-4, 4]);
    const [atStudio, onTour, coming] = [await agree(nina, -9), await agree(nina, -4), await agree(nina, 4)];
    const owner = await joinStudio(app, db, other.id, 'OWNER');
    await owner.browser.call('DELETE', `/studios/${other.id}/team/${member.id}`);
    await nina.stayHome();
    const yesterday = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 12) };
    await db.update(calendarEntries).set(yesterday).where(eq(calendarEntries.id, coming.id));
    await nina.announce('Bologna', [-4, 4]);
    expect([await atStudio.read(), await onTour.read(), await coming.read()]).toEqual([
      ['Po, Torino'],
      ['Bologna'],
      [null, ['Bologna', null]],
    ]);
  });

  it('follows an artist who leaves the studio to a station in their next one, if it’s in the same city', async () => {
    const nina = await traveller('ARTIST');
    const { home, other, artist } = nina;
    await db.update(studios).set({ city: 'Milano', citySlug: 'milano' }).where(eq(studios.id, other.id));
    const [chair, next] = await db
      .insert(stations)
      .values([home, other].map(({ id }) => ({ studioId: id, name: 'Vetrina', position: 0 })))
      .returning();
    await db.update(studios).set({ stationsEnabled: true });
    const { read, stored } = await agree(nina, 4, { studioId: home.id });
    expect([await read(), (await stored()).stationId]).toEqual([['Casa, Milano'], chair.id]);

    const owner = await joinStudio(app, db, home.id, 'OWNER');
    const path = `/studios/${home.id}/team/${nina.id}`;
    expect((await owner.browser.get(path)).json()).toMatchObject({ upcomingBookings: 1 });
    expect((await owner.browser.call('DELETE', path)).statusCode).toBe(204);
    expect(await read()).toEqual(['Po, Milano', ['Casa, Milano', 'Po, Milano']]);
    expect(await stored()).toMatchObject({ studioId: other.id, stationId: next.id });

    // The job also moves appointments out of a studio that was closed directly in the database.
    await db.update(studios).set({ closedAt: isoNow() }).where(eq(studios.id, other.id));
    for (const mails of [[['Po, Milano', null]], []]) {
      await findLostPlaces(db);
      expect(await read()).toEqual([null, ...mails]);
    }
    await changeProfile(db, artist, { studioName: 'Bottega' });
    expect(await read()).toEqual(['Bottega, Milano', ['Po, Milano', 'Bottega, Milano']]);
  });

  it('follows a guest to their own place in the same city when the stay is shortened, and stays there', async () => {
    const nina = await traveller('GUEST');
    const { other, member } = nina;
    await db.delete(studioMembers).where(eq(studioMembers.id, nina.id));
    await changeProfile(db, nina.artist, { city: 'Torino', studioName: 'Da Nina' });
    const stay = { studioId: other.id, memberId: member.id, name: 'Nina', startsAt: inDays(4, 0) };
    const [{ id }] = await db
      .insert(studioGuests)
      .values({ ...stay, endsAt: inDays(6, 23) })
      .returning();
    const stayUntil = (day: number) =>
      changeWorkplaces(db, { studioId: other.id }, (tx) =>
        tx
          .update(studioGuests)
          .set({ endsAt: inDays(day, 23) })
          .where(eq(studioGuests.id, id)),
      );
    const { read } = await agree(nina, 6);
    await stayUntil(5);
    expect(await read()).toEqual(['Da Nina, Torino', ['Po, Torino', 'Da Nina, Torino']]);
    await stayUntil(6);
    expect(await read()).toEqual(['Da Nina, Torino']);
  });

  it('has to be moved when its artist leaves the studio on their page and has no other, unless they return', async () => {
    const nina = await traveller('GUEST');
    const { home, artist } = nina;
    await db.update(studios).set({ address: 'Via Roma 1' }).where(eq(studios.id, home.id));
    const owner = await joinStudio(app, db, home.id, 'OWNER');
    await changeProfile(db, artist, { studioName: 'Casa' });
    const [inStudio, atHome] = [await agree(nina, 4), await agree(nina, 5)];
    // Agreed before the artist joined the studio.
    const typed = { studioId: null, venue: 'Casa' };
    await db.update(calendarEntries).set(typed).where(eq(calendarEntries.id, atHome.id));
    await owner.browser.call('DELETE', `/studios/${home.id}/team/${nina.id}`);
    const place = 'Casa, Via Roma 1, Milano';
    expect(await inStudio.read()).toEqual([null, [place, null]]);
    expect(await atHome.read()).toEqual([null, ['Casa, Milano', null]]);

    const { email } = nina.user;
    await owner.browser.post(`/studios/${home.id}/team`, { name: 'Nina', email, role: 'ARTIST' });
    const isInvitation = and(eq(outbox.template, 'invitation'), eq(outbox.toEmail, email));
    const [{ data }] = await db.select().from(outbox).where(isInvitation);
    await nina.browser.post('/studios/invitations/accept', { token: data.token });
    const regained = [place, [null, place]];
    expect([await inStudio.read(), await atHome.read()]).toEqual([regained, regained]);
  });

  it('keeps the place of its guest spot when the host studio enters the same stay', async () => {
    const nina = await traveller('GUEST');
    await nina.announce('Torino', [4, 5]);
    const { read } = await agree(nina, 4);
    const stay = { studioId: nina.other.id, memberId: nina.member.id, name: 'Nina' };
    await db.insert(studioGuests).values({ ...stay, startsAt: inDays(4, 0), endsAt: inDays(5, 23) });
    expect(await read()).toEqual(['Torino']);
  });

  it('keeps its place when the artist’s page names a studio later; only new appointments go there', async () => {
    const nina = await traveller('ARTIST');
    const { home, artist } = nina;
    await changeProfile(db, artist, { studioName: 'Da Nina' });
    const { read } = await agree(nina, 4);
    await changeProfile(db, artist, { studioName: 'Casa' });
    await changeProfile(db, artist, { city: 'Monza' });
    expect(await read()).toEqual(['Da Nina, Milano']);
    const next = await agree(nina, 5);
    expect([await next.read(), (await next.stored()).studioId]).toEqual([['Casa, Milano'], home.id]);
  });

  it('follows its studio’s new name and address, and emails the client about the address', async () => {
    const nina = await traveller('GUEST');
    const { home, artist } = nina;
    await changeProfile(db, artist, { studioName: 'Casa' });
    const { read } = await agree(nina, 4);
    const owner = await joinStudio(app, db, home.id, 'OWNER');
    const save = (patch: object) => owner.browser.call('PATCH', `/studios/${home.id}`, patch);
    await save({ address: 'Via Roma 11' });
    const place = 'Casa, Via Roma 11, Milano';
    expect(await read()).toEqual([place, ['Casa, Milano', place]]);
    await save({ address: 'Via Roma 1/1' });
    expect(await read()).toEqual(['Casa, Via Roma 1/1, Milano', [place, 'Casa, Via Roma 1/1, Milano']]);
    await save({ name: 'Bottega', bio: 'Linee.' });
    expect(await read()).toEqual(['Bottega, Via Roma 1/1, Milano']);
    const [page] = await db.select().from(artists).where(eq(artists.id, artist.id));
    expect(page).toMatchObject({ studioName: 'Bottega', searchText: expect.stringContaining('bottega') });
  });

  it.skipIf(!process.env['TEST_DATABASE_URL'])(
    'doesn’t email the client an address that a concurrent request has already changed back',
    async () => {
      const nina = await traveller('GUEST');
      const { id } = nina.home;
      await db.update(studios).set({ address: 'Via Roma 1' }).where(eq(studios.id, id));
      const { read } = await agree(nina, 4);
      const owner = await joinStudio(app, db, id, 'OWNER');
      const { saved } = await db.transaction(async (tx) => {
        // Both requests wait for this lock, in this order.
        await tx.select().from(studios).where(eq(studios.id, id)).for('update');
        const requests = [];
        for (const address of ['Via Po 2', 'Via Roma 1']) {
          requests.push(owner.browser.call('PATCH', `/studios/${id}`, { address }));
          await wait(300);
        }
        return { saved: Promise.all(requests) };
      });
      expect((await saved).map(({ statusCode }) => statusCode)).toEqual([200, 200]);
      expect(await read()).toEqual(['Casa, Via Roma 1, Milano']);
    },
  );

  it('stays at the artist’s own place when the host studio takes the same name and later changes it', async () => {
    const nina = await traveller('GUEST');
    await db.delete(studioMembers).where(eq(studioMembers.id, nina.id));
    await changeProfile(db, nina.artist, { studioName: 'Da Nina' });
    const { read } = await agree(nina, 4);
    const host = await joinStudio(app, db, nina.other.id, 'OWNER');
    for (const name of ['Da Nina', 'Altrove']) {
      await host.browser.call('PATCH', `/studios/${nina.other.id}`, { name });
    }
    expect(await read()).toEqual(['Da Nina, Milano']);
  });
});
