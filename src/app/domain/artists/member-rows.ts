import type { BooksStatus } from '../../../../contract/shared.ts';
import { styleLabel } from '../brief/stored-names.ts';
import { joinNames } from '../short-texts.ts';
import type { PersonRow } from './artist-rows.ts';

export interface MemberWithStyles {
  readonly artistSlug?: string | null;
  readonly memberId?: string | null;
  readonly name: string;
  readonly photoUrl?: string | null;
  readonly avatarUrl?: string | null;
  readonly styles?: readonly (string | { readonly name: string; readonly slug?: string | null })[] | null;
  readonly booksStatus?: BooksStatus | null;
}

export function personRowFromMember(member: MemberWithStyles): PersonRow {
  return {
    key: member.artistSlug || member.memberId || member.name,
    name: member.name,
    photoUrl: member.photoUrl || member.avatarUrl || null,
    styles: joinNames(member.styles),
    sub: joinNames(member.styles?.map(styleLabel)),
    claimed: true,
    books: member.booksStatus ?? null,
  };
}
