import { currentRequest, network } from './rate-limits.ts';

/**
 * The groups that a caller belongs to, from the widest to the narrowest, such as network and account. The
 * group that has waited longest gets the next turn. So ten photos from one caller, or fifty callers on one
 * network, don't hold up everybody else.
 */
type Circles = readonly string[];

interface Waiting {
  readonly circles: Circles;
  readonly start: () => void;
}

/**
 * Groups of the caller of the current request. Jobs have none. Users with an unverified email address are a
 * group of their own in each network, because anybody can create such accounts by the dozen.
 */
function callingCircles(): Circles {
  const call = currentRequest();
  if (!call) return [];
  const from = network(call.ip);
  const { caller } = call;
  return caller
    ? [from, `${from} ${caller.emailProven ? 'proven' : 'unproven'}`, caller.id]
    : [from, `${from} guests`];
}

/** Limits how much work runs at once. The rest waits for its turn. */
export function fairQueue(atOnce: number) {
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

  /** Starts the work whose turn is next, if any is waiting. */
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

/** Compares two lists by the first position in which they differ. */
function compareLists(one: readonly number[], other: readonly number[]): number {
  const differing = one.findIndex((value, index) => value !== other[index]);
  return differing === -1 ? 0 : one[differing] - (other[differing] ?? 0);
}

/** Limits concurrent searches, which are expensive for the database. */
export const queueSearch = fairQueue(6);
