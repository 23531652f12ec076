import { Injectable, RESPONSE_INIT, inject } from '@angular/core';

/** The answer that carries a page to the visitor. It exists on the server only; in the browser nothing happens. */
@Injectable({ providedIn: 'root' })
export class PageResponse {
  private readonly response = inject(RESPONSE_INIT, { optional: true });

  notFound(): void {
    if (this.response) this.response.status = 404;
  }

  /** Not now: a search engine keeps what it knows of the page, and comes back. */
  unavailable(): void {
    if (this.response) this.response.status = 503;
  }

  /** The page has another address for good. */
  movedTo(path: string): void {
    if (!this.response) return;
    this.response.status = 301;
    this.response.headers = { Location: path };
  }
}
