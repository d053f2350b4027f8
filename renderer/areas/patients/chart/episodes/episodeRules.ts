/*
 * Holds the wording and the selection rules behind the cards of both episode tabs, as plain
 * functions without state. A publishing date outranks the status in both button labels.
 */
import type { Stay } from '#areas/inpatient/services/stay';
import { hasBegun } from '#areas/theatre/services/bookingStates';
import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { timesOf } from '#areas/theatre/services/theatreBooking';
import { paddedMoment } from '#core/display/facilityTime';
import { formatDay } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';

export const admissionStatus = vocabulary({
  pending: ['Pending'],
  active: ['Admitted'],
  admitted: ['Admitted'],
  transferred: ['Transferred', 'info'],
  discharged: ['Discharged'],
  cancelled: ['Cancelled'],
});

/** Operations that did not take place. */
const HIDDEN = ['cancelled', 'postponed'];

/**
 * Compares whole lower-case words, so bookings must have been through theatreBookingOf. The order
 * of the input is kept.
 */
export const theatreCases = (bookings: readonly TheatreBooking[]): TheatreBooking[] =>
  bookings.filter(({ status }) => !HIDDEN.includes(status));

/**
 * Drops whatever is falsy, so a missing ward leaves no stray separator and a duration of 0 minutes
 * is not written.
 */
const line = (parts: readonly unknown[]) => parts.filter(Boolean).join(' · ');

/**
 * A 90 minute case without a surgeon reads "05 Mar 2024, 02:30 pm · Theatre · 90 min"; without a
 * start it begins with "--".
 */
export function caseDetail(booking: TheatreBooking, zone?: string): string {
  const { start, minutes } = timesOf(booking);
  return line([
    paddedMoment(start, zone, '--'),
    booking.theatreName || 'Theatre',
    booking.surgeonNameSnapshot,
    minutes && `${minutes} min`,
  ]);
}

/** The button of an operation: its report, once there can be one. */
export function reportLabel({ status, reportPublishedAt }: TheatreBooking): string | undefined {
  if (reportPublishedAt) return 'View report';
  return hasBegun(status) ? 'Operative report' : undefined;
}

export const admissionDetail = ({ admissionDate, dischargeDate, ward, bedNumber }: Stay): string =>
  line([
    `Admitted ${formatDay(admissionDate, 'short', '--')}`,
    dischargeDate && `Discharged ${formatDay(dischargeDate, 'short')}`,
    ward,
    bedNumber && `Bed ${bedNumber}`,
  ]);

type Summarised = Pick<Stay, 'status' | 'dischargeSummaryPublishedAt'>;

/**
 * Any status but "discharged" gives "Prepare summary" until a publishing date is set.
 */
export function summaryLabel({ status, dischargeSummaryPublishedAt }: Summarised): string {
  if (dischargeSummaryPublishedAt) return 'View summary';
  return status === 'discharged' ? 'Discharge summary' : 'Prepare summary';
}
