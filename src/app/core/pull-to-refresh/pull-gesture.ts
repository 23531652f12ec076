/** Values in pixels, except for `resistance`: how far the indicator moves per pixel of finger movement. */
export const PULL_CONFIG = { slop: 8, resistance: 0.5, threshold: 64, max: 104, rest: 56 };

export interface PullState {
  readonly phase: 'idle' | 'pending' | 'pulling' | 'refreshing';
  /** Start of the touch. */
  readonly x0: number;
  readonly y0: number;
  readonly offset: number;
  /** Whether the page refreshes if the finger is lifted now. */
  readonly armed: boolean;
}

export interface TouchPoint {
  readonly x: number;
  readonly y: number;
}

export const IDLE_PULL: PullState = { phase: 'idle', x0: 0, y0: 0, offset: 0, armed: false };

/** Returns how far the indicator follows the finger: half as far up to the threshold, then less and less. */
export function pullOffset(travel: number): number {
  const { resistance, threshold, max } = PULL_CONFIG;
  const followed = Math.max(travel, 0) * resistance;
  if (followed <= threshold) return followed;
  const span = max - threshold;
  return threshold + span * (1 - Math.exp(-(followed - threshold) / span));
}

export function pullProgress(offset: number): number {
  return Math.min(Math.max(offset / PULL_CONFIG.threshold, 0), 1);
}

export function startPull(state: PullState, { x, y }: TouchPoint, eligible: boolean): PullState {
  if (state.phase === 'refreshing') return state;
  return eligible ? { ...IDLE_PULL, phase: 'pending', x0: x, y0: y } : IDLE_PULL;
}

export function movePull(state: PullState, { x, y }: TouchPoint): PullState {
  const dx = Math.abs(x - state.x0);
  const dy = y - state.y0;
  if (state.phase === 'pending') {
    if (Math.max(dx, Math.abs(dy)) < PULL_CONFIG.slop) return state;
    // Moving up or sideways is a scroll or a swipe.
    if (dy <= 0 || dx >= dy) return IDLE_PULL;
  } else if (state.phase !== 'pulling') {
    return state;
  }
  const offset = pullOffset(dy);
  return { ...state, phase: 'pulling', offset, armed: offset >= PULL_CONFIG.threshold };
}

/** Ends the touch. If the pull was long enough, the refresh starts. */
export function endPull(state: PullState): PullState {
  if (state.phase === 'refreshing') return state;
  const refreshes = state.phase === 'pulling' && state.armed;
  return refreshes ? { ...state, phase: 'refreshing', offset: PULL_CONFIG.rest } : IDLE_PULL;
}

export function cancelPull(state: PullState): PullState {
  return state.phase === 'refreshing' ? state : IDLE_PULL;
}

export function finishPull(state: PullState): PullState {
  return state.phase === 'refreshing' ? IDLE_PULL : state;
}
