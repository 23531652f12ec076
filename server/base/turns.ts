import { currentCall, network } from './limits.ts';

/**
 * Whose work it is, from the widest circle to the narrowest. Whichever circle has waited longest for a turn comes next:
 * neither the ten photos of one caller nor fifty callers of one network hold up somebody else's one.
 */
type Circles = readonly string[];

interface Waiting {
  readonly circles: Circles;
  readonly start: () => void;
}

/**
 * Anybody can make accounts by the dozen. Guests, and whoever has shown an address, have turns beside those. What jobs do is
 * nobody's.
 */
function callingCircles(): Circles {
  const call = currentCall();
  if (!call) return [];
  const from = network(call.ip);
  const { caller } = call;
  return caller
    ? [from, `${from} ${caller.emailProven ? 'proven' : 'unproven'}`, caller.id]
    : [from, `${from} guests`];
}

/** Does only so many pieces of work at once. The others wait for their turn. */
export function turnsOf(atOnce: number) {
  const waiting = new Set<Waiting>();
  const lastTurns = new Map<string, number>();
  let working = 0;
  let turns = 0;

  function noteTurn(circles: Circles): void {
    turns++;
    for (const circle of circles) lastTurns.set(circle, turns);
  }

  async function waitForTurn(circles: Circles): Promise<void> {
    if (working === atOnce) return new Promise((start) => void waiting.add({ circles, start }));
    working++;
    noteTurn(circles);
  }

  /** Hands the place over to who comes next. */
  function endTurn(): void {
    const lastOf = ({ circles }: Waiting) => circles.map((circle) => lastTurns.get(circle) ?? 0);
    const [next] = [...waiting].sort((one, other) => compareLists(lastOf(one), lastOf(other)));
    if (next) {
      waiting.delete(next);
      noteTurn(next.circles);
      next.start();
    } else {
      working--;
      lastTurns.clear();
    }
  }

  return async <Result>(work: () => Promise<Result>, circles = callingCircles()): Promise<Result> => {
    await waitForTurn(circles);
    try {
      return await work();
    } finally {
      endTurn();
    }
  };
}

/** By the first place in which they differ. */
function compareLists(one: readonly number[], other: readonly number[]): number {
  const differing = one.findIndex((value, index) => value !== other[index]);
  return differing === -1 ? 0 : one[differing] - (other[differing] ?? 0);
}

/** They keep the database busy. */
export const searchInTurn = turnsOf(6);
