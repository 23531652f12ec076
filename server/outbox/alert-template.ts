import type { Instant, Named } from '../../contract/shared.ts';
import { formatInCity } from '../../src/app/domain/catalog/in-city.ts';
import { styleInlineName } from '../../src/app/domain/catalog/style-names.ts';
import { formatDateRangeLong } from '../../src/app/domain/dates/date-ranges.ts';
import { slotWhenText } from '../../src/app/domain/dates/date-texts.ts';
import { formatCm } from '../../src/app/domain/measures.ts';
import { formatMoney } from '../../src/app/domain/money.ts';
import { joinParts, quoted } from '../../src/app/domain/short-texts.ts';
import { translate } from '../../src/app/domain/translate.ts';
import { openPlace } from './request-templates.ts';
import { template, type Draft } from './template.ts';

/**
 * The event that an alert reports. An alias, because interfaces aren't assignable to
 * `Record<string, unknown>`, the type of stored data.
 */
type AlertData = { readonly artist: string; readonly targets?: readonly string[] } & (
  | {
      readonly kind: 'NEW_FLASH';
      readonly title: string;
      readonly style: Named;
      readonly priceCents: number;
      readonly sizeCm: number;
      readonly city: string | null;
    }
  | {
      readonly kind: 'GUEST_SPOT';
      readonly slug: string;
      readonly city: string;
      readonly venue: string | null;
      readonly dates: { readonly startsAt: Instant; readonly endsAt: Instant } | null;
    }
  | {
      readonly kind: 'SLOT_OPEN';
      readonly slotId: string;
      readonly startsAt: Instant;
      readonly city?: string | null;
    }
  | { readonly kind: 'BOOKS_OPENED'; readonly slug: string; readonly until: Instant | null }
  | { readonly kind: 'FLASH_AVAILABLE'; readonly title: string; readonly designId: string }
  | { readonly kind: 'ARTIST_CLAIMED'; readonly slug: string }
);

export const ALERT_TEMPLATE = template(
  (data: AlertData) => ({
    ...contentOf(data),
    endLabel: translate('Gestisci i tuoi avvisi'),
    targets: data.targets,
  }),
  'ALERT_MATCH',
);

function contentOf(data: AlertData): Draft {
  const { artist } = data;
  switch (data.kind) {
    case 'NEW_FLASH': {
      const { title, style, priceCents, sizeCm, city } = data;
      return {
        subject: translate('Nuovo flash {style} di {artist}', { style: styleInlineName(style), artist }),
        lines: [joinParts(quoted(title), formatMoney(priceCents), formatCm(sizeCm)), where(city)],
        action: { label: translate('Guarda il flash'), path: `/app/flash?stile=${style.slug}` },
      };
    }
    case 'GUEST_SPOT': {
      const { city, venue, dates, slug } = data;
      const when = dates && formatDateRangeLong(dates.startsAt, dates.endsAt);
      return {
        subject: translate('{artist} è in guest {where}', { artist, where: formatInCity(city) }),
        lines: [
          when && translate('Quando: {when}', { when }),
          where([venue, city].filter(Boolean).join(', ')),
        ],
        action: openPage(slug),
      };
    }
    case 'SLOT_OPEN':
      return {
        subject: translate('{artist} ha un posto libero', { artist }),
        lines: [translate('Quando: {when}', { when: slotWhenText(data.startsAt) }), where(data.city)],
        action: openPlace(data.slotId),
      };
    case 'BOOKS_OPENED':
      return {
        subject: translate('{artist} ha aperto i books', { artist }),
        lines: [
          translate('Ci hai chiesto di avvisarti: adesso puoi mandare il tuo progetto.'),
          data.until &&
            translate('I books restano aperti fino a: {when}', {
              when: slotWhenText(data.until),
            }),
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
const where = (place?: string | null) => place && translate('Dove: {place}', { place });
