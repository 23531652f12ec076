import { InjectionToken } from '@angular/core';

/** Registry of open sheets, so that the back button and navigation can close them. */
export interface OpenSheets {
  /** Adds an open sheet. `close` asks it to close. Returns a function that removes the sheet from the registry. */
  register(close: () => void): () => void;
}

/** Provided by the app. Sheets also work without it. */
export const OPEN_SHEETS = new InjectionToken<OpenSheets>('open sheets');
