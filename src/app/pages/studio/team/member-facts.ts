/** The details on a member's page, apart from role and share of the earnings. */
import type { HoursRule } from '../../../../../contract/shared.ts';
import type { TeamMemberDetail } from '../../../../../contract/studio-team.ts';
import { weekdayShortName } from '../../../domain/dates/calendar-names.ts';
import { formatDateRange } from '../../../domain/dates/date-ranges.ts';
import { formatMinutesRange } from '../../../domain/dates/times.ts';
import { translate } from '../../../domain/translate.ts';

export interface MemberFact {
  readonly id: string;
  readonly label: string;
  readonly value: string;
  readonly link?: readonly string[];
}

/** If `hasStations` is true, a member without a usual station gets a row too. */
export function memberFacts(member: TeamMemberDetail, zone: string, hasStations: boolean): MemberFact[] {
  const { role, status, inviteExpired, artistSlug, defaultStation, hours, guest } = member;
  const facts: (MemberFact | false | null)[] = [
    (hasStations || defaultStation !== null) && {
      id: 'station',
      label: translate('Postazione abituale'),
      value: defaultStation?.name ?? translate('Nessuna'),
    },
    {
      id: 'hours',
      label: translate('Orari'),
      value: openingHoursSummary(hours) || translate('Non indicati'),
    },
    status === 'INVITED' && {
      id: 'invite',
      label: translate('Invito'),
      value: inviteExpired ? translate('Scaduto') : translate('Non ancora accettato'),
    },
    role !== 'RECEPTION' && {
      id: 'requests',
      label: translate('Richieste assegnate'),
      value: member.assignedRequests ? String(member.assignedRequests) : translate('Nessuna'),
    },
    artistSlug !== null && {
      id: 'bookings',
      label: translate('Appuntamenti in arrivo'),
      value: member.upcomingBookings ? String(member.upcomingBookings) : translate('Nessuno'),
    },
    role === 'GUEST' &&
      guest && {
        id: 'stay',
        label: translate('Periodo guest'),
        value: formatDateRange(guest.startsAt, guest.endsAt, zone, { upper: true, spaced: true }),
      },
    profileFact(member),
  ];
  return facts.filter((fact) => fact !== false && fact !== null);
}

function profileFact({ role, artistSlug }: TeamMemberDetail): MemberFact | null {
  if (artistSlug) {
    const link = ['/artisti', artistSlug];
    return { id: 'profile', label: translate('Vedi la pagina pubblica'), value: '', link };
  }
  if (role !== 'ARTIST' && role !== 'GUEST') return null;
  return { id: 'profile', label: translate('Profilo Vellora'), value: translate('Non ancora') };
}

/** "Lun–Ven 10–19, Sab 10–13" */
export function openingHoursSummary(rules: readonly HoursRule[]): string {
  const runs: { first: number; last: number; hours: string }[] = [];
  for (const { weekday, startMin, endMin } of rules.toSorted((a, b) => a.weekday - b.weekday)) {
    const hours = formatMinutesRange(startMin, endMin);
    const run = runs.at(-1);
    if (run?.hours === hours && run.last === weekday - 1) run.last = weekday;
    else runs.push({ first: weekday, last: weekday, hours });
  }
  return runs
    .map(({ first, last, hours }) => {
      const days = [...new Set([first, last])].map(weekdayShortName).join('–');
      return `${days} ${hours}`;
    })
    .join(', ');
}
