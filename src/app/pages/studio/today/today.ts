import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import type { StudioAttentionCard } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { studioAttentionView } from '../../../domain/requests/attention-cards.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { toDateKey } from '../../../domain/dates/day-keys.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import {
  freeChairHeading,
  freeChairText,
  stationShortName,
  studioDateLine,
} from '../../../domain/studios/studio-texts.ts';
import { formatMinutesRange } from '../../../domain/dates/times.ts';
import { AttentionCard } from '../../../ui/attention-card.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { stockImageStyles } from '../team/members.ts';

/** The studio's home page: who works today and, for the desk, what needs attention. */
@Component({
  selector: 'vl-page-studio-oggi',
  imports: [
    AttentionCard,
    Avatar,
    Button,
    Card,
    EmptyState,
    ListGroup,
    ListRow,
    LoadingRow,
    SectionTitle,
    StudioLoadError,
    Tr,
  ],
  templateUrl: './today.html',
  styleUrl: './today.css',
  host: { class: 'vl-page' },
})
export class StudioTodayPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly back = inject(BackNavigationService);
  private readonly router = inject(Router);
  private readonly context = studioPageContext(this.id);
  private readonly store = this.context.store;

  private readonly overview = new ServerResource(() => this.api.overview(this.id()));
  /** The overview of the day. Null until the user's permissions have loaded too. */
  protected readonly day = computed(() =>
    this.store.permissions() && this.context.studio() ? this.overview.value() : null,
  );
  protected readonly failed = computed(() => this.overview.error() !== null || this.context.failed());

  private readonly date = computed(() => this.overview.value()?.date ?? this.context.today());
  protected readonly dateLine = computed(() => {
    const name = this.overview.value()?.studio.name ?? this.context.studio()?.name;
    return name ? studioDateLine(name, this.date()) : '';
  });
  protected readonly isDesk = computed(() => this.store.permissions()?.ownOnly === false);
  protected readonly canAgenda = computed(() => this.store.destinations().agenda);

  protected readonly roster = computed(() =>
    (this.day()?.roster ?? []).map((entry) => ({
      id: entry.memberId,
      name: entry.name,
      photo: entry.photoUrl,
      styles: stockImageStyles(entry.styles),
      meta: joinParts(
        entry.startMin !== null && entry.endMin !== null
          ? formatMinutesRange(entry.startMin, entry.endMin)
          : null,
        stationShortName(entry.station?.name),
      ),
    })),
  );
  protected readonly attention = computed(() =>
    (this.day()?.attention ?? []).map((card) => ({
      card,
      view: studioAttentionView(card, this.context.tz(), this.date()),
    })),
  );
  protected readonly space = computed(() => {
    const chair = this.day()?.space;
    return chair && { heading: freeChairHeading(chair, this.context.tz()), text: freeChairText(chair) };
  });
  protected readonly showSpace = computed(
    () => Boolean(this.space()) || this.context.studio()?.preferences.stationsEnabled === true,
  );

  constructor() {
    pollWhileVisible(() => this.overview.refresh());
  }

  protected retry(): void {
    if (this.context.failed()) this.context.retry();
    if (!this.overview.value()) this.overview.load();
  }

  protected goAgenda(): void {
    this.jump(['agenda']);
  }

  protected goSpace(): void {
    this.jump([this.store.destinations().requests ? 'richieste' : 'agenda']);
  }

  protected act({ kind, target, data }: StudioAttentionCard): void {
    if (isOneOf(kind, 'DECLINED', 'UNANSWERED') && data.requestId) {
      this.jump(['richieste', data.requestId]);
    } else if (target === 'REQUESTS') {
      this.jump(['richieste'], { assegna: kind === 'STALE_REQUEST' ? data.requestId : null });
    } else if (target === 'AGENDA') {
      // The week view shows which appointments conflict.
      const giorno = data.startsAt && toDateKey(this.context.tz(), data.startsAt);
      this.jump(['agenda'], { giorno, vista: 'settimana' });
    } else {
      this.jump(['guest']);
    }
  }

  private jump(page: readonly string[], queryParams: Record<string, string | null | undefined> = {}): void {
    const url = this.router.createUrlTree(['/studio', this.id(), ...page], { queryParams });
    void this.back.jump(this.router.serializeUrl(url));
  }
}
