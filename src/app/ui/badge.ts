import { Component, computed, input } from '@angular/core';
import type { BadgeSize, BadgeTone } from '../domain/artists/badges.ts';
import { msg, translate } from '../domain/translate.ts';

/** A status in small capital letters. */
@Component({
  selector: 'vl-badge',
  template: '<ng-content />',
  styleUrl: './badge.css',
  host: { '[class]': "'z-' + size() + ' t-' + tone()" },
})
export class BadgeLabel {
  readonly tone = input<BadgeTone>('neutral-2');
  readonly size = input<BadgeSize>('std');
}

const STATE_TONES: Readonly<Record<string, BadgeTone>> = {
  [msg('PROPOSTA')]: 'lime-dim',
  [msg('PRENOTATO')]: 'lime-solid',
  [msg('INFO RICHIESTE')]: 'amber',
  [msg('DISDETTA')]: 'danger',
  [msg('ANNULLATA')]: 'danger',
  [msg('BOZZA')]: 'violet',
};

/** Badge whose colour depends on the Italian name of a state. */
@Component({
  selector: 'vl-state-badge',
  imports: [BadgeLabel],
  template: '<vl-badge [tone]="tone()">{{ text() }}</vl-badge>',
  host: { style: 'display: inline-flex; flex: none' },
})
export class StateBadge {
  readonly state = input.required<string>();
  readonly label = input<string>();

  protected readonly tone = computed<BadgeTone>(() => STATE_TONES[this.state()] ?? 'neutral-2');
  protected readonly text = computed(() => this.label() || translate(this.state()));
}
