import { Component } from '@angular/core';
import { Button } from '../../ui/button.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { SendButton } from '../../ui/send-button.ts';
import { Spinner } from '../../ui/spinner.ts';
import { UndoBar } from '../../ui/undo-bar.ts';
import { CLIENT } from './sample-names.ts';

/** Samples of loading indicators, empty states and undo. */
@Component({
  selector: 'ui-feedback-samples',
  imports: [Button, EmptyState, LoadingRow, SendButton, Spinner, UndoBar],
  templateUrl: './feedback-samples.html',
  styleUrl: './gallery.css',
})
export class FeedbackSamples {
  protected readonly undoLabel = `Slot proposto a ${CLIENT} per giovedì 13 novembre`;
}
