import { Router } from '@angular/router';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import type { TeamMember, TeamMemberDetail } from '../../../../../contract/studio-team.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { fakeStudio } from '../fake-studio.ts';
import { memberFacts, openingHoursSummary } from './member-facts.ts';
import { StudioMemberPage } from './member.ts';
import { memberSubtitle } from './members.ts';
import { StudioTeamPage } from './team.ts';

const person = (changes: Partial<TeamMember> = {}): TeamMember => ({
  id: 'm2',
  name: 'Nina Ferri',
  role: 'ARTIST',
  status: 'ACTIVE',
  inviteExpired: false,
  email: 'nina@example.org',
  title: null,
  styles: [],
  city: null,
  photoUrl: null,
  avatarUrl: null,
  artistSlug: null,
  booksStatus: null,
  ...changes,
});
const detail = (changes: Partial<TeamMemberDetail> = {}): TeamMemberDetail => ({
  ...person(),
  split: null,
  isSelf: false,
  lastOwner: false,
  defaultStation: null,
  hours: [],
  assignedRequests: 0,
  upcomingBookings: 0,
  guest: null,
  ...changes,
});
const STYLES = ['Blackwork', 'Fineline', 'Lettering'].map((name) => ({ name, slug: name.toLowerCase() }));

it.each([
  [person({ role: 'GUEST', styles: STYLES, city: 'Torino' }), 'Blackwork · Fineline · da Torino'],
  [person({ role: 'RECEPTION', title: ' Bancone ', city: 'Torino' }), 'Bancone'],
  [person({ status: 'INVITED' }), 'Invito inviato a nina@example.org'],
  [person({ status: 'INVITED', inviteExpired: true }), 'Invito scaduto'],
  [person(), ''],
])('describes a member in one line', (member, line) => {
  expect(memberSubtitle(member)).toBe(line);
});

it.each([
  [[1, 2, 3, 4, 5], 'Lun–Ven 10–19, Sab 10–13'],
  [[3, 1], 'Lun 10–19, Mer 10–19, Sab 10–13'],
])('summarises the hours of the weekdays %j as "%s"', (weekdays, line) => {
  const rules = weekdays.map((weekday) => ({ weekday, startMin: 600, endMin: 1140 }));
  const saturday = { weekday: 6, startMin: 600, endMin: 780 };
  expect(openingHoursSummary([saturday, ...rules] as TeamMemberDetail['hours'])).toBe(line);
});

it.each([
  [false, 'Non ancora accettato'],
  [true, 'Scaduto'],
])('shows whether an invitation has expired: %s', (inviteExpired, value) => {
  const facts = memberFacts(detail({ status: 'INVITED', inviteExpired }), 'Europe/Rome', false);
  expect(facts.find(({ id }) => id === 'invite')?.value).toBe(value);
});

it('lists the team by role, including a member who was just invited', async () => {
  const manager = { role: 'MANAGER', id: 'm3', name: 'Gaia Riva', status: 'INVITED' } as const;
  const team = [person(), person({ id: 'm1', role: 'OWNER', name: 'Nadia Sorrenti' })];
  const server = new FakeServer()
    .on('GET /studios/s1/team', 500, team)
    .on('POST /studios/s1/team', 500, person(manager));
  const page = await openPage(StudioTeamPage, server, { inputs: { id: 's1' } });
  expect(page.text()).toContain('Team non caricato');
  await page.tap('Riprova');

  await page.tap('Invita qualcuno');
  await page.fill('Nome', 'Gaia Riva');
  await page.fill('Email', 'gaia@example');
  expect(page.find('Manda l’invito')?.ariaDisabled).toBe('true');
  await page.fill('Email', ' Gaia@Example.org ');
  await page.tap('Manager');
  await page.tap('Manda l’invito');
  expect(page.text()).toContain('Invito non inviato');
  await page.submit();
  expect(server.bodies.at(-1)).toEqual({ name: 'Gaia Riva', email: 'gaia@example.org', role: 'MANAGER' });
  expect(page.textsOf('li .heading')).toEqual(['Nadia Sorrenti', 'Gaia Riva', 'Nina Ferri']);

  await page.tap('Invita qualcuno');
  expect(page.all('input').map((field) => (field as HTMLInputElement).value)).toEqual(['', '']);
  expect(page.text()).not.toContain('Invito non inviato');
});

it('lists an invited member even if the sheet was closed before the response arrived', async () => {
  const answer = Promise.withResolvers();
  const server = new FakeServer().on('GET /studios/s1/team', []).on('POST /studios/s1/team', answer.promise);
  const page = await openPage(StudioTeamPage, server, { inputs: { id: 's1' } });
  await page.tap('Invita qualcuno');
  await page.fill('Nome', 'Nina Ferri');
  await page.fill('Email', 'nina@example.org');
  await page.press('Manda l’invito');
  await page.press('Chiudi');
  answer.resolve(person());
  await page.settle();
  expect(page.textsOf('li .heading')).toEqual(['Nina Ferri']);
});

const openMember = (member: TeamMemberDetail, server: FakeServer, role: 'OWNER' | 'MANAGER' = 'OWNER') =>
  openPage(
    StudioMemberPage,
    server.on('GET /studios/s1', fakeStudio({ role })).on('GET /studios/s1/team/m2', member),
    { inputs: { id: 's1', memberId: 'm2' } },
  );
const chosen = (page: Awaited<ReturnType<typeof openMember>>) =>
  page.textsOf('[role="radio"][aria-checked="true"]');

it('shows a new role at once, and the old one again if saving fails', async () => {
  const refused = Promise.withResolvers<unknown>();
  const server = new FakeServer().on('PATCH /studios/s1/team/m2', refused.promise, null);
  const page = await openMember(detail(), server);
  expect(chosen(page)).toEqual(['Artist', 'Percentuale', '50%']);
  await page.press('Manager');
  expect(page.text()).toContain('Richieste, calendario, team, postazioni, guest.');
  refused.resolve(500);
  await page.settle();
  expect(page.text()).toContain('Ruolo non cambiato');
  expect(chosen(page)[0]).toBe('Artist');
  await page.tap('Manager');
  expect(chosen(page)[0]).toBe('Manager');
  // Reception staff don't tattoo, so there are no earnings to split.
  await page.tap('Reception');
  expect(chosen(page)).toEqual(['Reception']);
});

it('hides the other roles once an owner has made themselves a manager', async () => {
  const server = new FakeServer()
    .on('PATCH /studios/s1/team/m2', null)
    .on('GET /studios/mine', { studios: [], invitations: [] });
  const page = await openMember(detail({ role: 'OWNER', isSelf: true }), server);
  server.on('GET /studios/s1', fakeStudio({ role: 'MANAGER' }));
  await page.tap('Manager');
  expect(page.textsOf('[aria-label="Ruolo"] button')).toEqual(['Manager']);
  expect(server.calls).toContain('GET /studios/mine');
});

it('shows the split that was saved last, even if other changes failed', async () => {
  const first = Promise.withResolvers<unknown>();
  const server = new FakeServer().on('PATCH /studios/s1/team/m2', first.promise, null, null, null, 500);
  const page = await openMember(detail(), server);
  await page.press('40%');
  await page.press('60%');
  first.resolve(500);
  await page.settle();
  expect(chosen(page)[2]).toBe('60%');
  expect(page.text()).not.toContain('Non salvato');

  await page.tap('40%');
  await page.tap('Fisso a seduta');
  expect(server.bodies.at(-1)).toEqual({ splitKind: 'FLAT_PER_SESSION', splitValue: 40 });
  await page.tap('Affitto poltrona');
  expect(page.text()).toContain('Non salvato');
  expect(chosen(page).slice(1)).toEqual(['Fisso a seduta', '40 €']);
});

it('lets managers leave, but not change their own role or split', async () => {
  const server = new FakeServer()
    .on('DELETE /studios/s1/team/m2', 500, null)
    .on('GET /studios/mine', { studios: [], invitations: [] });
  const page = await openMember(detail({ role: 'MANAGER', isSelf: true }), server, 'MANAGER');
  expect(page.textsOf('[aria-label="Ruolo"] button')).toEqual(['Manager']);
  await page.tap('40%');
  expect(server.calls.some((call) => call.startsWith('PATCH'))).toBe(false);

  await page.tap('Esci dal team');
  const confirm = () => page.all('dialog button')[0].click();
  confirm();
  await page.settle();
  expect(page.text()).toContain('Sei ancora nel team');
  confirm();
  await page.settle();
  expect(TestBed.inject(Router).url).toBe('/studio');
  expect(server.calls.at(-1)).toBe('GET /studios/mine');
});

it.each([
  [
    { isSelf: true, isAlone: true, upcomingBookings: 1 },
    ['lo studio chiude per sempre', 'Un tuo appuntamento cambia indirizzo', 'Esci e chiudi lo studio'],
  ],
  [
    { upcomingBookings: 3 },
    ['Rimuovere Nina Ferri dal team?', '3 suoi appuntamenti cambiano indirizzo', 'di cui abbiamo l’email'],
  ],
])('explains the consequences of removing a member: %o', async (changes, texts) => {
  const member = detail({ role: 'OWNER', lastOwner: 'isAlone' in changes, ...changes });
  const page = await openMember(member, new FakeServer());
  await page.tap(member.isSelf ? 'Esci dal team' : 'Rimuovi dal team');
  for (const text of texts) expect(page.text()).toContain(text);
});

it('doesn’t let the last owner leave, and says when a member doesn’t exist any more', async () => {
  const owner = detail({ role: 'OWNER', isSelf: true, lastOwner: true });
  const page = await openMember(owner, new FakeServer());
  expect(page.textsOf('[aria-label="Ruolo"] button')).toEqual(['Owner']);
  expect(page.find('Esci dal team')).toBeUndefined();
  TestBed.resetTestingModule();

  const server = new FakeServer().on('GET /studios/s1', fakeStudio());
  const gone = await openPage(StudioMemberPage, server, { inputs: { id: 's1', memberId: 'm9' } });
  expect(gone.text()).toContain('Questa persona non fa più parte del team.');
  expect(gone.find('Riprova')).toBeUndefined();
});
