import { InjectionToken } from '@angular/core';

/**
 * Haptic feedback for selecting or switching something. The app provides the device's implementation. The default does
 * nothing.
 */
export const HAPTIC_TAP = new InjectionToken<() => void>('haptic tap', { factory: () => () => undefined });
