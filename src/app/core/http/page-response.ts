import { Injectable, RESPONSE_INIT, inject } from '@angular/core';

/** Sets the HTTP status of a server-rendered page. Does nothing in the browser. */
@Injectable({ providedIn: 'root' })
export class PageResponse {
  private readonly response = inject(RESPONSE_INIT, { optional: true });

  notFound(): void {
    if (this.response) this.response.status = 404;
  }

  /** Responds with 503, so that search engines keep the page in their index and try again later. */
  unavailable(): void {
    if (this.response) this.response.status = 503;
  }

  /** Redirects permanently to the page's new URL. */
  movedTo(path: string): void {
    if (!this.response) return;
    this.response.status = 301;
    this.response.headers = { Location: path };
  }
}
