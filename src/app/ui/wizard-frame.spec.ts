import { TestBed } from '@angular/core/testing';
import { describe, expect, it } from 'vitest';
import { WizardFrame } from './wizard-frame.ts';

async function render(inputs: Record<string, unknown> = {}) {
  const fixture = TestBed.createComponent(WizardFrame);
  const host = fixture.nativeElement as HTMLElement;
  document.body.append(host);
  const events: string[] = [];
  fixture.componentInstance.next.subscribe(() => events.push('next'));
  fixture.componentInstance.skip.subscribe(() => events.push('skip'));
  fixture.componentInstance.goTo.subscribe((index) => events.push(`goTo ${index}`));
  const set = async (values: Record<string, unknown>) => {
    for (const [name, value] of Object.entries(values)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
  };
  await set({ count: 5, title: 'Chi sei', ctaLabel: 'Avanti', skippable: true, ...inputs });
  const pressAll = () => host.querySelectorAll('button').forEach((button) => button.click());
  return { host, events, set, pressAll };
}

describe('the wizard frame', () => {
  it('focuses the heading when the step changes', async () => {
    const { host, set } = await render();
    expect(document.activeElement).toBe(document.body);
    await set({ step: 1, title: 'Cosa tatui' });
    expect(document.activeElement?.textContent?.trim()).toBe('Cosa tatui');
    host.querySelector('button')?.focus();
    await set({ step: 1.4 });
    expect(document.activeElement?.localName).toBe('button');
  });

  it('emits the pressed button, but nothing while it is busy', async () => {
    const { events, set, pressAll } = await render({ step: 2, stepBack: true });
    pressAll();
    expect(events).toEqual(['goTo 0', 'goTo 1', 'next', 'skip']);
    await set({ busy: true });
    pressAll();
    expect(events).toHaveLength(4);
  });

  it('renders new buttons for each step, so that a double tap can’t skip one', async () => {
    const { host, set } = await render();
    const [next, skip] = host.querySelectorAll('vl-sticky-bar button');
    await set({ title: 'Chi sei tu' });
    expect([next.isConnected, skip.isConnected]).toEqual([true, true]);
    await set({ step: 1 });
    expect([next.isConnected, skip.isConnected]).toEqual([false, false]);
  });

  it('gives the error an id that fields can refer to', async () => {
    const { host, set } = await render({ errorTitle: 'Manca qualcosa', errorId: 'fault' });
    expect(host.querySelector('#fault')).toBeNull();
    await set({ error: 'Scrivi la città.' });
    expect(host.querySelector('#fault[role=alert]')?.textContent).toContain('Scrivi la città.');
  });
});
