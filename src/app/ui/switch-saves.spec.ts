import { describe, expect, it } from 'vitest';
import { SwitchSaves } from './switch-saves.ts';

/** A save whose answer comes when the test says so. */
function answered() {
  return Promise.withResolvers<boolean>();
}

describe('saving a switch', () => {
  it('shows what was stored, and on failure what was there before', async () => {
    const saves = new SwitchSaves();
    expect(await saves.save('guest', true, () => Promise.resolve(true))).toEqual({ on: true });
    const error = new Error('offline');
    expect(await saves.save('guest', false, () => Promise.reject(error))).toEqual({ on: true, error });
  });

  it('lets only the newest flip speak, whatever the order of the answers', async () => {
    const saves = new SwitchSaves();
    const [off, on, other] = [answered(), answered(), answered()];
    const first = saves.save('guest', false, () => off.promise);
    const second = saves.save('guest', true, () => on.promise);
    const elsewhere = saves.save('stations', true, () => other.promise);

    on.resolve(true);
    expect(await second).toEqual({ on: true });
    off.reject(new Error('late'));
    expect(await first).toBeNull();
    other.resolve(true);
    expect(await elsewhere).toEqual({ on: true });
  });

  it('goes back to what the server holds when the newest of several flips fails', async () => {
    const saves = new SwitchSaves();
    const [off, on, again] = [answered(), answered(), answered()];
    const results = [
      saves.save('guest', false, () => off.promise),
      saves.save('guest', true, () => on.promise),
      saves.save('guest', false, () => again.promise),
    ];
    off.reject(new Error('first'));
    on.reject(new Error('second'));
    again.reject(new Error('third'));
    expect(await Promise.all(results)).toEqual([null, null, { on: true, error: new Error('third') }]);
  });
});
