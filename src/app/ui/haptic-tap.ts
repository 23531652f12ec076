import { InjectionToken } from '@angular/core';

/**
 * The light tap that controls give back when something is chosen or switched. The application provides the
 * device's; without it a press is silent.
 */
export const HAPTIC_TAP = new InjectionToken<() => void>('haptic tap', { factory: () => () => undefined });
