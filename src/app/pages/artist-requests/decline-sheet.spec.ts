import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { expect, it } from 'vitest';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { type DeclineOutcome, DeclineSheet } from './decline-sheet.ts';
import { DECLINE, fakeRequestDetail } from './fake-request.ts';

async function open(server: FakeServer, requestIds: string[]) {
  server.on('GET /studio/colleagues', { items: [{ artistId: 'n', name: 'Nadia' }] });
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
  const sheet = TestBed.createComponent(DeclineSheet);
  const client = { firstName: 'Marta', lastInitial: 'R' };
  sheet.componentRef.setInput(
    'requests',
    requestIds.map((id) => ({ id, state: 'NEW', client })),
  );
  const element: HTMLElement = sheet.nativeElement;
  const outcomes: DeclineOutcome[] = [];
  let closings = 0;
  sheet.componentInstance.done.subscribe((outcome) => outcomes.push(outcome));
  sheet.componentInstance.closed.subscribe(() => closings++);
  const settle = async () => {
    sheet.detectChanges();
    await new Promise((resolve) => setTimeout(resolve));
    sheet.detectChanges();
  };
  await settle();
  return {
    outcomes,
    settle,
    closings: () => closings,
    text: () => element.textContent ?? '',
    async tap(name: string) {
      const buttons = [...element.querySelectorAll<HTMLElement>('button')];
      const named = ({ textContent, ariaLabel }: HTMLElement) => `${textContent}${ariaLabel}`.includes(name);
      (buttons.findLast(named) ?? labelled(element, name)).click();
      await settle();
    },
    async write(note: string) {
      const field = element.querySelector('textarea');
      if (!field) throw new Error('No note');
      field.value = note;
      field.dispatchEvent(new Event('input'));
      await settle();
    },
  };
}

/** Finds the switch in the row with this label. */
function labelled(element: HTMLElement, label: string): HTMLElement {
  const row = [...element.querySelectorAll('vl-toggle-row')].find(({ textContent }) =>
    textContent?.includes(label),
  );
  const toggle = row?.querySelector('button');
  if (!toggle) throw new Error(`No ${label}`);
  return toggle;
}

it('sends the note only with the reason “Altro”', async () => {
  const server = new FakeServer().on('POST /studio/requests/decline-many', { left: [] });
  const sheet = await open(server, ['a', 'b']);
  expect(sheet.text()).not.toContain('Passala a un collega');
  await sheet.tap('Altro');
  await sheet.write(' Parto ');
  await sheet.tap('Declina');
  await sheet.tap('Non è il mio stile');
  await sheet.tap('Declina');
  const many = { submissionIds: ['a', 'b'], suggestAlternatives: true, from: { a: 'NEW', b: 'NEW' } };
  expect(server.bodies).toEqual([
    { ...many, reason: 'OTHER', note: 'Parto' },
    { ...many, reason: 'STYLE' },
  ]);
  expect(sheet.outcomes.map(({ note }) => note)).toEqual(['Parto', null]);
});

it('passes a request on only once a colleague is chosen, with the reason as the note', async () => {
  const server = new FakeServer().on('POST /studio/requests/a/pass', 500, null);
  const sheet = await open(server, ['a']);
  // The list of colleagues depends on the request, because not everybody can take it.
  expect(server.queries).toEqual(['submissionId=a']);
  await sheet.tap('Passala a un collega');
  expect(sheet.text()).not.toContain('Passala a Nadia');
  await sheet.tap('Nadia');
  await sheet.tap('Passala a Nadia');
  expect(sheet.text()).toContain('Non siamo riusciti a passarla.');
  await sheet.tap('Passala a Nadia');
  expect(server.bodies.at(-1)).toEqual({ toArtistId: 'n', note: 'Agenda piena' });
  expect(sheet.outcomes).toEqual([
    { kind: 'passed', ids: ['a'], left: [], reason: 'BOOKS_FULL', note: null, passedTo: 'Nadia' },
  ]);
});

it('shows who has the request if it had already been passed on', async () => {
  const decline = { ...DECLINE, passedTo: 'Leo', at: new Date().toISOString() };
  const server = new FakeServer()
    .on('POST /studio/requests/a/pass', { code: 'STATE_CHANGED', statusCode: 409, message: 'È cambiato.' })
    .on('GET /studio/requests/a', fakeRequestDetail({ state: 'PASSED', tab: 'declinate', decline }));
  const sheet = await open(server, ['a']);
  for (const name of ['Passala a un collega', 'Nadia', 'Passala a Nadia']) await sheet.tap(name);
  await sheet.settle();
  expect(sheet.text()).toContain('L’hai passata a Leo oggi.');
  expect(sheet.text()).not.toContain('Non è partita');
});

it('can’t be closed while it is sending', async () => {
  const answer = Promise.withResolvers<unknown>();
  const sheet = await open(new FakeServer().on('POST /studio/requests/a/decline', answer.promise), ['a']);
  await sheet.tap('Declina');
  await sheet.tap('Chiudi');
  expect(sheet.closings()).toBe(0);
  answer.resolve(500);
  await sheet.settle();
  await sheet.tap('Chiudi');
  expect(sheet.closings()).toBe(1);
});
