import { InjectionToken } from '@angular/core';

/** What an open sheet needs of the application: to be known, so that back and navigation can close it. */
export interface OpenSheets {
  /** Adds an open sheet by the function that asks it to close; the answer takes it out again. */
  register(close: () => void): () => void;
}

/** The application provides its sheet registry here; without one a sheet works on its own. */
export const OPEN_SHEETS = new InjectionToken<OpenSheets>('open sheets');
