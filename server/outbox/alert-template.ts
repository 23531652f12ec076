import type { Instant } from '../../contract/shared.ts';
import { formatDateTime } from '../../src/app/domain/dates.ts';
import { translate } from '../../src/app/domain/translate.ts';
import { template, type MailContent } from './template.ts';

/** What somebody waited for. An alias: only these can be stored as plain data. */
type AlertData = { readonly artist: string } & (
  | { readonly kind: 'BOOKS_OPENED'; readonly slug: string; readonly until: Instant | null }
  | { readonly kind: 'FLASH_AVAILABLE'; readonly title: string; readonly designId: string }
  | { readonly kind: 'ARTIST_CLAIMED'; readonly slug: string }
);

export const ALERT_TEMPLATE = template(
  (data: AlertData) => ({ ...contentOf(data), endLabel: translate('Gestisci i tuoi avvisi') }),
  'ALERT_MATCH',
);

function contentOf(data: AlertData): MailContent {
  const { artist } = data;
  switch (data.kind) {
    case 'BOOKS_OPENED':
      return {
        subject: translate('{artist} ha aperto i books', { artist }),
        lines: [
          translate('Ci hai chiesto di avvisarti: adesso puoi mandare il tuo progetto.'),
          ...(data.until
            ? [translate('I books restano aperti fino a: {when}', { when: formatDateTime(data.until) })]
            : []),
        ],
        action: openPage(data.slug),
      };
    case 'FLASH_AVAILABLE':
      return {
        subject: translate('«{title}» è di nuovo disponibile', { title: data.title }),
        lines: [translate('Il flash di {artist} va a chi lo chiede per primo.', { artist })],
        action: { label: translate('Chiedi il flash'), path: `/app/progetti/brief?flash=${data.designId}` },
      };
    case 'ARTIST_CLAIMED':
      return {
        subject: translate('{artist} è su Vellora', { artist }),
        lines: [translate('Ora la pagina è sua: ci trovi i lavori, i books e le prossime date.')],
        action: openPage(data.slug),
      };
  }
}

const openPage = (slug: string) => ({ label: translate('Apri la pagina'), path: `/artisti/${slug}` });
