import { Injectable } from '@angular/core';
import { DefaultUrlSerializer, type UrlTree } from '@angular/router';

/**
 * Gives every query parameter a single value: if one is repeated, the last value counts. Also removes `lang`,
 * which `LocaleService` has read by then. Left in the URL, it would change the language again on every
 * reload.
 */
@Injectable()
export class SingleValueUrls extends DefaultUrlSerializer {
  override parse(url: string): UrlTree {
    const tree = super.parse(url);
    for (const [key, value] of Object.entries(tree.queryParams)) {
      if (Array.isArray(value)) tree.queryParams[key] = value.at(-1);
    }
    delete tree.queryParams['lang'];
    return tree;
  }
}
