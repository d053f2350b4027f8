/*
 * Sorts theatre requests into tabs and puts what they ask for into words. A tab is a filter of
 * statuses with two optional conditions, and requestsIn applies it to a list of bookings. The two
 * format functions build pairs of label and text and drop those without text, so a caller shows no
 * empty lines.
 */
import { asNumber, asText, type Fields, isRecord } from '#core/kit/answers';
import type { TheatreBooking } from '../services/theatreBooking';
import { POST_OP_BED_PREFERENCES, THEATRE_TEAM_COUNT_ROLES } from '../vocabulary';

interface RequestFilter {
  id: 'pending' | 'under_review' | 'approved' | 'declined';
  label: string;
  statuses: readonly string[];
  /** Only what was asked for: lists also hold what was booked directly. */
  requireRequested?: boolean;
  /** Only what this facility has called off. */
  facilityOnly?: boolean;
}

export const THEATRE_REQUEST_FILTERS: readonly RequestFilter[] = [
  { id: 'pending', label: 'Pending', statuses: ['requested'] },
  { id: 'under_review', label: 'Under review', statuses: ['under_review'] },
  {
    id: 'approved',
    label: 'Approved',
    statuses: ['scheduled', 'confirmed', 'in_progress', 'completed'],
    requireRequested: true,
  },
  {
    id: 'declined',
    label: 'Declined',
    statuses: ['cancelled'],
    requireRequested: true,
    facilityOnly: true,
  },
];
export type RequestFilterId = RequestFilter['id'];

/**
 * An id that matches no tab falls back to the first one, Pending.
 */
export const filterOf = (id: RequestFilterId): RequestFilter =>
  THEATRE_REQUEST_FILTERS.find(each => each.id === id) ?? THEATRE_REQUEST_FILTERS[0]!;

/** The bookings of a tab, each once, the newest request first. */
export function requestsIn(filter: RequestFilter, rows: readonly TheatreBooking[]): TheatreBooking[] {
  const own = rows.filter(
    each =>
      filter.statuses.includes(each.status) &&
      (!filter.requireRequested || Boolean(each.requestedAt || each.requestedBy)) &&
      (!filter.facilityOnly || each.cancellationSource === 'facility'),
  );
  // Without a request date the planned start counts. A date that can't be read gives NaN, which
  // would upset the sorting, so it becomes 0 and goes last.
  const at = (row: TheatreBooking) => Date.parse(row.requestedAt || row.scheduledStart) || 0;
  // The map is keyed by id: of two rows with the same id the later one is kept.
  return [...new Map(own.map(row => [row._id, row])).values()].sort((a, b) => at(b) - at(a));
}

type Line = readonly [label: string, text: string];

/** Who is to operate, as far as it is known. */
export function formatRequestTeam(booking: TheatreBooking): Line[] {
  // An assistant without a name is shown by id rather than left out.
  const lines: Line[] = [
    ['Lead surgeon', booking.surgeonNameSnapshot],
    ['Anaesthetist', booking.anesthetistNameSnapshot],
    ['Assisting', booking.assistingSurgeons.map(({ id, name }) => name || id).join(', ')],
  ];
  return lines.filter(([, text]) => text);
}

function staffNeeded(team: unknown): string {
  // The team may also be plain text instead of counts by role; then that text is the answer.
  if (!isRecord(team)) return asText(team).trim();
  const counts = THEATRE_TEAM_COUNT_ROLES.codes.flatMap(role => {
    // A role that is missing or has no readable number counts as 0 and is not mentioned.
    const count = asNumber(team[role]) ?? 0;
    return count > 0 ? `${count} ${THEATRE_TEAM_COUNT_ROLES.label(role)}${count > 1 ? 's' : ''}` : [];
  });
  // Two scrub nurses and a note give "2 scrub nurses — one trained"; either part may stand alone,
  // without the dash.
  return [counts.join(', '), asText(team.note)].filter(Boolean).join(' — ');
}

/** What the surgeon asks for besides the theatre. */
export function formatRequestRequirements(requirements: Fields): Line[] {
  const units = asNumber(requirements.bloodUnits) ?? 0;
  const lines: Line[] = [
    ['Post-op', POST_OP_BED_PREFERENCES.label(requirements.postOpDestination)],
    ['Blood', units > 0 ? `${units} unit${units > 1 ? 's' : ''}` : ''],
    ['ASA', requirements.asaGrade ? `Grade ${asText(requirements.asaGrade)}` : ''],
    ['Equipment', asText(requirements.equipment)],
    ['Staff needed', staffNeeded(requirements.team)],
  ];
  return lines.filter(([, text]) => text);
}
