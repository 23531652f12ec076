import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

/** Told when the server refuses something because the record has changed: whatever is shown is then read again. */
@Injectable({ providedIn: 'root' })
export class Outdated extends Subject<void> {}
