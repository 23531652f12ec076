// One bundle for everything after the first two steps. It is loaded once these are rendered and interactive.
export { CharCounter } from '../../../ui/char-counter.ts';
export { OptionList, OptionRow } from '../../../ui/option-list.ts';
export { TextArea } from '../../../ui/text-input.ts';
export { HomeCity } from '../home-city.ts';
export { BriefRefs } from './brief-refs.ts';
export { BriefSummary } from './brief-summary.ts';
export { BudgetTiming } from './budget-timing.ts';
export { ContactSheet } from './contact-sheet.ts';
export { GalleriaSheet } from './galleria-sheet.ts';
export { SizeStep } from './size-step.ts';
export { StyleInfoSheet } from './style-info-sheet.ts';
