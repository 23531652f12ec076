import { Component, booleanAttribute, input, output } from '@angular/core';
import type { ConsentQuestionKey } from '../../../../../contract/consents.ts';
import { CONSENT_QUESTION_KEYS } from '../../../domain/consent-texts.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Checkbox } from '../../../ui/checkbox.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { CONSENT_QUESTION_TEXTS } from './form-texts.ts';

/** What a consent form asks, before it is printed for the client to sign. */
@Component({
  selector: 'vl-firma-sheet',
  imports: [Button, Callout, Card, Checkbox, Sheet, SheetContent, SheetTitle, Toggle, ToggleRow, Tr],
  templateUrl: './firma-sheet.html',
  styleUrl: './firma-sheet.css',
})
export class FirmaSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly line = input('');
  readonly questions = input<readonly ConsentQuestionKey[]>(CONSENT_QUESTION_KEYS);
  readonly signed = input(false, { transform: booleanAttribute });
  readonly canSend = input(false, { transform: booleanAttribute });
  readonly minor = input(false, { transform: booleanAttribute });
  /** The change of `minor` is being saved: what is printed depends on it. */
  readonly minorBusy = input(false, { transform: booleanAttribute });
  readonly printing = input(false, { transform: booleanAttribute });
  readonly sending = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly errorTitle = input<string>();
  readonly print = output();
  readonly send = output();
  readonly minorChange = output<boolean>();
  readonly closed = output();

  protected readonly texts = CONSENT_QUESTION_TEXTS;
}
