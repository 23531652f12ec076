import { DOCUMENT, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { EMPTY, type Observable, fromEvent } from 'rxjs';

/** The device has its connection back: what couldn't be read may be there now. For whatever is being created. */
export function backOnline(): Observable<unknown> {
  const view = inject(DOCUMENT).defaultView;
  return view ? fromEvent(view, 'online').pipe(takeUntilDestroyed()) : EMPTY;
}
