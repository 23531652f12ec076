import { Component, computed, model, signal } from '@angular/core';
import { BackButton } from '../../core/navigation/back-button.ts';
import { AppHeader } from '../../core/frame/app-header.ts';
import { Rail } from '../../core/frame/rail.ts';
import { SiteFooter } from '../../core/frame/site-footer.ts';
import { SiteHeader } from '../../core/frame/site-header.ts';
import { TabBar } from '../../core/frame/tab-bar.ts';
import type { NavEntry, NavGroup } from '../../core/navigation/navigation-model.ts';
import { Button } from '../../ui/button.ts';
import { DateOption } from '../../ui/date-option.ts';
import { IconButton } from '../../ui/icon-button.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Sheet, SheetTitle } from '../../ui/sheet.ts';
import { StickyBar } from '../../ui/sticky-bar.ts';
import { TextInput } from '../../ui/text-input.ts';
import { ARTIST, STUDIO } from './sample-names.ts';

export type SampleSheet = 'lista' | 'proposta';

/** Samples of the app frame, of sheets and of sticky bars. */
@Component({
  selector: 'ui-chrome-samples',
  imports: [
    AppHeader,
    BackButton,
    Button,
    DateOption,
    IconButton,
    Rail,
    SectionTitle,
    Sheet,
    SheetTitle,
    SiteFooter,
    SiteHeader,
    StickyBar,
    TabBar,
    TextInput,
  ],
  templateUrl: './chrome-samples.html',
  styleUrls: ['./gallery.css', './chrome-samples.css'],
})
export class ChromeSamples {
  readonly sheet = model<SampleSheet | null>(null);
  /** The chosen date, shared with the selection samples. */
  readonly date = model(0);

  protected readonly artist = ARTIST;
  protected readonly studio = STUDIO;

  protected readonly android = signal(false);
  protected readonly tab = signal(1);
  protected readonly tabs = computed(() =>
    ['Cerca', 'Progetti', 'Agenda', 'Avvisi'].map((label, index) => entry(label, index === this.tab())),
  );
  protected readonly artTabs = ['Oggi', 'Richieste', 'Calendario', 'Lavori', 'Profilo'].map((label, index) =>
    entry(label, index === 0),
  );
  protected readonly railGroups: NavGroup[] = [
    { caption: 'trova', items: [entry('Cerca'), entry('Cerca artista'), entry('Risultati')] },
    { caption: 'le mie cose', items: [entry('Progetti', true), entry('Agenda'), entry('Avvisi')] },
  ];
  protected readonly railBottom = [entry('Account')];

  protected readonly draft = signal('');
}

function entry(label: string, active = false): NavEntry {
  return { label, link: '/_ui', active };
}
