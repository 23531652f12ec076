import { Injectable } from '@angular/core';
import { type ActivatedRouteSnapshot, BaseRouteReuseStrategy } from '@angular/router';

/** Another record is another page: nothing that was begun for the first can end in the second. */
@Injectable()
export class PagePerRecord extends BaseRouteReuseStrategy {
  override shouldReuseRoute(next: ActivatedRouteSnapshot, current: ActivatedRouteSnapshot): boolean {
    const isSameRecord = JSON.stringify(next.params) === JSON.stringify(current.params);
    return super.shouldReuseRoute(next, current) && (isSameRecord || next.data['staysOpen'] === true);
  }
}
