import { Component, model, signal } from '@angular/core';
import { Card } from '../../ui/card.ts';
import { Checkbox } from '../../ui/checkbox.ts';
import { Chip } from '../../ui/chip.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { ChoiceCard } from '../../ui/choice-card.ts';
import { CycleChip } from '../../ui/cycle-chip.ts';
import { DateOption } from '../../ui/date-option.ts';
import { ListPick } from '../../ui/list-pick.ts';
import { OptionButton, Options } from '../../ui/option-buttons.ts';
import { OptionList, OptionRow } from '../../ui/option-list.ts';
import { Progress } from '../../ui/progress.ts';
import { Seg, type SegOption } from '../../ui/seg.ts';
import { SlotOption, type SlotOptionState } from '../../ui/slot-option.ts';
import { StepStrip } from '../../ui/step-strip.ts';
import { Stepper } from '../../ui/stepper.ts';
import { StyleChip } from '../../ui/style-chip.ts';
import { Slider } from '../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../ui/toggle.ts';

const MOST_SLOTS = 3;

/** Samples of controls for choosing, switching and counting. */
@Component({
  selector: 'ui-choice-samples',
  imports: [
    Card,
    Checkbox,
    Chip,
    ChipStrip,
    ChoiceCard,
    CycleChip,
    DateOption,
    ListPick,
    OptionButton,
    OptionList,
    OptionRow,
    Options,
    Progress,
    Seg,
    Slider,
    SlotOption,
    StepStrip,
    Stepper,
    StyleChip,
    Toggle,
    ToggleRow,
  ],
  templateUrl: './choice-samples.html',
  styleUrl: './gallery.css',
})
export class ChoiceSamples {
  /** The chosen date, shared with the sample sheet. */
  readonly date = model(0);
  readonly check = model(true);

  protected readonly chipNames = ['Blackwork', 'Fineline', 'Ornamentale', 'Giapponese'];
  protected readonly chips = signal(['Blackwork']);
  protected readonly langs = ['IT', 'EN', 'ES', 'FR', 'DE'];
  protected readonly lang = signal('IT');
  protected readonly styleOn = signal(true);
  protected readonly ranked = ['Blackwork', 'Dotwork', 'Lettering'];
  protected readonly ranks = signal<Readonly<Record<string, number>>>({ Blackwork: 1, Dotwork: 2 });

  protected readonly segWork: SegOption<string>[] = [
    { value: 'portfolio', label: 'Portfolio' },
    { value: 'flash', label: 'Flash' },
  ];
  protected readonly seg = signal<string | null>('portfolio');
  protected readonly segEntry: SegOption<string>[] = [
    { value: 'in', label: 'Entra' },
    { value: 'up', label: 'Crea un account' },
  ];
  protected readonly segAuth = signal<string | null>('in');

  protected readonly days = ['Lun', 'Mar', 'Mer', 'Gio', 'Ven', 'Sab', 'Dom'];
  protected readonly day = signal('Sab');
  protected readonly views = ['FRONTE', 'RETRO', 'LATO SX', 'LATO DX'];
  protected readonly view = signal('FRONTE');
  protected readonly calViews = ['Giorno', 'Settimana', 'Mese'];
  protected readonly calView = signal('Settimana');
  protected readonly presets = [
    { name: 'Piccolo', cm: '5–10 cm' },
    { name: 'Medio', cm: '10–20 cm' },
    { name: 'Grande', cm: '20–40 cm' },
  ];
  protected readonly preset = signal('Medio');
  protected readonly step = signal(2);
  protected readonly budgets = ['Fino a 300 €', 'Fino a 800 €', 'Da valutare'];
  protected readonly budget = signal('Fino a 300 €');
  protected readonly scope = signal<'one' | 'sep'>('one');

  protected readonly slotLabels = ['Sab 8 nov · 10:00', 'Mar 11 nov · 15:00', 'Gio 13 nov · 11:00'];
  protected readonly slots = signal([0]);
  protected readonly sorts = ['Vicino a me · da Bologna', 'Per numero di tatuatori'];
  protected readonly sort = signal(0);
  protected readonly cities = ['Bologna', 'Milano'];
  protected readonly city = signal('Bologna');

  protected readonly t1 = signal(true);
  protected readonly t2 = signal(false);
  protected readonly t3 = signal(true);
  protected readonly t4 = signal(true);
  protected readonly money = signal(100);
  protected readonly cm = signal(18);

  protected toggleChip(name: string): void {
    this.chips.update((chips) => toggled(chips, name));
  }

  protected cycle(name: string): void {
    this.ranks.update((ranks) => ({ ...ranks, [name]: ((ranks[name] ?? 0) + 1) % 3 }));
  }

  protected toggleSlot(index: number): void {
    this.slots.update((slots) => {
      const full = slots.length >= MOST_SLOTS && !slots.includes(index);
      return full ? slots : toggled(slots, index);
    });
  }

  protected slotState(index: number): SlotOptionState {
    if (this.slots().includes(index)) return 'on';
    return index === 1 ? 'pref' : 'off';
  }
}

function toggled<T>(list: readonly T[], item: T): T[] {
  return list.includes(item) ? list.filter((other) => other !== item) : [...list, item];
}
