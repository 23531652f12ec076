import { BRIEF_QUERY_KEYS } from '../brief/brief-entry.ts';
import { joinParts } from '../short-texts.ts';
import { translate } from '../translate.ts';
import { wantedSpecLine, type WantedSpec } from './spec-lines.ts';

export interface WantedCardSource extends WantedSpec {
  readonly zones?: readonly { readonly name: string }[] | null;
}

export interface InterestButton {
  readonly label: string;
  readonly primary: boolean;
}

export function wantedCardSpecLine(post: WantedCardSource): string {
  return wantedSpecLine({ ...post, places: post.places?.length ? post.places : post.zones });
}

/** "Bologna · vedi profilo" */
export function wantedLinkLine(post: {
  readonly city?: string | null;
  readonly artist?: { readonly city?: string | null } | null;
}): string {
  const city = post.city?.trim() || post.artist?.city?.trim();
  return joinParts(city, translate('vedi profilo'));
}

/** Once the client has expressed interest, the button opens the project created from the post. */
export function wantedInterestButton(sent: boolean): InterestButton {
  return sent
    ? { label: translate('Interesse inviato'), primary: true }
    : { label: translate('Mi interessa'), primary: false };
}

export function wantedBriefParams(
  postId: string,
  extra: Readonly<Record<string, string>> = {},
): Record<string, string> {
  return { [BRIEF_QUERY_KEYS.wanted]: postId, ...extra };
}
