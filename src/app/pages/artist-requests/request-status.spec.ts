import { expect, it } from 'vitest';
import type {
  ArtistRequest,
  ArtistRequestDetail,
  ArtistRequestState,
} from '../../../../contract/requests.ts';
import { DECLINE, fakeRequest, fakeRequestDetail, PROPOSAL } from './fake-request.ts';
import { requestActions, requestStatusPanel } from './request-status.ts';

const NOW = '2026-05-05T10:00:00.000Z';
const SLOT_AT = PROPOSAL.slots[0].startsAt;

it.each<[Partial<ArtistRequest>, string, string]>([
  [
    { tab: 'in-corso', micro: 'PROPOSAL_SENT', proposal: PROPOSAL },
    'PROPOSTA INVIATA',
    'Inviata 2 giorni fa: 350 € · 2 sedute · 3 date. Ora sceglie il cliente.',
  ],
  [
    { tab: 'in-corso', micro: 'PROPOSAL_SENT', proposal: PROPOSAL, needs: 'CHANGE' },
    'MODIFICA RICHIESTA',
    'Il cliente chiede di cambiare la proposta.',
  ],
  [
    { tab: 'in-corso', micro: 'PROPOSAL_SENT', proposal: PROPOSAL, needs: 'DATES' },
    'SERVONO NUOVE DATE',
    'Le date che avevi proposto non valgono più: mandane di nuove.',
  ],
  [
    { tab: 'in-corso', proposal: { ...PROPOSAL, priceCents: null, sessions: null, slots: [], sentAt: null } },
    'PROPOSTA INVIATA',
    'Inviata. Ora sceglie il cliente.',
  ],
  [
    { tab: 'in-corso', micro: 'INFO_REQUESTED', infoRequest: { preset: 'ZONE_PHOTO', askedAt: NOW } },
    'INFO RICHIESTE',
    'Hai chiesto foto della zona oggi. Quando risponde, la richiesta torna qui.',
  ],
  [
    {
      tab: 'in-corso',
      micro: 'DATE_CHOSEN',
      chosenSlotAt: SLOT_AT,
      deposit: { amountCents: 10_000, state: 'DUE' },
    },
    'ATTESA CAPARRA',
    'Ha scelto Mar 12 mag · 14:30. Confermi tu l’appuntamento quando ricevi la caparra.',
  ],
  [
    { tab: 'in-corso', micro: 'DATE_CHOSEN', deposit: { amountCents: 10_000, state: 'PAID_VERIFIED' } },
    'DATA SCELTA',
    'Ha scelto una data. Confermi tu l’appuntamento dal calendario.',
  ],
  [
    { tab: 'in-corso', micro: 'DATE_CHOSEN', firstSessionAt: SLOT_AT },
    'DATA SCELTA',
    'Prima seduta Mar 12 mag · 14:30. Confermi tu l’appuntamento dal calendario.',
  ],
  [{ tab: 'prenotate', firstSessionAt: SLOT_AT }, 'PRENOTATA', 'Prima seduta Mar 12 mag · 14:30.'],
  [{ tab: 'declinate', decline: DECLINE }, 'DECLINATA', 'Declinata ieri · agenda piena.'],
  [
    { tab: 'declinate', decline: { ...DECLINE, reason: 'OTHER', note: 'Parto per un mese' } },
    'DECLINATA',
    'Declinata ieri · altro. «Parto per un mese»',
  ],
  [
    { tab: 'declinate', decline: { ...DECLINE, passedTo: 'Nadia' } },
    'PASSATA',
    'L’hai passata a Nadia ieri. Il cliente vede il passaggio, non un rifiuto.',
  ],
  [
    { tab: 'declinate', decline: { ...DECLINE, passedTo: 'Ago Nero', returned: true } },
    'PASSATA',
    'È tornata ad Ago Nero ieri.',
  ],
  [
    { tab: 'declinate', decline: { ...DECLINE, studio: 'Ago Nero' } },
    'DECLINATA',
    'L’ha chiusa Ago Nero ieri.',
  ],
  [
    { tab: 'declinate', decline: { ...DECLINE, byClient: true } },
    'RITIRATA',
    'Il cliente l’ha ritirata ieri.',
  ],
])('for %j shows the status %s', (changes, tag, text) => {
  expect(requestStatusPanel(fakeRequest(changes), NOW)).toMatchObject({ tag, text });
});

it('offers only the actions that the request’s state allows', () => {
  const offered = (state: ArtistRequestState, changes = {}, more: Partial<ArtistRequestDetail> = {}) => {
    const actions = requestActions(
      fakeRequestDetail({ state, decline: { ...DECLINE, ...changes }, ...more }),
    );
    return Object.entries(actions).flatMap(([name, on]) => (on ? [name] : []));
  };
  expect(offered('NEW')).toEqual(['propose', 'ask', 'decline']);
  expect(offered('NEW', {}, { designTaken: true })).toEqual(['ask', 'decline']);
  expect(offered('QUOTED')).toEqual(['propose', 'decline']);
  expect(offered('ACCEPTED')).toEqual(['calendar']);
  expect(offered('PASSED')).toEqual(['reopen']);
  expect(offered('PASSED', { returned: true })).toEqual([]);
  expect(offered('DECLINED', { byClient: true })).toEqual([]);
});
