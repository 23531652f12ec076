import { Location } from '@angular/common';
import { Injector, afterNextRender, effect, inject, untracked } from '@angular/core';
import { SheetRegistry } from './sheet-registry.ts';
import { stepCount } from './step-count.ts';
import { StepHistory } from './step-history.ts';

/** The inner steps of a page, each with a name of its own. */
interface PageSteps {
  readonly current: () => string;
  readonly show: (step: string) => void;
}

/** A state over the page, such as a selection, that ends like a sheet. */
interface PageMode {
  readonly isOn: () => boolean;
  readonly end: () => void;
}

const NO_STEPS: PageSteps = { current: () => '', show: () => undefined };
const NO_MODE: PageMode = { isOn: () => false, end: () => undefined };
const FIRST_KEY = 'vlFirstStep';

/**
 * Lets the browser's back button undo what was done on a page before it leaves the page: it closes an open sheet,
 * ends a selection and shows the step before. Created while its page is being created.
 */
export class UndoHistory {
  private readonly steps: PageSteps;
  private readonly mode: PageMode;
  private readonly location = inject(Location);
  private readonly sheets = inject(SheetRegistry);
  private readonly injector = inject(Injector);
  private readonly history = new StepHistory((step) => this.undo(step));
  /** Of the page's first entry, which can't say it itself. */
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
  }

  /** Moves to another step, in a way that can be undone. */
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
      // One that refuses to close, or that lay beneath, is there for the next time.
      const pushAgain = () => this.sheets.isOpen() && this.push(this.steps.current());
      afterNextRender(pushAgain, { injector: this.injector });
      return;
    }
    if (this.mode.isOn()) return this.mode.end();
    const target = step ?? String(this.first ?? this.steps.current());
    if (target !== this.steps.current()) this.steps.show(target);
    // A sheet that was closed on the page itself has left its entry behind.
    else if (isBack) this.location.back();
  }
}
