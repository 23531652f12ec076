import { eq } from 'drizzle-orm';
import type { StudioProfilePatch } from '../../../../contract/studios.ts';
import { isValidPhone, isValidWebsite } from '../../../../src/app/domain/contacts/typed-contacts.ts';
import { cityColumns } from '../../../artists/derived-columns.ts';
import { emailAddress } from '../../../base/email-address.ts';
import { HttpError } from '../../../base/errors.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { studios } from '../../../database/schema/studios.ts';
import { acceptImage } from '../../../media/images.ts';
import { changeWorkplaces } from '../../../submissions/appointments/workplace-changes.ts';
import { lockStudio } from '../../../workplaces/lock.ts';
import { renameStudioOnPages } from '../../artist-work/own-profile.ts';

/**
 * Saves only the fields that were sent, because several requests may run at once, each for a different part
 * of the page.
 */
export async function changeProfile(
  db: Database,
  studioId: string,
  { city, coverUrl, logoUrl, ...patch }: StudioProfilePatch,
): Promise<void> {
  refuseOddContacts(patch);
  const changes = {
    ...emptiedAsNull(patch),
    ...(city && placeOf(city)),
    ...(coverUrl !== undefined && { coverUrl: await acceptImage(db, coverUrl) }),
    ...(logoUrl !== undefined && { logoUrl: await acceptImage(db, logoUrl) }),
  };
  if (!Object.keys(changes).length) return;
  await changeWorkplaces(db, { studioId }, async (tx) => {
    const { name } = await lockStudio(tx, studioId);
    const { name: newName = name } = changes;
    await tx.update(studios).set(changes).where(eq(studios.id, studioId));
    if (newName !== name) await renameStudioOnPages(tx, eq(artists.studioId, studioId), newName);
  });
}

function refuseOddContacts({ publicEmail, phone, website }: StudioProfilePatch): void {
  if (publicEmail) emailAddress(publicEmail);
  if (phone && !isValidPhone(phone)) throw new HttpError('INVALID');
  if (website && !isValidWebsite(website)) throw new HttpError('INVALID');
}

function emptiedAsNull<T extends object>(patch: T): T {
  const entries = Object.entries(patch).map(([key, value]) => [key, value === '' ? null : value]);
  return Object.fromEntries(entries) as T;
}

function placeOf(typed: string) {
  const { city, citySlug } = cityColumns(typed);
  return { city: city ?? typed, citySlug };
}
