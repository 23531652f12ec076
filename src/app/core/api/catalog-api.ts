import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { StyleExamples } from '../../../../contract/directory.ts';
import { path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/** Sample photos of a style. The list of styles is part of the app. */
@Injectable({ providedIn: 'root' })
export class CatalogApi extends ApiClient {
  styleExamples(styleSlug: string): Observable<StyleExamples> {
    return this.getOpen(path`/catalog/styles/${styleSlug}/examples`);
  }
}
