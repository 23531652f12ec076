import { expect, it } from 'vitest';
import { inCatalogue } from '../translate.ts';
import { ASK_PRESETS, askPresetText, sentQuestion, translateQuestion } from './request-answers.ts';

it.each(ASK_PRESETS.filter(({ text }) => text))(
  'translates a preset question for its reader: $id',
  ({ id, text }) => {
    const german = { locale: 'de', messages: new Map([[text, 'Auf Deutsch?']]) } as const;
    const sent = inCatalogue(german, () => sentQuestion(askPresetText(id)));
    expect([translateQuestion(sent), inCatalogue(german, () => translateQuestion(sent))]).toEqual([
      text,
      'Auf Deutsch?',
    ]);
    expect(inCatalogue(german, () => sentQuestion('Auf Deutsch? Ja!'))).toBe('Auf Deutsch? Ja!');
  },
);
