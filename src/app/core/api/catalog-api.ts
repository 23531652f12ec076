import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { StyleExamples } from '../../../../contract/directory.ts';
import { path } from '../http.ts';
import { ApiClient } from './api-client.ts';

/** Pictures of a style. The catalogue itself ships with the application. */
@Injectable({ providedIn: 'root' })
export class CatalogApi extends ApiClient {
  styleExamples(styleSlug: string): Observable<StyleExamples> {
    return this.getOpen(path`/catalog/styles/${styleSlug}/examples`);
  }
}
