import type { SendResult } from '../../../../../contract/projects.ts';
import { msg, translate } from '../../../domain/translate.ts';

/** The possible responses of the artists. */
export const SENT_NEXT_STEPS: readonly string[] = [
  msg('Chiedono informazioni in più'),
  msg('Mandano una proposta con prezzo, ore e date'),
  msg('Rifiutano il progetto, con il motivo'),
];

/** Names the recipient if the brief was addressed to one. Otherwise says how many artists received it. */
export function sentLine(result: SendResult | null): string {
  const name = result && recipientName(result);
  if (name) return translate('{name} lo ha ricevuto.', { name });
  const count = result ? result.sent || result.artists.length : 0;
  if (count === 1) return translate('Un artista lo ha ricevuto.');
  return count > 1
    ? translate('{n} artisti lo hanno ricevuto.', { n: count })
    : translate('Gli artisti selezionati lo hanno ricevuto.');
}

function recipientName({ artists, project }: SendResult): string | undefined {
  const { entryMode, targetStudio, target } = project;
  if (entryMode === 'STUDIO') return targetStudio?.name;
  return entryMode === 'DISCOVERY' ? undefined : (artists[0]?.displayName ?? target?.displayName);
}
