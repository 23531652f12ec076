import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { AuthService } from '../../core/session/auth.ts';
import { translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Chevron } from '../../ui/chevron.ts';
import type { FaqItem } from '../../ui/faq-list.ts';
import { Logo } from '../../ui/logo.ts';
import { RowCard } from '../../ui/row-card.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Tr } from '../../ui/tr.ts';
import { quickStyles } from '../directory/quick-styles.ts';
import { DEFAULT_OPEN_FAQ, HOME_HERO_TEXT, HOME_STEPS, homeFaqs } from './home-data.ts';
import { StyleLinks } from './style-links.ts';

/** Start page of the mobile app for visitors who aren't signed in. */
@Component({
  selector: 'vl-page-app-home',
  imports: [Button, Chevron, Logo, RouterLink, RowCard, SectionTitle, StyleLinks, Tr],
  templateUrl: './app-home.html',
  styleUrl: './app-home.css',
})
export class AppHomePage {
  protected readonly signedIn = inject(AuthService).isAuthenticated;

  protected readonly hero = computed(() => translate(HOME_HERO_TEXT).split('\n'));
  protected readonly quick = computed(() => quickStyles());
  protected readonly steps = HOME_STEPS;
  protected readonly faqs = computed(homeFaqs);
  protected readonly openFaq = signal<FaqItem['id'] | null>(DEFAULT_OPEN_FAQ);

  protected toggleAnswer(id: FaqItem['id']): void {
    this.openFaq.update((open) => (open === id ? null : id));
  }
}
