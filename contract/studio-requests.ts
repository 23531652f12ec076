import { Type, type Static } from 'typebox';
import { Brief, Contact, LeftDeposit, ProjectReference } from './projects.ts';
import { ProposalNeed, SubmissionState } from './requests.ts';
import { Body, Nullable, OneOf } from './schema.ts';
import { BookingStatus, BooksStatus, Instant, Named, Pagination, Uuid } from './shared.ts';

export const StudioRequestState = OneOf('UNASSIGNED', 'ASSIGNED', 'ARCHIVED');
export type StudioRequestState = Static<typeof StudioRequestState>;

/** A client's request at a studio's desk. Labels are Italian texts, empty if there is nothing to show. */
export const StudioRequest = Type.Object({
  id: Type.String(),
  state: StudioRequestState,
  receivedAt: Instant,
  assignedAt: Type.Optional(Instant),
  archivedAt: Type.Optional(Instant),
  /** `id` is a member id. */
  assignee: Type.Optional(Type.Object({ id: Type.String(), name: Type.String() })),
  /** Name of a former member who kept the request because it has an appointment. */
  formerAssignee: Type.Optional(Type.String()),
  /** State of the request at the assigned artist. */
  submissionState: Type.Optional(SubmissionState),
  needs: Type.Optional(ProposalNeed),
  session: Type.Optional(
    Type.Object({
      status: BookingStatus,
      startsAt: Instant,
      /** No further session is planned. */
      isOnly: Type.Optional(Type.Boolean()),
    }),
  ),
  archiveReason: Type.Optional(Type.String()),
  zones: Type.Array(Named),
  placementLabel: Type.String(),
  styles: Type.Array(Named),
  styleLabel: Type.String(),
  sizeCm: Nullable(Type.Integer()),
  sizeLabel: Type.String(),
  budgetLabel: OneOf('', 'Fino a 300 €', '300 – 600 €', '600 – 1200 €', 'Oltre 1200 €'),
  availabilityLabel: OneOf(
    '',
    'Appena possibile',
    'Entro 1 mese',
    'Entro 3 mesi',
    'Entro 6 mesi',
    'Nessuna fretta',
  ),
  /** Short name, such as "Marta R.", which `clientName` also has while the contact details are hidden. */
  clientShort: Type.String(),
  clientName: Type.String(),
  clientCity: Nullable(Type.String()),
});
export type StudioRequest = Static<typeof StudioRequest>;

/** A member who could take a request. */
export const AssignCandidate = Type.Object({
  memberId: Type.String(),
  name: Type.String(),
  fit: OneOf('EXCELLENT', 'GOOD', 'LOW'),
  /** Reasons, worded for the artist. */
  checks: Type.Array(Type.Object({ ok: Type.Boolean(), text: Type.String() })),
  booksStatus: Nullable(BooksStatus),
  availabilityLabel: Type.String(),
  guestDatesLabel: Type.Optional(Type.String()),
});
export type AssignCandidate = Static<typeof AssignCandidate>;

export const StudioRequestDetail = Type.Object({
  ...StudioRequest.properties,
  brief: Type.Object({ ...Brief.properties, contact: Nullable(Contact) }),
  references: Type.Array(ProjectReference),
  referenceCount: Type.Integer(),
  notes: Nullable(Type.String()),
  /**
   * Deposits that the client has paid, or may have paid, to artists of the studio, but not for a current appointment.
   */
  leftDeposits: Type.Optional(Type.Array(LeftDeposit)),
  /** Like `brief.contact`, null unless the request is assigned and the member may see the contact details. */
  contact: Nullable(Type.Object({ email: Nullable(Type.String()), phone: Nullable(Type.String()) })),
  /** `DIRECT`: the client chose the artist on the studio's page. */
  source: OneOf('DIRECT', 'STUDIO'),
  /** Place of the session, if it isn't in this studio. Null if the artist won't be there. */
  sessionPlace: Type.Optional(Nullable(Type.String())),
  /** Equal to the assignee's name if they took the request themselves. */
  assignedByName: Nullable(Type.String()),
  /** Id of the same request in the artist's workspace. */
  submissionId: Nullable(Type.String()),
  candidates: Type.Array(AssignCandidate),
});
export type StudioRequestDetail = Static<typeof StudioRequestDetail>;

export const StudioRequestsQuery = Type.Object({
  stato: Type.Optional(StudioRequestState),
  ...Pagination.properties,
});
export type StudioRequestsQuery = Static<typeof StudioRequestsQuery>;

export const StudioRequestCounts = Type.Object({
  UNASSIGNED: Type.Integer(),
  ASSIGNED: Type.Integer(),
  ARCHIVED: Type.Integer(),
});
export type StudioRequestCounts = Static<typeof StudioRequestCounts>;

export const StudioRequestParams = Type.Object({ studioId: Uuid, requestId: Uuid });
export type StudioRequestParams = Static<typeof StudioRequestParams>;

export const AssignBody = Body({
  memberId: Uuid,
  /** The assignee that the caller saw, or null for none. The request fails if it has changed since. */
  from: Type.Optional(Nullable(Uuid)),
});
export type AssignBody = Static<typeof AssignBody>;

export const ArchiveBody = Body({ from: AssignBody.properties.from });
export type ArchiveBody = Static<typeof ArchiveBody>;
