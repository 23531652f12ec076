import { Component, input } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { ExternalLink } from '../../core/links/external-link.ts';
import { Tr } from '../../ui/tr.ts';

/** Links to the app stores. Without a link, the badge says that the app is coming soon. */
@Component({
  selector: 'vl-store-badges',
  imports: [ExternalLink, NgTemplateOutlet, Tr],
  templateUrl: './store-badges.html',
  styleUrl: './store-badges.css',
})
export class StoreBadges {
  readonly appStore = input<string | null>(null);
  readonly googlePlay = input<string | null>(null);
}
