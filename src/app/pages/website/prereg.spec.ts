import { beforeEach, describe, expect, it } from 'vitest';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { preRegQuestion } from '../../domain/prereg-questions.ts';
import { openPage } from '../../core/testing/fake-page.ts';
import { toggleAnswer } from './prereg-answers.ts';
import { type PreRegContacts, NO_CONTACTS, contactErrors, preRegBody } from './prereg-contacts.ts';
import { PreRegPage } from './prereg.ts';

const KEY = 'vellora.prereg';
const PROGRESS = { id: 'r', token: 't', name: 'Nina Ferri', email: 'nina@example.org', step: 0, answers: {} };
const PATCH = 'PATCH /preregistrations/r';
const CONTACTS = {
  ...NO_CONTACTS,
  name: 'Nina',
  email: 'nina@example.org',
  phone: '(0543) 123-456',
  city: 'Forlì',
  privacy: true,
};

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  localStorage.clear();
});
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? 'null');
const open = async (progress?: object) => {
  if (progress) localStorage.setItem(KEY, JSON.stringify({ ...PROGRESS, ...progress }));
  const page = await openPage(PreRegPage, server);
  await page.settle();
  return page;
};

it.each<[Partial<PreRegContacts>, string[]]>([
  [{}, []],
  [{ phone: '(12) 345' }, ['phone']],
  [{ phone: '333 1234567 int 4' }, ['phone']],
  [{ email: 'nina@example.o' }, ['email']],
  [{ instagram: `@${'n'.repeat(30)}` }, []],
  [{ instagram: 'nina ferri' }, ['instagram']],
  [NO_CONTACTS, ['name', 'email', 'phone', 'city', 'privacy']],
])('with %o reports errors in %o', (change, fields) => {
  expect(Object.keys(contactErrors({ ...CONTACTS, ...change }))).toEqual(fields);
});

it('sends a campaign code only if it is valid', () => {
  const body = (src: string) => preRegBody({ ...CONTACTS, instagram: '@@nina' }, src);
  expect([body(' Fiera-MI ').source, body('fiera di milano').source]).toEqual(['fiera-mi', undefined]);
  expect(body('').instagram).toBe('nina');
});

it('accepts three features, but not a fourth', () => {
  const question = preRegQuestion('features');
  const three = { features: ['GUEST', 'FLASH', 'STUDIO'] };
  expect(toggleAnswer(three, question, 'WALKIN')).toBe(three);
  expect(toggleAnswer(three, question, 'GUEST')).toEqual({ features: ['FLASH', 'STUDIO'] });
  expect(toggleAnswer({ features: ['GUEST'] }, question, 'GUEST')).toEqual({});
});

describe('the questionnaire', () => {
  it('continues if saving an early step fails, and sends its answers again with the next one', async () => {
    server.on(PATCH, 500, null);
    const page = await open({});
    await page.tap('Solo io');
    await page.tap('Avanti');
    expect(page.text()).toContain('Passo 2 di 4');
    expect(page.text()).toContain('Le risposte di questo passo non si sono salvate');
    await page.tap('Avanti');
    expect(page.text()).not.toContain('non si sono salvate');
    expect(server.bodies.at(-1)).toMatchObject({
      token: 't',
      answers: { teamSize: 'SOLO', workMode: '', channels: [], weeklyRequests: '' },
    });
  });

  it('stays on the last step until that has been saved', async () => {
    server.on(PATCH, 0, null);
    const page = await open({ step: 3 });
    await page.tap('Invia le risposte');
    expect(page.text()).toContain('Sembra che manchi la connessione.');
    await page.tap('Invia le risposte');
    expect(server.bodies.at(-1)).toMatchObject({ complete: true });
    expect(page.text()).toContain('Grazie, Nina!');
    expect(stored().step).toBe('done');
  });

  it('starts again if the server no longer knows the registration', async () => {
    server.on(PATCH, 404);
    const page = await open({ step: 1 });
    await page.tap('Salta le domande');
    expect(page.text()).toContain('Non troviamo più la tua pre-registrazione.');
    expect([page.find('Pre-registrati') !== undefined, stored()]).toEqual([true, null]);
  });

  it('sends nothing if it is skipped without answers', async () => {
    const page = await open({});
    const before = server.calls.length;
    await page.tap('Salta le domande');
    expect(page.text()).toContain('Sei nella lista.');
    expect(server.calls).toHaveLength(before);
  });

  it('keeps answers given while a step is being saved', async () => {
    const saving = Promise.withResolvers();
    server.on(PATCH, saving.promise);
    const page = await open({ step: 1 });
    page.find('Avanti')?.click();
    page.find('Passaparola')?.click();
    saving.resolve(null);
    await page.settle();
    expect(stored()).toMatchObject({ step: 2, answers: { channels: ['WORD_OF_MOUTH'] } });
  });
});
