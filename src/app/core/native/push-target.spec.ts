import { describe, expect, it } from 'vitest';
import { pushTarget } from './push-target.ts';

describe('a tapped notification', () => {
  it.each([
    [{ link: '/app/progetti/abc', studioId: 's1' }, '/app/progetti/abc'],
    [{ url: 'https://vellora.example/artisti/noa?da=/a' }, '/artisti/noa?da=/a'],
    [{ link: ' ', path: ' /app/cerca ' }, '/app/cerca'],
    [{ link: 'https://evil.example/app', url: '/app/cerca', token: 't1' }, '/app/progetti/t1'],
    [{ link: 'http://vellora.example/artisti', artistSlug: 'a1' }, '/artisti/a1'],
    [{ link: '/accedi', artistSlug: 'a1' }, '/artisti/a1'],
    [{ studioId: 's1', kind: 'new_request' }, '/studio/s1/richieste'],
    [{ studioId: 's1', submissionId: 'r1', kind: 'CONSENT' }, '/studio/s1/richieste'],
    [{ studioId: 's1', kind: 'booking_moved' }, '/studio/s1/agenda'],
    [{ studioId: 's1', kind: 'Consent signed' }, '/studio/s1/consensi'],
    [{ studioId: 's 1/..', kind: 'other' }, '/studio/s%201%2F..'],
    [{ requestId: 'r1' }, '/artista/richieste/r1'],
    [{ requestId: 'r1', audience: 'CLIENT', projectToken: 't1' }, '/app/progetti/t1'],
    [{ bookingId: 'b1', audience: 'ARTIST' }, '/artista/calendario'],
    [{ bookingId: 'b1' }, '/app/avvisi'],
    [{ appointmentId: 'b1', token: 't1' }, '/app/appuntamenti'],
    [{ kind: 'reminder' }, '/app/appuntamenti'],
    [{ projectToken: 't1', artistSlug: 'a1' }, '/app/progetti/t1/a1'],
    [{ artistSlug: 'a1', token: 7 }, '/artisti/a1'],
    [{}, '/app/avvisi'],
    [undefined, '/app/avvisi'],
  ])('with the data %o opens %s', (data, path) =>
    expect(pushTarget(data, 'https://vellora.example')).toBe(path),
  );
});
