import type { Appointment } from '../../../../../contract/projects.ts';

/** Appointment on a Monday morning in Turin, for tests. */
export function fakeAppointment(changes: Partial<Appointment> = {}): Appointment {
  return {
    id: 'a1',
    icsKey: 'key',
    status: 'CONFIRMED',
    startsAt: '2026-12-14T09:00:00.000Z',
    endsAt: '2026-12-14T12:00:00.000Z',
    durationMin: 180,
    title: 'lupo sul braccio',
    clientNote: null,
    cancellationHours: 48,
    rescheduleRequestedAt: null,
    deposit: null,
    place: { venue: 'Ago', address: 'Via Po 1', city: 'Torino', lat: 45, lng: 7.5 },
    artist: { displayName: 'Nina Ferri', photoUrl: null },
    project: { token: 't1', artistSlug: 'nina' },
    ...changes,
  };
}
