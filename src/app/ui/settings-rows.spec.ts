import { TestBed } from '@angular/core/testing';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { type SettingRow, type SettingRowChange, weekDayRows } from './settings-row-model.ts';
import { SettingsRows } from './settings-rows.ts';

const HOURS = [
  { value: '24', label: '24 ore' },
  { value: '48', label: '48 ore' },
];

async function render(rows: SettingRow[]) {
  const fixture = TestBed.createComponent(SettingsRows);
  const changes: SettingRowChange[] = [];
  fixture.componentInstance.rowChange.subscribe((change) => changes.push(change));
  const host = fixture.nativeElement as HTMLElement;
  document.body.append(host);
  const set = async (name: string, value: unknown) => {
    fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
  };
  await set('rows', rows);
  const press = async (name: string) => {
    const found = [...host.querySelectorAll('button')].find((button) =>
      (button.getAttribute('aria-label') ?? button.textContent ?? '')
        .replace(/\s+/g, ' ')
        .trim()
        .startsWith(name),
    );
    if (!found) throw new Error(`No button ${name}`);
    found.click();
    await fixture.whenStable();
  };
  return { host, changes, set, press };
}

describe('the rows of a settings page', () => {
  const scrolled: Element[] = [];
  beforeEach(() => {
    scrolled.length = 0;
    Element.prototype.scrollIntoView = vi.fn(function (this: Element) {
      scrolled.push(this);
    });
  });

  it('open one list of options at a time, and close it after a selection', async () => {
    const { host, changes, press } = await render([
      { kind: 'select', id: 'a', label: 'Preavviso', options: HOURS, value: '24' },
      { kind: 'select', id: 'b', label: 'Promemoria', options: HOURS, value: '24' },
    ]);
    const open = () =>
      [...host.querySelectorAll('[aria-expanded]')].map((e) => e.getAttribute('aria-expanded'));
    await press('Preavviso');
    await press('Promemoria');
    expect(open()).toEqual(['false', 'true']);
    await press('48 ore');
    expect([open(), changes]).toEqual([['false', 'false'], [{ kind: 'select', id: 'b', value: '48' }]]);
    expect(document.activeElement?.textContent).toContain('Promemoria');
  });

  it('only move the focus with the arrow keys, and select on click', async () => {
    const { host, changes, set } = await render([
      { kind: 'big', id: 'a', label: 'Books', options: HOURS, value: '24', sub: '' },
      { kind: 'seg', id: 'b', label: 'Pausa', options: HOURS, value: '24' },
      { kind: 'timing', id: 'c', label: 'Promemoria', options: HOURS, value: '24', on: true },
      { kind: 'req', id: 'd', label: 'Budget', required: true },
      { kind: 'select', id: 'e', label: 'Preavviso', options: HOURS, value: '24' },
    ]);
    await set('expanded', 'e');
    const groups = [...host.querySelectorAll<HTMLElement>('[role=radiogroup]')];
    const led = groups.map((group) => {
      const [chosen, other] = group.querySelectorAll<HTMLElement>('[role=radio]');
      chosen.focus();
      chosen.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
      return document.activeElement === other;
    });
    expect([led, changes]).toEqual([[true, true, true, true, true], []]);
    groups[0].querySelectorAll<HTMLElement>('[role=radio]')[1].click();
    expect(changes).toEqual([{ kind: 'big', id: 'a', value: '48' }]);
  });

  it('show timing options only while the switch is on and not blocked', async () => {
    const timing = { kind: 'timing', label: 'Promemoria', options: HOURS, value: '24' } as const;
    const { host } = await render([
      { ...timing, id: 'on', on: true },
      { ...timing, id: 'off', on: false },
      { ...timing, id: 'blocked', on: true, blocked: true },
    ]);
    expect(host.querySelectorAll('vl-seg')).toHaveLength(1);
  });

  it('change a deposit in steps of 25 €, but not below 0', async () => {
    const { host, changes, press } = await render([
      { kind: 'money', id: 'deposit', label: 'Caparra', value: 0 },
    ]);
    expect(host.textContent).toContain('NESSUNA CAPARRA');
    await press('Diminuisci: Caparra');
    await press('Aumenta: Caparra');
    expect(changes).toEqual([{ kind: 'money', id: 'deposit', value: 25 }]);
  });

  it('reset every control when the parent passes the old values again', async () => {
    const rows = (): SettingRow[] => [
      { kind: 'toggle', id: 'on', label: 'Flash', on: false },
      { kind: 'seg', id: 'seg', label: 'Pausa', options: HOURS, value: '24' },
      { kind: 'money', id: 'money', label: 'Caparra', value: 100 },
      { kind: 'req', id: 'req', label: 'Idea', required: true },
      { kind: 'days', id: 'days', label: 'Giorni', days: weekDayRows([1], '10:00', '18:00') },
    ];
    const { host, set, press } = await render(rows());
    const state = () =>
      [...host.querySelectorAll('[aria-checked]'), ...host.querySelectorAll('.value')].map(
        (control) => control.getAttribute('aria-checked') ?? control.textContent,
      );
    const before = state();

    host.querySelector<HTMLElement>('[role="switch"]')?.click();
    for (const name of ['48 ore', 'Aumenta: Caparra', 'Facolt.', 'Martedì']) await press(name);
    expect(state().filter((value, index) => value !== before[index])).toHaveLength(7);
    await set('rows', rows());
    expect(state()).toEqual(before);
  });

  it('emit what to add, remove, edit and connect', async () => {
    const { changes, press } = await render([
      { kind: 'chips', id: 'likes', label: 'Gusti', items: [{ value: 'big', label: 'Pezzi grandi' }] },
      {
        kind: 'list',
        id: 'guest',
        label: 'Guest',
        empty: '',
        items: [{ id: 'g1', what: 'Bologna', when: '' }],
      },
      { kind: 'connect', id: 'gcal', label: 'Google Calendar', linked: true },
    ]);
    await press('Rimuovi Pezzi grandi');
    await press('Aggiungi: Gusti');
    await press('Aggiungi: Guest');
    await press('Modifica: Bologna');
    await press('Gestisci Google Calendar');
    expect(changes).toEqual([
      { kind: 'chip-remove', id: 'likes', value: 'big' },
      { kind: 'chip-add', id: 'likes' },
      { kind: 'list-add', id: 'guest' },
      { kind: 'list-edit', id: 'guest', item: 'g1' },
      { kind: 'connect', id: 'gcal', linked: true },
    ]);
  });

  it('hide the add button of a list that can only have one item', async () => {
    const row = { kind: 'list', id: 'slot', label: 'Slot', empty: 'Nessuno', single: true } as const;
    const { host, set } = await render([{ ...row, items: [{ id: '1', what: 'Lunedì', when: '' }] }]);
    expect(host.querySelector('[aria-label="Aggiungi: Slot"]')).toBeNull();
    await set('rows', [{ ...row, items: [] }]);
    expect(host.querySelector('[aria-label="Aggiungi: Slot"]')).not.toBeNull();
    expect(host.textContent).toContain('Nessuno');
  });

  it('scroll to an error, but only once per message', async () => {
    const { host, set } = await render([
      { kind: 'text', id: 'email', label: 'Email', value: 'a@example.org' },
      { kind: 'action', id: 'password', label: 'Cambia password' },
    ]);
    // The parent passes the same message in a new object on every render.
    for (const retry of [true, true, true]) await set('error', { id: 'email', text: 'Non salvata.', retry });
    expect(scrolled.map((element) => element.localName)).toEqual(['vl-card']);
    await set('error', { id: 'password', text: 'Non salvata.', retry: false });
    expect(scrolled[1].localName).toBe('vl-callout');
    await set('error', { id: 'nowhere', text: 'Non salvata.', retry: false });
    expect(host.querySelector('vl-callout')).toBeNull();
  });
});
