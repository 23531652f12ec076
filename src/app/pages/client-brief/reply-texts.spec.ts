import { describe, expect, it } from 'vitest';
import type { Deposit, OfferedSlot, ProposalDeposit } from '../../../../contract/projects.ts';
import { inLanguage } from '../../domain/in-language.ts';
import { inCatalogue } from '../../domain/translate.ts';
import { fakeProject, fakeProposal, fakeReply } from './fake-project.ts';
import { briefHeadLine, projectTitle } from '../../domain/brief/project-texts.ts';
import {
  cancellationText,
  confirmLabel,
  depositHowTo,
  depositRows,
  dueLines,
  estimatedHoursText,
  offeredSlots,
  paymentPage,
  proposalFigures,
} from '../../domain/requests/proposal-texts.ts';
import { cancelledLine, changeLine, declineText, waitingLine } from './reply-texts.ts';

const zone = { slug: 'avambraccio-sx', name: 'Avambraccio sx', regionId: 'braccio-sx' };
const fineline = { slug: 'fineline', name: 'Fineline' };

describe('a reply', () => {
  it.each([
    [false, 'L’appuntamento dell’8 maggio alle 10:00 è stato annullato.'],
    [
      true,
      'L’appuntamento dell’8 maggio alle 10:00 è stato annullato: la caparra non è stata confermata in tempo.',
    ],
  ])('names the cancelled date (deposit not confirmed in time: %s)', (isLate, line) => {
    const cancelled = { startsAt: '2026-05-08T08:00:00.000Z', isLate };
    expect(cancelledLine(fakeReply('PROPOSAL', { cancelled }))).toBe(line);
    expect(cancelledLine(fakeReply('PROPOSAL'))).toBe('');
  });

  it.each([
    [null, 'Richiesta inviata l’8 maggio.'],
    [-1, 'Richiesta inviata l’8 maggio.'],
    [0, 'Richiesta inviata l’8 maggio. Di solito risponde in giornata.'],
    [1, 'Richiesta inviata l’8 maggio. Di solito risponde entro 1 giorno.'],
    [3, 'Richiesta inviata l’8 maggio. Di solito risponde entro 3 giorni.'],
  ])('with a usual response time of %s days shows "%s"', (respondsInDays, text) =>
    expect(waitingLine({ sentAt: '2026-05-08T10:00:00.000Z', artist: { respondsInDays } })).toBe(text),
  );

  it.each([
    [{ reason: 'BOOKS_FULL', note: ' Troppo lavoro ' }, 'Troppo lavoro'],
    [{ reason: 'BOOKS_FULL', note: ' ' }, 'Agenda piena.'],
    [{ reason: 'NO_SLOT', note: null }, 'Non ho disponibilità in queste date.'],
    [{ reason: 'OTHER', note: null }, 'Ha declinato il progetto.'],
    [{ reason: 'OTHER', note: null, studio: 'Tredici Aghi' }, 'Tredici Aghi ha declinato il progetto.'],
    [null, 'Ha declinato il progetto.'],
  ])('that declines with %o says "%s"', (decline, text) => expect(declineText(decline)).toBe(text));

  it('names the day on which the client asked for another proposal', () => {
    const changeRequestedAt = '2026-05-11T10:00:00.000Z';
    expect(changeLine(fakeReply('PROPOSAL', { changeRequestedAt }))).toBe(
      'Hai chiesto una modifica l’11 maggio: Noa Riva ti manda una nuova proposta.',
    );
  });
});

describe('a proposal', () => {
  it('shows only the figures that it has', () => {
    expect(proposalFigures(fakeProposal())).toEqual({
      price: '450 €',
      hours: '3 h',
      hoursCaption: 'totali · 1 seduta',
    });
    // The artist chose "3+".
    expect(proposalFigures(fakeProposal({ sessions: 3 }))).toMatchObject({
      hours: '9+ h',
      hoursCaption: 'totali · 3+ sedute',
    });
    expect(proposalFigures(fakeProposal({ quoteCents: null, estimatedHours: null, sessions: 0 }))).toEqual({
      price: null,
      hours: null,
      hoursCaption: 'totali',
    });
  });

  it.each([
    [2.96, '3 h', '3 h'],
    [2.5, '2,5 h', '2.5 h'],
  ])('rounds %s hours', (hours, italian, english) => {
    const inEnglish = inCatalogue({ locale: 'en', messages: new Map() }, () => estimatedHoursText(hours));
    expect([estimatedHoursText(hours), inEnglish]).toEqual([italian, english]);
  });

  it.each([
    [48, 'fino a 48 h prima'],
    [72, 'fino a 3 giorni prima'],
    [100, 'fino a 100 h prima'],
    [0, ''],
    [null, ''],
  ])('describes free cancellation up to %s hours before as "%s"', (hours, text) =>
    expect(cancellationText(hours)).toBe(text),
  );

  it('offers only free dates, soonest first', () => {
    const slot = (id: string, status: OfferedSlot['status'], day: number): OfferedSlot => {
      const startsAt = `2026-05-0${day}T10:00:00.000Z`;
      return { id, status, startsAt, endsAt: startsAt };
    };
    const slots = [slot('b', 'OFFERED', 5), slot('taken', 'TAKEN', 1), slot('a', 'OFFERED', 2)];
    expect(offeredSlots(slots).map(({ id }) => id)).toEqual(['a', 'b']);
    expect(offeredSlots(undefined)).toEqual([]);
  });
});

describe('a deposit', () => {
  const due: Deposit = {
    ...{ state: 'DUE', amountCents: 10_000, remainingCents: null },
    ...{ dueAt: null, paymentLink: null, methods: [], note: null },
  };

  it.each<[string, number | null, Deposit | null, string[]]>([
    ['no deposit', 50_000, null, ['500 € stima totale text']],
    ['no deposit required', 50_000, { ...due, state: 'NONE' }, ['500 € stima totale text']],
    ['neither price nor deposit', null, null, []],
    ['due', 50_000, due, ['100 € caparra da versare warn', '400 € residuo stimato text']],
    ['due without a price', null, due, ['100 € caparra da versare warn']],
    [
      'paid',
      50_000,
      { ...due, state: 'PAID_VERIFIED', remainingCents: 35_000 },
      ['100 € pagati caparra lime', '350 € residuo stimato text'],
    ],
    [
      'above the price',
      50_000,
      { ...due, amountCents: 60_000 },
      ['600 € caparra da versare warn', '0 € residuo stimato text'],
    ],
  ])('is shown with the right amounts: %s', (_, quoteCents, deposit, rows) => {
    const shown = depositRows(quoteCents, deposit);
    expect(shown.map(({ value, caption, tone }) => `${value} ${caption} ${tone}`)).toEqual(rows);
  });

  const awaited = 'Noa conferma la data quando riceve la caparra di 100 €.';
  it.each<[Partial<Deposit>, string[]]>([
    [{}, [awaited, 'Chiedi a Noa dove versarla.']],
    [{ methods: ['BANK_TRANSFER'] }, [awaited, 'Come versarla: Bonifico.', 'Chiedi a Noa dove versarla.']],
    [{ note: 'IBAN IT60', released: true }, [awaited, 'Senza caparra la data torna libera.', 'IBAN IT60']],
    [
      { note: 'IBAN IT60', dueAt: '2020-05-08T08:00:00.000Z', released: true },
      [
        awaited,
        'Da versare entro: Ven 8 mag 2020 · 10:00',
        'Senza caparra la data torna libera.',
        'IBAN IT60',
      ],
    ],
    [{ paymentLink: 'https://pay.example/noa' }, [awaited]],
    [{ state: 'PAID_VERIFIED' }, []],
  ])('with %o shows how and where to pay it', (change, lines) =>
    expect(dueLines({ ...due, ...change }, 'Noa')).toEqual(lines),
  );

  it('can only be paid online if its link is a web page', () => {
    const terms = (paymentLink: string | null, amountCents = 10_000): ProposalDeposit => ({
      amountCents,
      paymentLink,
      methods: ['CASH', 'SATISPAY'],
      note: ' Entro venerdì. ',
    });
    const howTo = 'Come versarla: Contanti · Satispay. Entro venerdì.';
    expect([
      confirmLabel(terms('https://pay.example/noa')),
      depositHowTo(terms('https://pay.example/noa')),
    ]).toEqual(['Paga 100 € e conferma', howTo]);
    for (const link of [null, 'javascript:alert(1)', 'data:text/html,x', 'pay.example']) {
      expect(paymentPage(terms(link))).toBeNull();
      expect([confirmLabel(terms(link)), depositHowTo(terms(link))]).toEqual([
        'Conferma appuntamento',
        howTo,
      ]);
    }
    expect(paymentPage(terms('https://pay.example/noa', 0))).toBeNull();
  });
});

describe('a project', () => {
  const project = fakeProject({
    zones: [zone],
    styles: [fineline],
    sizeCm: 12,
    timeWindow: 'WITHIN_3_MONTHS',
    budgetBand: 'B300_600',
    budget: { minCents: 30_000, maxCents: 60_000 },
  });

  it('is summarised in two lines, without unanswered questions', () => {
    expect(briefHeadLine(project)).toEqual({
      head: 'AVAMBRACCIO SX · FINELINE',
      line: '12 cm · 300–600 € · entro 3 mesi',
    });
    expect(inLanguage('de', () => briefHeadLine(project).line)).toBe('12 cm · 300–600 € · entro 3 mesi');
    expect(briefHeadLine({ ...project, styleUnsure: true, budgetBand: 'UNKNOWN', timeWindow: null })).toEqual(
      {
        head: 'AVAMBRACCIO SX',
        line: '12 cm',
      },
    );
    const zones = [zone, { ...zone, slug: 'caviglia-dx' }];
    const separate = { ...project, zones, sizeScope: 'SEPARATE', sizeByZone: { 'caviglia-dx': 5 } } as const;
    expect(briefHeadLine(separate).line).toBe('5 cm · 300–600 € · entro 3 mesi');
  });

  it('is shown with its title, or else with a description', () => {
    expect(projectTitle({ ...project, title: ' Lupo ' })).toBe('Lupo');
    expect(projectTitle({ title: null, zones: ['Avambraccio sx'], styles: [fineline] })).toBe(
      'Avambraccio sx · Fineline',
    );
  });
});
