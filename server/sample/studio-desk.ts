/** Sample requests at the studio's desk: some are unassigned, one is assigned, and one was closed. */
import { and, eq } from 'drizzle-orm';
import type { DraftPatch } from '../../contract/projects.ts';
import { addReference, createDraft, updateDraft } from '../areas/projects/drafts.ts';
import { sendToStudio } from '../areas/projects/studio-intake.ts';
import { archiveRequest, assignRequest } from '../areas/studios/requests/request-assignment.ts';
import { HOUR, isoNow } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { projects, studioRequests } from '../database/schema/projects.ts';
import { studioMembers } from '../database/schema/studios.ts';
import { PERMISSIONS } from '../workplaces/permissions.ts';

interface DeskStory {
  readonly client: { readonly name: string; readonly email: string; readonly phone?: string };
  readonly city: string;
  readonly brief: Partial<DraftPatch>;
  readonly references?: readonly string[];
  readonly hoursAgo: number;
  /** Name of the member to whom the desk has assigned the request. */
  readonly givenTo?: string;
  readonly isClosed?: boolean;
}

const STORIES: readonly DeskStory[] = [
  {
    client: { name: 'Giorgio Pellizzari', email: 'giorgio.cliente@example.org' },
    city: 'Bergamo',
    brief: {
      zoneSlugs: ['costato-sx'],
      sizeCm: 20,
      styleSlugs: ['dotwork'],
      budgetBand: 'B600_1200',
      timeWindow: 'WITHIN_3_MONTHS',
      conceptText: 'Una carpa che risale, solo punti. Deve sembrare bagnata, non disegnata.',
      notes: 'Ho una cicatrice di 4 cm vicino all’ultima costola: si può girarle intorno?',
    },
    references: ['flash-koi-dotwork', 'sleeve-japanese-bw', 'flash-moth-dotwork'],
    hoursAgo: 50,
  },
  {
    client: { name: 'Elena Vismara', email: 'elena.cliente@example.org' },
    city: 'Monza',
    brief: {
      zoneSlugs: ['avambraccio-dx'],
      sizeCm: 12,
      styleSlugs: ['fineline'],
      budgetBand: 'B300_600',
      timeWindow: 'FLEXIBLE',
      conceptText: 'Un ramo d’ulivo che gira intorno al braccio, con due olive sole.',
    },
    hoursAgo: 3,
  },
  {
    client: { name: 'Fabio Lanzarotti', email: 'fabio.cliente@example.org' },
    city: 'Monza',
    brief: {
      zoneSlugs: ['polpaccio-dx'],
      sizeCm: 18,
      styleSlugs: ['blackwork'],
      budgetBand: 'B300_600',
      timeWindow: 'WITHIN_3_MONTHS',
      conceptText: 'Un corvo su un ramo, visto da dietro.',
    },
    hoursAgo: 0.2,
  },
  {
    client: { name: 'Ilaria Mauri', email: 'ilaria.cliente@example.org', phone: '+39 333 0000164' },
    city: 'Lodi',
    brief: {
      zoneSlugs: ['coscia-dx'],
      sizeCm: 22,
      styleSlugs: ['ornamentale'],
      budgetBand: 'B600_1200',
      timeWindow: 'WITHIN_1_MONTH',
      conceptText: 'Una fascia di puntini che sembri pizzo, da finire prima dell’estate.',
    },
    references: ['flash-crown-of-thorns-ornamental'],
    hoursAgo: 76,
    givenTo: 'Nadia Sorrenti',
  },
  {
    client: { name: 'Piero Guidotti', email: 'piero.cliente@example.org' },
    city: 'Pavia',
    brief: {
      zoneSlugs: ['mano-dx'],
      sizeCm: 6,
      styleSlugs: ['lettering'],
      budgetBand: 'UPTO_300',
      timeWindow: 'ASAP',
      conceptText: 'Il nome della squadra sulle nocche, per sabato.',
    },
    hoursAgo: 150,
    isClosed: true,
  },
];

export async function fillDesk(tx: Database, studioSlug: string): Promise<void> {
  for (const story of STORIES) await write(tx, studioSlug, story);
}

async function write(tx: Database, studioSlug: string, story: DeskStory): Promise<void> {
  const { client, city, brief, references = [], hoursAgo, givenTo, isClosed } = story;
  const entry = { entryMode: 'STUDIO', targetStudioSlug: studioSlug, origin: { city } } as const;
  const { id: projectId, publicToken } = await createDraft(tx, entry, null);
  await updateDraft(tx, publicToken, brief, null);
  for (const key of references) {
    await addReference(tx, publicToken, { url: `/img/${key}.webp`, name: key, kind: 'REFERENCE' }, null);
  }
  const contact = { contactName: client.name, contactEmail: client.email, contactPhone: client.phone };
  const request = { ...contact, projectToken: publicToken, memberId: null };
  await sendToStudio(tx, studioSlug, request, { caller: null, locale: 'it' });

  const receivedAt = isoNow(-hoursAgo * HOUR);
  const [{ id, studioId }] = await tx
    .update(studioRequests)
    .set({ receivedAt, unassignedSince: receivedAt })
    .where(eq(studioRequests.projectId, projectId))
    .returning();
  await tx.update(projects).set({ sentAt: receivedAt }).where(eq(projects.id, projectId));
  if (!givenTo && !isClosed) return;

  const inStudio = eq(studioMembers.studioId, studioId);
  const [desk] = await tx
    .select()
    .from(studioMembers)
    .where(and(inStudio, eq(studioMembers.role, 'RECEPTION')));
  const member = { id: desk.id, studioId, role: desk.role, permissions: PERMISSIONS[desk.role] };
  if (isClosed) await archiveRequest(tx, member, id);
  if (!givenTo) return;
  const [artist] = await tx
    .select()
    .from(studioMembers)
    .where(and(inStudio, eq(studioMembers.name, givenTo)));
  await assignRequest(tx, member, id, { memberId: artist.id });
}
