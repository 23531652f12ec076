import { expect, it } from 'vitest';
import { preRegCsv, preRegCsvFileName } from './csv.ts';

it('writes a CSV file that spreadsheets can read without running formulas', () => {
  const csv = preRegCsv([
    {
      id: 'a',
      createdAt: '2026-05-08T10:00:00.000Z',
      completedAt: null,
      source: null,
      name: 'Ferri, Nico',
      email: 'nico@example.org',
      city: 'Forlì',
      instagram: '@nico.ferri',
      phone: '+39 333 1234567',
      answers: { channels: ['EMAIL', 'INSTAGRAM'], notes: 'Dice "ciao"\nA presto' },
    },
  ]);
  const [header, ...lines] = csv.split('\r\n');
  expect(
    header.startsWith('\uFEFFData;Completato;Fonte;Nome;Email;Instagram;Telefono;Città;Come lavori?;'),
  ).toBe(true);
  expect(header.split(';')).toHaveLength(25);
  expect(lines.at(-1)).toBe('');
  expect(lines[0]).toContain(`;;"Ferri, Nico";nico@example.org;nico.ferri;'+39 333 1234567;Forlì;`);
  expect(lines[0]).toContain(';"Email; DM di Instagram";');
  expect(lines[0].endsWith(';"Dice ""ciao""\nA presto"')).toBe(true);
  expect(preRegCsvFileName('2026-12-31T23:30:00Z')).toBe('preregistrazioni-2027-01-01.csv');
});

it.each(['=1+1', 'Ciao,=1+1', 'Ciao\n=1+1', 'Ciao, "=1+1"', 'Ciao;\t@SUM(A1)'])(
  'neutralises the formula in %j',
  (notes) => {
    const text = { name: notes, city: notes, email: notes, instagram: notes, phone: notes };
    const person = { id: 'a', createdAt: '2026-05-08T10:00:00.000Z', completedAt: null, source: null };
    const csv = preRegCsv([{ ...person, ...text, answers: { notes } }]);
    expect(csv).toContain(`'`);
    // Covers every position where a cell may begin, whichever separator the spreadsheet uses.
    expect(csv).not.toMatch(/(^|[,;\t\r\n])[\s"]*[=+\-@]/);
  },
);
