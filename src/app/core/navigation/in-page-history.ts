import { Location } from '@angular/common';
import { Injector, afterNextRender, effect, inject, untracked } from '@angular/core';
import { BackNavigationService } from './back-navigation.ts';
import { SheetRegistry } from './sheet-registry.ts';
import { stepCount } from './step-count.ts';
import { StepHistory } from './step-history.ts';

/** The steps within a page, such as those of a form, identified by name. */
interface PageSteps {
  readonly current: () => string;
  readonly show: (step: string) => void;
}

/** A temporary mode of the page, such as selecting rows, that "back" ends. */
interface PageMode {
  readonly isOn: () => boolean;
  readonly end: () => void;
}

const NO_STEPS: PageSteps = { current: () => '', show: () => undefined };
const NO_MODE: PageMode = { isOn: () => false, end: () => undefined };
const FIRST_KEY = 'vlFirstStep';

/**
 * Makes the browser's back button close an open sheet, end a selection or show the previous step before it
 * leaves the page. Each page with sheets creates one of these, in an injection context.
 */
export class InPageHistory {
  private readonly steps: PageSteps;
  private readonly mode: PageMode;
  private readonly location = inject(Location);
  private readonly sheets = inject(SheetRegistry);
  private readonly injector = inject(Injector);
  private readonly history = new StepHistory((step) => this.undo(step));
  /**
   * The step on the page's first history entry. The router creates that entry without the step, so the later
   * entries store it.
   */
  private first = this.history.initial()?.data[FIRST_KEY];
  private depth = stepCount(this.location);

  constructor({ steps = NO_STEPS, mode = NO_MODE } = {}) {
    this.steps = steps;
    this.mode = mode;
    for (const isOver of [mode.isOn, this.sheets.isOpen]) {
      effect(() => {
        if (isOver()) untracked(() => this.push(this.steps.current()));
      });
    }
    // The back buttons of the app header and of Android skip the history entries of the page.
    const back = inject(BackNavigationService);
    const endMode = () => {
      mode.end();
      return true;
    };
    effect((onCleanup) => {
      if (mode.isOn()) onCleanup(back.register(endMode));
    });
  }

  /** Runs `change`, which moves to another step, and lets "back" undo it. */
  move(change: () => void): void {
    const before = this.steps.current();
    change();
    if (this.steps.current() !== before) this.push(before);
  }

  private push(before: string): void {
    this.first ??= before;
    this.history.push(this.steps.current(), { [FIRST_KEY]: this.first });
    this.depth = stepCount(this.location);
  }

  private undo(step: string | null): void {
    const depth = stepCount(this.location);
    const isBack = depth < this.depth;
    this.depth = depth;
    if (this.sheets.closeTop()) {
      // Another sheet may have been open below this one, or the sheet may have refused to close. Add an entry
      // for the next "back".
      const pushAgain = () => this.sheets.isOpen() && this.push(this.steps.current());
      afterNextRender(pushAgain, { injector: this.injector });
      return;
    }
    if (this.mode.isOn()) return this.mode.end();
    const target = step ?? String(this.first ?? this.steps.current());
    if (target !== this.steps.current()) this.steps.show(target);
    // This entry is left over from a sheet that the user has already closed, so skip it.
    else if (isBack) this.location.back();
  }
}
