import { Injectable } from '@angular/core';
import { DefaultUrlSerializer, type UrlTree } from '@angular/router';

/**
 * Pages read every key of the query as one text. Where an address repeats a key, its last value holds. The language of a
 * mailed link was read at the start (`LocaleService`): left in the address, it would come back whenever that is loaded.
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
