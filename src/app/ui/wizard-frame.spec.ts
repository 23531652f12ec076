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

describe('the frame of a wizard', () => {
  it('takes the focus to the heading of every further step', async () => {
    const { host, set } = await render();
    expect(document.activeElement).toBe(document.body);
    await set({ step: 1, title: 'Cosa tatui' });
    expect(document.activeElement?.textContent?.trim()).toBe('Cosa tatui');
    host.querySelector('button')?.focus();
    await set({ step: 1.4 });
    expect(document.activeElement?.localName).toBe('button');
  });

  it('reports what is pressed, and nothing while it saves', async () => {
    const { events, set, pressAll } = await render({ step: 2, stepBack: true });
    pressAll();
    expect(events).toEqual(['goTo 0', 'goTo 1', 'next', 'skip']);
    await set({ busy: true });
    pressAll();
    expect(events).toHaveLength(4);
  });

  it('has buttons for each step, so that the second half of a double tap hits none', async () => {
    const { host, set } = await render();
    const [next, skip] = host.querySelectorAll('vl-sticky-bar button');
    await set({ title: 'Chi sei tu' });
    expect([next.isConnected, skip.isConnected]).toEqual([true, true]);
    await set({ step: 1 });
    expect([next.isConnected, skip.isConnected]).toEqual([false, false]);
  });

  it('names the error so that fields can point at it', async () => {
    const { host, set } = await render({ errorTitle: 'Manca qualcosa', errorId: 'fault' });
    expect(host.querySelector('#fault')).toBeNull();
    await set({ error: 'Scrivi la città.' });
    expect(host.querySelector('#fault[role=alert]')?.textContent).toContain('Scrivi la città.');
  });
});
