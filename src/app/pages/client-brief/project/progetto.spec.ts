import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Deposit, OfferedSlot, Reply } from '../../../../../contract/projects.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { DraftStorage } from '../../../core/unsent/draft-storage.ts';
import { FAKE_PLACE, FAKE_SOURCE, fakeProject, fakeProposal, fakeReply } from '../fake-project.ts';
import { ProgettoPage } from './progetto.ts';

const PAYMENT_PAGE = 'https://pay.example/noa';
const NOA = '/me/projects/t1/artists/noa';
const BEA = '/me/projects/t1/artists/bea';

const slot: OfferedSlot = {
  id: 'd1',
  status: 'OFFERED',
  startsAt: '2026-05-08T08:00:00.000Z',
  endsAt: '2026-05-08T11:00:00.000Z',
};
const terms = (paymentLink: string | null) => ({ amountCents: 10_000, paymentLink, methods: [], note: null });
const due: Deposit = { ...terms(null), state: 'DUE', remainingCents: 35_000, dueAt: slot.startsAt };
const offer = (paymentLink: string | null = PAYMENT_PAGE) =>
  fakeReply('PROPOSAL', { proposal: fakeProposal({ slots: [slot], deposit: terms(paymentLink) }) });
const accepted = (deposit: Deposit | null) => ({
  reply: fakeReply('DATE_CHOSEN', { submissionId: 'PROPOSAL' }),
  appointment: { deposit },
});
const detail = (...replies: Reply[]) => ({ project: fakeProject({ status: 'SENT' }), replies });
/** A project that was sent to a studio, and has waited at its desk since `waitsAtStudio`. */
const atStudio = (waitsAtStudio: string | null, ...replies: Reply[]) => {
  const targetStudio = { id: 's1', slug: 'ago', name: 'Ago Nero' };
  return { project: fakeProject({ status: 'SENT', targetStudio, waitsAtStudio }), replies };
};

/** A second reply, whose request can be withdrawn as well. */
const bea = fakeReply('WAITING', {
  artist: { ...fakeReply('WAITING').artist, slug: 'bea', displayName: 'Bea' },
});

let server: FakeServer;
const window = { closed: false, opener: {}, close: vi.fn(), location: { replace: vi.fn() } };
const openWindow = vi.fn();
const scrollIntoView = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  localStorage.clear();
  openWindow.mockReturnValue(window);
  Element.prototype.scrollIntoView = scrollIntoView;
  vi.stubGlobal('open', openWindow);
  server = new FakeServer().on('GET /me/projects/t1', detail(offer()));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function open(...providers: unknown[]) {
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }]), providers],
  });
  const page = TestBed.createComponent(ProgettoPage);
  page.componentRef.setInput('token', 't1');
  const element: HTMLElement = page.nativeElement;
  const wait = async (ms = 20) => {
    page.detectChanges();
    await vi.advanceTimersByTimeAsync(ms);
    page.detectChanges();
  };
  const button = (name: string) =>
    [...element.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(name));
  await wait();
  return {
    wait,
    button,
    text: () => element.textContent ?? '',
    states: () => [...element.querySelectorAll('vl-badge')].map(({ textContent }) => textContent),
    destroy: () => page.destroy(),
    async tap(...names: string[]) {
      for (const name of names) {
        (button(name) ?? expect.fail(`There is no button "${name}".`)).click();
        await wait();
      }
    },
  };
}

const chooseDate = async (page: Awaited<ReturnType<typeof open>>, confirm: string) => {
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  page.button(confirm)?.click();
};
const writes = () => server.calls.filter((call) => call.startsWith('POST'));

it('opens the payment page in a window that was opened during the tap itself', async () => {
  const answer = Promise.withResolvers<unknown>();
  server.on(`POST ${NOA}/accept`, answer.promise);
  const writesBefore: string[][] = [];
  openWindow.mockImplementation(() => {
    writesBefore.push(writes());
    return window;
  });
  const page = await open();
  await chooseDate(page, 'Paga 100 € e conferma');
  expect(openWindow).toHaveBeenCalledExactlyOnceWith('', '_blank');
  expect(window.opener).toBeNull();
  expect([writesBefore, writes()]).toEqual([[[]], [`POST ${NOA}/accept`]]);

  await page.wait();
  expect(window.location.replace).not.toHaveBeenCalled();
  answer.resolve(accepted({ ...due, paymentLink: 'https://pay.example/new' }));
  await page.wait();
  expect(window.location.replace).toHaveBeenCalledExactlyOnceWith('https://pay.example/new');
  expect(page.states()).toEqual(['CAPARRA']);
  expect(scrollIntoView.mock.contexts).toEqual([document.querySelector('vl-reply-card')]);
});

it('closes the payment window if the deposit has been paid since the page was loaded, or may have been', async () => {
  const { reply, appointment } = accepted(due);
  for (const answer of [
    accepted({ ...due, state: 'PAID_VERIFIED', paymentLink: PAYMENT_PAGE }),
    { reply: { ...reply, held: { amountCents: 10_000, isPaid: false } }, appointment },
  ]) {
    server.on(`POST ${NOA}/accept`, answer);
    const page = await open();
    await chooseDate(page, 'Paga 100 € e conferma');
    await page.wait();
    page.destroy();
    TestBed.resetTestingModule();
  }
  expect(openWindow).toHaveBeenCalledTimes(2);
  expect(window.close).toHaveBeenCalledTimes(2);
  expect(window.location.replace).not.toHaveBeenCalled();
});

it('closes the payment window if the last date is taken, and offers to ask for new ones', async () => {
  const refusal = { code: 'SLOT_TAKEN', statusCode: 409, message: 'Questa data non è più libera.' };
  server.on(`POST ${NOA}/accept`, refusal);
  const page = await open();
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  const proposal = fakeProposal({ slots: [{ ...slot, status: 'TAKEN' }] });
  server.on('GET /me/projects/t1', detail(fakeReply('PROPOSAL', { proposal })));
  await page.tap('Paga 100 € e conferma');
  expect(window.close).toHaveBeenCalledOnce();
  expect(page.text()).not.toContain(refusal.message);
  expect(page.text()).toContain('Non ci sono più date libere in questa proposta');
  server.on(`POST ${NOA}/change-request`, 500);
  await page.tap('Chiedo una modifica');
  expect(page.text()).toContain('Non siamo riusciti a chiedere la modifica.');
});

it('closes the date sheet if a date was chosen on another device, and says that this choice wasn’t saved', async () => {
  server.on(`POST ${NOA}/accept`, { code: 'STATE_CHANGED', statusCode: 409, message: 'Cambiato.' });
  const page = await open();
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  server.on('GET /me/projects/t1', detail(fakeReply('BOOKED', { submissionId: 'PROPOSAL' })));
  await page.tap('Paga 100 € e conferma');
  await page.wait();
  expect(page.states()).toEqual(['PRENOTATO']);
  expect(document.querySelector('vl-proposta-sheet')).toBeNull();
  const told = TestBed.inject(GlobalErrors).shown();
  expect(told?.text()).toContain('La tua scelta non è stata registrata');
});

it('no longer says that a choice wasn’t saved once the client looks at the dates again', async () => {
  server.on(`POST ${NOA}/accept`, { code: 'STATE_CHANGED', statusCode: 409, message: 'Cambiato.' });
  const page = await open();
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua', 'Paga 100 € e conferma');
  await page.wait();
  const globalErrors = TestBed.inject(GlobalErrors);
  expect(globalErrors.shown()?.text()).toContain('La tua scelta non è stata registrata');
  await page.tap('Scegli una data');
  expect(globalErrors.shown()).toBeNull();
});

it('shows why a date couldn’t be confirmed even if the sheet was closed meanwhile', async () => {
  const answer = Promise.withResolvers<unknown>();
  server.on(`POST ${NOA}/accept`, answer.promise);
  const page = await open();
  await chooseDate(page, 'Paga 100 € e conferma');
  await page.tap('Chiudi');
  answer.resolve(500);
  await page.wait();
  const told = TestBed.inject(GlobalErrors).shown();
  expect(told?.text()).toBe('Non siamo riusciti a confermare la data con Noa Riva.');
});

it.each([
  ['BOOKED', 'SEDUTA FATTA', ['Se serve un’altra seduta', '1 con una seduta fatta']],
  ['TO_CONFIRM', 'DATA PASSATA', ['1 con la data passata']],
] as const)('shows the last date once it is over: %s', async (state, badge, texts) => {
  vi.setSystemTime(new Date('2026-01-20T09:00:00Z'));
  const appointment = { startsAt: '2026-01-19T09:00:00.000Z', place: FAKE_PLACE, deposit: null };
  server.on('GET /me/projects/t1', detail(fakeReply(state, { appointment })));
  const page = await open();
  expect(page.states()).toEqual([badge]);
  for (const text of ['19 gennaio', 'Casa', ...texts]) expect(page.text()).toContain(text);
});

it.each([
  ['2026-01-18T09:00:00Z', 'DA CONFERMARE', true],
  ['2026-01-20T09:00:00Z', 'DATA PASSATA', false],
])(
  'warns that the artist won’t be at the agreed place, but only before the date (%s)',
  async (now, badge, isSaid) => {
    vi.setSystemTime(new Date(now));
    const appointment = { startsAt: '2026-01-19T09:00:00.000Z', place: null, deposit: null };
    server.on('GET /me/projects/t1', detail(fakeReply('TO_CONFIRM', { appointment })));
    const page = await open();
    expect(page.states()).toEqual([badge]);
    expect(page.text().includes('Noa Riva quel giorno non ci sarà. Accordati con Noa Riva')).toBe(isSaid);
  },
);

it('warns on the card and before the confirmation that an offered date is now in another city', async () => {
  const proposal = fakeProposal({ slots: [{ ...slot, place: FAKE_PLACE, cityBefore: 'Firenze' }] });
  server.on('GET /me/projects/t1', detail(fakeReply('PROPOSAL', { proposal })));
  const page = await open();
  const warnings = () => [...document.querySelectorAll('vl-callout')].map(({ textContent }) => textContent);
  const told = expect.stringMatching(/Milano.*Prima c’era scritto: Firenze/);
  expect(warnings()).toEqual([told]);
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  expect(warnings()).toEqual([told, told]);
});

it('shows the project’s title, and links to each artist’s page and conversation', async () => {
  const states = [
    'WAITING',
    'INFO_REQUESTED',
    'PROPOSAL',
    'BOOKED',
    'DECLINED',
    'WITHDRAWN',
    'GONE',
  ] as const;
  const { artist } = fakeReply('WAITING');
  const answers = states.map((state) =>
    fakeReply(state, { artist: { ...artist, hasPage: state !== 'GONE' } }),
  );
  const project = fakeProject({ status: 'SENT', title: 'Rondine' });
  server.on('GET /me/projects/t1', { project, replies: answers });
  expect((await open()).text()).toContain('Rondine');
  const ways = [...document.querySelectorAll('vl-reply-card')].map(
    (card) => card.querySelectorAll('a[href^="/app/progetti/t1/noa"]').length,
  );
  expect(ways).toEqual(answers.map(() => 1));
  expect(document.querySelectorAll('h3 a[href^="/artisti/noa"]')).toHaveLength(answers.length - 1);
});

it('says on a booked appointment how to cancel it, and links to the calendar only for signed-in clients', async () => {
  vi.useRealTimers();
  const appointment = { startsAt: '2099-05-08T08:00:00.000Z', place: FAKE_PLACE, deposit: null };
  const states = ['BOOKED', 'TO_CONFIRM'] as const;
  const replies = states.map((state) => fakeReply(state, { submissionId: state, appointment }));
  server.on('GET /me/projects/t1', detail(...replies));
  const visit = { inputs: { token: 't1' } };
  const guest = await openPage(ProgettoPage, server, visit);
  const advice = expect.stringContaining('Non puoi venire? Scrivi a Noa Riva.');
  expect(guest.textsOf('vl-reply-card')).toEqual([advice, advice]);
  expect(guest.text()).not.toContain('Vedi in Agenda');
  TestBed.resetTestingModule();
  const client = await openPage(ProgettoPage, server, { ...visit, user: { role: 'CLIENT' } });
  expect(client.find('Vedi in Agenda')).toBeDefined();
});

it('suggests other artists once one artist is late, and lets the client withdraw the request', async () => {
  const others = [fakeReply('INFO_REQUESTED'), fakeReply('DECLINED')];
  server.on('GET /me/projects/t1', detail(fakeReply('WAITING', { isLate: true }), ...others));
  const page = await open();
  expect(page.text()).toContain('Cerca altri artisti');
  await page.tap('Ritira la richiesta');
  expect(page.text()).toContain('Hai ritirato la richiesta a');
});

it.each([
  ['none while the studio is looking for another one of its own', '2026-05-05T09:00:00.000Z', false],
  ['some once the studio has stopped looking', null, true],
])(
  'suggests other artists after one in a studio has declined: %s',
  async (_case, waitsAtStudio, isSuggested) => {
    server.on(
      'GET /me/projects/t1',
      atStudio(waitsAtStudio, fakeReply('DECLINED', { suggestAlternatives: true })),
    );
    await open();
    expect(server.calls.some((call) => call.includes('suggestions'))).toBe(isSuggested);
  },
);

it.each([
  ['three days, no artist yet', '2026-05-05T09:00:00Z', [], false],
  ['four days, no artist yet', '2026-05-04T09:00:00Z', [], true],
  ['three days since an artist declined', '2026-05-05T09:00:00Z', [fakeReply('DECLINED')], false],
  ['four days since an artist declined', '2026-05-04T09:00:00Z', [fakeReply('DECLINED')], true],
])(
  'lets the client search for others after more than three days at a studio’s desk: %s',
  async (_case, waitsAtStudio, replies, isOffered) => {
    vi.setSystemTime(new Date('2026-05-08T09:00:00Z'));
    server.on('GET /me/projects/t1', atStudio(waitsAtStudio, ...replies));
    expect((await open()).text().includes('Cerca altri artisti')).toBe(isOffered);
  },
);

it.each([false, true])(
  'names the studio member who replies by email or phone, and suggests other artists unless the member has booked the client (%s)',
  async (hasBooked) => {
    vi.setSystemTime(new Date('2026-05-08T09:00:00Z'));
    const sent = atStudio('2026-05-04T09:00:00Z');
    const project = { ...sent.project, studioMember: { name: 'Zoe', hasBooked } };
    const replies = hasBooked ? [] : [fakeReply('DECLINED')];
    server.on('GET /me/projects/t1', { ...sent, project, replies });
    const text = (await open()).text();
    expect(text).toContain('Ti risponde per email o telefono, non qui.');
    expect([text.includes('Ti risponde Zoe'), text.includes('Cerca altri artisti')]).toEqual([
      true,
      !hasBooked,
    ]);
  },
);

it('says at once that a request can’t be withdrawn after a date was chosen on another device', async () => {
  const refusal = 'C’è già una data scelta: annulla prima l’appuntamento.';
  server.on(`POST ${NOA}/withdraw`, { code: 'DATE_CHOSEN', statusCode: 409, message: refusal });
  const page = await open();
  server.on('GET /me/projects/t1', detail(fakeReply('BOOKED', { submissionId: 'PROPOSAL' })));
  await page.tap('Scegli una data', 'Rinuncio');
  await page.wait();
  expect(page.text()).toContain(refusal);
  expect(page.states()).toEqual(['PRENOTATO']);
});

it('lets the client ask for new dates if the proposed ones are taken', async () => {
  const proposal = fakeProposal({ slots: [{ ...slot, status: 'TAKEN' }] });
  const asked = { changeRequestedAt: '2026-05-05T08:00:00.000Z' };
  server
    .on('GET /me/projects/t1', detail(fakeReply('PROPOSAL', { proposal })))
    .on(`POST ${NOA}/change-request`, fakeReply('PROPOSAL', { proposal, ...asked }));
  const page = await open();
  expect(page.text()).toContain('La data proposta non vale più');
  await page.tap('Chiedi nuove date', 'Chiedo una modifica');
  expect(writes()).toEqual([`POST ${NOA}/change-request`]);
  expect(page.text()).not.toContain('Chiedi nuove date');
});

it('clears the error about a date once another one is selected', async () => {
  const refusal = { code: 'SLOT_TAKEN', statusCode: 409, message: 'Questa data non è più libera.' };
  const later = { ...slot, id: 'd2', startsAt: '2026-05-09T08:00:00.000Z' };
  const proposal = fakeProposal({ slots: [slot, later] });
  server
    .on(`POST ${NOA}/accept`, refusal)
    .on('GET /me/projects/t1', detail(fakeReply('PROPOSAL', { proposal })));
  const page = await open();
  await chooseDate(page, 'Conferma appuntamento');
  await page.wait();
  expect(page.text()).toContain(refusal.message);
  await page.tap('Sabato 9 maggio');
  expect(page.text()).not.toContain(refusal.message);
});

it('names upcoming appointments with other artists before the client confirms a date', async () => {
  vi.setSystemTime(new Date('2026-05-05T09:00:00Z'));
  const at = (startsAt: string, displayName: string) =>
    fakeReply('BOOKED', {
      submissionId: displayName,
      artist: { ...bea.artist, displayName },
      appointment: { startsAt, place: null, deposit: null },
    });
  const others = [at('2026-05-08T08:00:00.000Z', 'Bea'), at('2026-05-04T08:00:00.000Z', 'Ada')];
  server.on('GET /me/projects/t1', detail(offer(), ...others));
  const page = await open();
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  const warnings = [...document.querySelectorAll('vl-proposta-sheet vl-callout')];
  expect(warnings.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('hai già un appuntamento con Bea: 8 maggio · 10:00.'),
  ]);
});

it('offers free cancellation only for dates that can still be cancelled in time', async () => {
  vi.setSystemTime(new Date('2026-05-07T08:00:00Z'));
  const later = { ...slot, id: 'd2', startsAt: '2026-05-10T08:00:00.000Z' };
  const proposal = fakeProposal({ slots: [slot, later], cancellationHours: 48 });
  server.on('GET /me/projects/t1', detail(fakeReply('PROPOSAL', { proposal })));
  const page = await open();
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  expect(page.text()).not.toContain('Disdetta gratuita');
  await page.tap('Cambia data', 'Domenica 10 maggio', 'Continua');
  expect(page.text()).toContain('Disdetta gratuita');
});

it.each([
  ['before', '2026-05-07', 'Da versare entro: Ven 8 mag · 10:00'],
  ['after', '2026-05-09', 'La data resta tua finché Noa Riva non la annulla.'],
])('shows how to pay a deposit %s the deadline', async (_case, today, deadline) => {
  vi.setSystemTime(new Date(today));
  const deposit: Deposit = { ...due, methods: ['BANK_TRANSFER'], note: 'Causale: il tuo nome.' };
  const appointment = { startsAt: slot.startsAt, place: null, deposit };
  server.on('GET /me/projects/t1', detail(fakeReply('DATE_CHOSEN', { appointment })));
  const page = await open();
  expect(page.text()).toContain('Noa Riva conferma la data quando riceve la caparra di 100 €.');
  expect(page.text()).toContain(deadline);
  expect(page.text()).toContain('Come versarla: Bonifico. Causale: il tuo nome.');
});

it('never opens a payment link that isn’t a web page', async () => {
  const link = 'javascript:alert(document.cookie)';
  server
    .on('GET /me/projects/t1', detail(offer(link)))
    .on(`POST ${NOA}/accept`, accepted({ ...due, paymentLink: link }));
  const page = await open();
  await chooseDate(page, 'Conferma appuntamento');
  await page.wait();
  expect(writes()).toHaveLength(1);
  expect(openWindow).not.toHaveBeenCalled();
});

it('opens the payment page in the phone’s browser once the date is confirmed', async () => {
  vi.stubGlobal('Capacitor', { getPlatform: () => 'ios' });
  const browse = vi.fn(async () => undefined);
  const browser = async () => ({ Browser: { open: browse } });
  server.on(`POST ${NOA}/accept`, accepted(due));
  const page = await open({ provide: NATIVE_PLUGINS, useValue: { browser } });
  await chooseDate(page, 'Paga 100 € e conferma');
  expect(browse).not.toHaveBeenCalled();
  await page.wait();
  expect(browse).toHaveBeenCalledExactlyOnceWith({ url: PAYMENT_PAGE });
  expect(openWindow).not.toHaveBeenCalled();
});

it('sends a withdrawal only when it can no longer be undone', async () => {
  server.on(`POST ${NOA}/withdraw`, fakeReply('WITHDRAWN', { submissionId: 'PROPOSAL' }));
  const page = await open();
  await page.tap('Scegli una data', 'Rinuncio');
  expect(page.states()).toEqual(['RINUNCIATA']);
  await page.tap('Annulla');
  expect(page.states()).toEqual(['PROPOSTA']);
  await page.wait(20_000);
  expect(writes()).toEqual([]);

  await page.tap('Scegli una data', 'Rinuncio');
  await page.wait(9_900);
  expect(writes()).toEqual([]);
  await page.wait(100);
  expect(writes()).toEqual([`POST ${NOA}/withdraw`]);
  expect(page.states()).toEqual(['RINUNCIATA']);
});

it.each(['WAITING', 'INFO_REQUESTED', 'PROPOSAL'] as const)(
  'says in state %s that another client has taken the flash design',
  async (state) => {
    const source = { ...FAKE_SOURCE, kind: 'FLASH' as const, id: 'f', taken: true };
    const project = fakeProject({ status: 'SENT', source });
    server.on('GET /me/projects/t1', { project, replies: [fakeReply(state)] });
    expect((await open()).text()).toContain('Il flash «Luna» l’ha preso un altro cliente.');
  },
);

it('sends a withdrawal at once when another one begins', async () => {
  const project = fakeProject({
    status: 'SENT',
    source: { ...FAKE_SOURCE, kind: 'FLASH', id: 'f', title: 'Lupo' },
  });
  server.on('GET /me/projects/t1', { project, replies: [offer(), bea] });
  const page = await open();
  await page.tap('Scegli una data', 'Rinuncio', 'Ritira la richiesta');
  expect(writes()).toEqual([`POST ${NOA}/withdraw`]);
  expect(page.text()).toContain('Hai ritirato la richiesta per «Lupo»');
  await page.tap('Annulla');
  await page.wait(10_000);
  expect(server.calls).not.toContain(`POST ${BEA}/withdraw`);
});

it('lets the client undo a second withdrawal while the first one is in flight', async () => {
  const project = fakeProject({ status: 'SENT', source: { ...FAKE_SOURCE, kind: 'FLASH', id: 'f' } });
  const gone = fakeReply('WITHDRAWN', { submissionId: 'PROPOSAL' });
  server
    .on('GET /me/projects/t1', { project, replies: [offer(), bea] })
    .on(`POST ${NOA}/withdraw`, new Promise(() => undefined));
  const page = await open();
  await page.tap('Scegli una data', 'Rinuncio');
  server.on('GET /me/projects/t1', { project, replies: [gone, bea] });
  await page.tap('Ritira la richiesta');
  expect(writes()).toEqual([`POST ${NOA}/withdraw`]);
});

it('sends a withdrawal when the page is left', async () => {
  const page = await open();
  await page.tap('Scegli una data', 'Rinuncio');
  expect(writes()).toEqual([]);
  page.destroy();
  expect(writes()).toEqual([`POST ${NOA}/withdraw`]);
});

it('sends a withdrawal once when the browser tab is closed', async () => {
  const page = await open();
  await page.tap('Scegli una data', 'Rinuncio');
  globalThis.dispatchEvent(new Event('pagehide'));
  expect(writes()).toEqual([`POST ${NOA}/withdraw`]);
  await page.wait(10_000);
  expect(writes()).toHaveLength(1);
});

it('restores a reply if its withdrawal fails', async () => {
  server.on(`POST ${NOA}/withdraw`, 500);
  const page = await open();
  await page.tap('Scegli una data', 'Rinuncio');
  await page.wait(10_000);
  expect(page.states()).toEqual(['PROPOSTA']);
  expect(page.text()).toContain('Non siamo riusciti a rinunciare alla proposta di Noa Riva. Riprova.');
});

it('turns text typed while an answer is being sent into a draft message for the conversation', async () => {
  const answered = Promise.withResolvers<unknown>();
  const question = fakeReply('INFO_REQUESTED', { infoRequest: { text: 'Dove?' } });
  server.on('GET /me/projects/t1', detail(question)).on(`POST ${NOA}/answer`, answered.promise);
  const page = await open();
  const type = (text: string) => {
    const field = document.querySelector<HTMLInputElement>('vl-answer-box input') ?? expect.fail();
    field.value = text;
    field.dispatchEvent(new Event('input'));
  };
  type('Sul braccio');
  await page.tap('Invia risposta');
  type('Sul braccio sinistro');
  answered.resolve(fakeReply('WAITING'));
  await page.wait();
  expect(TestBed.inject(DraftStorage).get('message/t1/noa')).toBe('sinistro');
});

it('sends an answer as a message if the artist has moved on, even after the page is left', async () => {
  const answered = Promise.withResolvers<unknown>();
  const question = fakeReply('INFO_REQUESTED', { infoRequest: { text: 'Dove?' } });
  server.on('GET /me/projects/t1', detail(question)).on(`POST ${NOA}/answer`, answered.promise);
  const page = await open();
  const answer = { text: 'Sul braccio', photos: ['/api/media/x.webp'] };
  TestBed.inject(DraftStorage).keep('answer/t1/noa', answer);
  await page.tap('Invia risposta');
  page.destroy();
  answered.resolve({ code: 'STATE_CHANGED', statusCode: 409, message: 'È cambiato.' });
  await vi.advanceTimersByTimeAsync(20);
  expect(writes().at(-1)).toBe(`POST ${NOA}/thread/messages`);
  expect(server.bodies.at(-1)).toMatchObject({ text: answer.text, attachmentUrls: answer.photos });
  expect(TestBed.inject(DraftStorage).get('answer/t1/noa')).toBeUndefined();
});

it('stops asking to wait for a photo once it is uploaded, and drops photos that the server has deleted', async () => {
  const upload = Promise.withResolvers<unknown>();
  const question = fakeReply('INFO_REQUESTED', { infoRequest: { text: 'Dove?' } });
  server.on('GET /me/projects/t1', detail(question)).on('POST /media/upload', upload.promise);
  server.on(`POST ${NOA}/answer`, {
    code: 'IMAGE_UNKNOWN',
    statusCode: 400,
    message: 'Carica di nuovo l’immagine.',
  });
  const page = await open();
  const [field, picker] = document.querySelectorAll<HTMLInputElement>('vl-answer-box input');
  field.value = 'Qui';
  field.dispatchEvent(new Event('input'));
  Object.defineProperty(picker, 'files', { value: [new File(['x'], 'x.png', { type: 'image/png' })] });
  picker.dispatchEvent(new Event('change'));
  await page.tap('Invia risposta');
  expect(page.text()).toContain('Aspetta che la foto');
  upload.resolve({ url: '/api/media/x.webp' });
  await page.wait();
  expect(page.text()).not.toContain('Aspetta che la foto');

  await page.tap('Invia risposta');
  expect(page.text()).toContain('Carica di nuovo l’immagine.');
  expect(document.querySelectorAll('vl-answer-box img')).toHaveLength(0);
});

it('asks for a change only once, and then opens the conversation', async () => {
  const waiting = { ...offer(), changeRequestedAt: '2026-05-04T08:00:00.000Z' };
  server.on(`POST ${NOA}/change-request`, waiting);
  const page = await open();
  await page.tap('Scegli una data', 'Chiedo una modifica');
  expect(TestBed.inject(Router).url).toMatch(/^\/app\/progetti\/t1\/noa\?.*modifica=1/);
  await page.tap('Scegli una data', 'Chiedo una modifica');
  expect(writes()).toHaveLength(1);
});

it('offers to send the same brief to other artists once nobody is left to respond', async () => {
  const lost = { startsAt: slot.startsAt, paidCents: 10_000 };
  const copy = fakeProject({ publicToken: 'copy', entryMode: 'DIRECT' });
  server
    .on('GET /me/projects/t1', detail(fakeReply('GONE', { lost })))
    .on('POST /projects/t1/duplicate', copy)
    .on('PATCH /projects/copy', copy);
  const page = await open();
  for (const text of ['ha chiuso il suo account', '8 maggio', '100 €']) expect(page.text()).toContain(text);
  expect(page.text()).not.toContain('ti avvisiamo appena un artista risponde');
  await page.tap('Cerca altri artisti');
  expect(TestBed.inject(Router).url).toBe('/app/progetti/brief');
});

it.each([
  [404, 'Questo progetto non esiste più.', 'Vai ai miei progetti'],
  [403, 'Non siamo riusciti a caricare il progetto.', 'Vai ai miei progetti'],
  [0, 'Non siamo riusciti a caricare il progetto.', 'Riprova'],
])('offers a way back or a retry if the project fails to load with status %s', async (status, text, way) => {
  server.on('GET /me/projects/t1', status);
  const page = await open();
  expect(page.text()).toContain(text);
  expect(page.button(way)).toBeDefined();
});

it('opens a draft in the wizard', async () => {
  const draft = fakeProject({ missing: ['TRAVEL'] });
  server.on('GET /me/projects/t1', { project: draft, replies: [] }).on('GET /projects/t1', draft);
  await open();
  expect(TestBed.inject(Router).url).toBe('/app/progetti/brief');
});

it('opens no payment page if the client may have paid already, and links to the artist instead', async () => {
  const held = { amountCents: 10_000, isPaid: false };
  const proposal = fakeProposal({ slots: [slot], deposit: terms(null) });
  server.on('GET /me/projects/t1', detail(fakeReply('PROPOSAL', { proposal, held })));
  server.on(`POST ${NOA}/accept`, accepted(due));
  const page = await open();
  await page.tap('Scegli una data', 'Venerdì 8 maggio', 'Continua');
  expect(page.text().match(/Se l’hai già versata, non versarla di nuovo/g)).toHaveLength(2);
  expect(page.button('Messaggi')).toBeDefined();
  await page.tap('Conferma appuntamento');
  expect(openWindow).not.toHaveBeenCalled();
});

it('shows a deposit paid to an artist who has since passed the project on', async () => {
  const left = { artist: { slug: 'ada', displayName: 'Ada' }, amountCents: 5000, isPaid: true };
  server.on('GET /me/projects/t1', { ...detail(bea), leftDeposits: [left] });
  const page = await open();
  expect(page.text()).toContain('Hai versato una caparra di 50 €');
  expect(document.querySelector('a[href^="/app/progetti/t1/ada"]')?.textContent).toContain('Messaggi');
});

it('lets a client deny having paid a deposit, separately for each artist', async () => {
  const held = { amountCents: 10_000, isPaid: false };
  const leftDeposits = [{ artist: { slug: 'ada', displayName: 'Ada' }, ...held }];
  const [asked, ended] = [fakeReply('WITHDRAWN', { held }), fakeReply('WITHDRAWN')];
  server.on('GET /me/projects/t1', { ...detail(asked), leftDeposits }, { ...detail(ended), leftDeposits });
  server.on(`POST ${NOA}/never-paid`, null);
  const page = await open();
  const buttons = () => document.querySelectorAll('vl-never-paid').length;
  expect(buttons()).toBe(2);
  await page.tap('Non ho versato la caparra', 'Tocca ancora: la conversazione si chiude');
  expect(buttons()).toBe(1);
});

it('names the artist in buttons and links, and shows the number of new messages', async () => {
  const written = { ...bea, unread: 2 };
  server.on('GET /me/projects/t1', detail(offer(), written));
  const page = await open();
  expect(page.button('Scegli una data')?.textContent.trim()).toBe('Scegli una data: Noa Riva');
  const thread = document.querySelector('a[href^="/app/progetti/t1/bea"]');
  expect(thread?.textContent.replace(/\s+/g, ' ').trim()).toBe('Messaggi: Bea 2 NUOVI');
  await page.tap('Scegli una data');
  expect(document.querySelector('vl-proposta-sheet')?.textContent).toContain('Noa Riva');
});
