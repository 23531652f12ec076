import { Injectable } from '@angular/core';
import { type ActivatedRouteSnapshot, BaseRouteReuseStrategy } from '@angular/router';

/**
 * Creates a new component when a route parameter changes, so that pending requests and typed text of one
 * record can't end up in another. Routes with `staysOpen` keep their component.
 */
@Injectable()
export class PagePerRecord extends BaseRouteReuseStrategy {
  override shouldReuseRoute(next: ActivatedRouteSnapshot, current: ActivatedRouteSnapshot): boolean {
    const isSameRecord = JSON.stringify(next.params) === JSON.stringify(current.params);
    return super.shouldReuseRoute(next, current) && (isSameRecord || next.data['staysOpen'] === true);
  }
}
