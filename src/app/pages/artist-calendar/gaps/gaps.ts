import { Component, inject } from '@angular/core';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { FitLabel } from '../../../ui/fit-label.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { OpenSheet } from '../open-sheet.ts';
import { GapOffers } from './gap-offers.ts';

/** Lists the gaps in the calendar, with requests that would fill them. */
@Component({
  selector: 'vl-cal-gaps',
  imports: [Button, Card, ErrorState, FitLabel, LoadingRow, SectionTitle, Tr],
  templateUrl: './gaps.html',
  styleUrl: './gaps.css',
  host: { role: 'region', 'aria-labelledby': 'cal-gaps-h' },
})
export class CalendarGaps {
  protected readonly sheets = inject(OpenSheet);
  protected readonly offers = inject(GapOffers);
}
