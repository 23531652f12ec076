import { Component, computed, inject, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { AlertEventPage } from '../../../../../contract/discovery.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { eventRow, mergeEvents } from './event-texts.ts';

const PAGE_SIZE = 30;

/** Events that have triggered the client's alerts, newest first. */
@Component({
  selector: 'vl-alert-events',
  imports: [Button, DividedList, DividedRow, EmptyState, ErrorState, LoadingRow, RouterLink, Tr],
  templateUrl: './alert-events.html',
  styleUrl: './alert-events.css',
})
export class AlertEvents {
  readonly showRules = output();

  private readonly api = inject(DiscoverApi);
  protected readonly back = inject(BackNavigationService);

  protected readonly events = new ServerResource<AlertEventPage>(() =>
    this.api.alertEvents({ limit: PAGE_SIZE }),
  );
  protected readonly older = new Mutation();
  protected readonly eventRows = computed(() => {
    const now = Date.now();
    return (this.events.value()?.items ?? []).map((event) => eventRow(event, now));
  });

  protected loadMore(): void {
    const before = this.events.value()?.items.at(-1)?.occurredAt;
    if (!before) return;
    this.older.send(this.api.alertEvents({ limit: PAGE_SIZE, before }), {
      task: null,
      fallback: msg('Non riesco a caricare i precedenti.'),
      done: ({ items, hasMore }) =>
        this.events.update((held) => ({ items: mergeEvents(held.items, items), hasMore })),
    });
  }
}
