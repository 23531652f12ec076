import { expect, it } from 'vitest';
import type { StudioRole } from '../../../../contract/studios.ts';
import { DAY, isoNow } from '../../../base/clock.ts';
import { stations, studioGuests, studioMembers } from '../../../database/schema/studios.ts';
import { openTestApp } from '../../../testing.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';
import { studioRecord } from './record.ts';

const { app, db } = await openTestApp();

it('counts a studio’s members by role, its stations and its guest stays', async () => {
  const [{ id: studioId }, other] = [await newStudio(db), await newStudio(db)];
  const join = (role: StudioRole, tattoos = false) =>
    joinStudio(app, db, studioId, role, tattoos ? { intent: 'ARTIST', city: 'Milano' } : {});
  const owner = await join('OWNER', true);
  await Promise.all([join('OWNER'), join('MANAGER', true), join('RECEPTION'), join('ARTIST'), join('GUEST')]);
  const invited = { studioId, name: 'Leo', email: 'leo@example.org', role: 'ARTIST' as const };
  await db.insert(studioMembers).values({ ...invited, status: 'INVITED' });
  await db.insert(stations).values([
    { studioId, name: 'Vetrina', position: 0 },
    { studioId, name: 'Porta', position: 1 },
    { studioId: other.id, name: 'Altrove', position: 0 },
  ]);
  const stay = (from: number, to: number) => ({
    studioId,
    name: 'Luka',
    startsAt: isoNow(from * DAY),
    endsAt: isoNow(to * DAY),
  });
  await db.insert(studioGuests).values([stay(-5, -1), stay(-1, 1), stay(2, 4), stay(9, 12)]);

  const { counts } = await studioRecord(db, { id: owner.id, studioId, role: 'OWNER' });
  expect(counts).toEqual({
    artists: 2,
    managers: 1,
    guests: 1,
    reception: 1,
    stations: 2,
    guestsInProgress: 1,
    guestsUpcoming: 2,
    consentsToSend: 0,
    consentsToPrint: 0,
    consentsToSign: 0,
  });
});
