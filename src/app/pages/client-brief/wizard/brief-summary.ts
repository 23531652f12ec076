import { Component, inject, output } from '@angular/core';
import { BRIEF_TITLE_MAX } from '../../../../../contract/limits.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { Photo } from '../../../ui/photo.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { BriefStore } from '../brief-store.ts';
import { picturesText } from '../../../domain/brief/project-texts.ts';

/** Lists all answers with a link to the step of each, and asks for the project's title. */
@Component({
  selector: 'vl-brief-summary',
  imports: [Button, FieldLabel, Photo, PhotoFrame, TextInput, Tr],
  templateUrl: './brief-summary.html',
  styleUrl: './brief-summary.css',
})
export class BriefSummary {
  /** Index of the step to edit. */
  readonly edit = output<number>();

  protected readonly store = inject(BriefStore);
  protected readonly picturesText = picturesText;
  protected readonly maxTitle = BRIEF_TITLE_MAX;
  protected readonly titleId = uniqueId('title');
  protected readonly hintId = uniqueId('title-hint');
}
