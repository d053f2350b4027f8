import { getUserDisplayName } from '#core/display/names';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, idOf, nameIn } from '#core/kit/answers';
import { type DateValue, formatDateTime, parseMoment } from '#core/kit/dates';
import type { Handover } from '../services/handoverService';
import { NO_SHIFT_NOTE } from './handoverRules';

export const isAcknowledged = ({ status }: Handover): boolean =>
  asText(status).toLowerCase() === 'acknowledged';

/** Whoever was to take over has left: it has to be handed over again. */
export const isReturned = ({ status }: Handover): boolean => asText(status).toLowerCase() === 'returned';

/** It was given to the wrong nurse, and to another one since; or the patient has left. */
export const isWithdrawn = ({ status }: Handover): boolean => asText(status).toLowerCase() === 'withdrawn';

/** Nobody has answered it yet. */
export const isPending = (row: Handover): boolean =>
  !isAcknowledged(row) && !isReturned(row) && !isWithdrawn(row);

export const handoverState = (row: Handover): string =>
  isPending(row) ? 'Pending' : isReturned(row) ? 'Returned' : isWithdrawn(row) ? 'Withdrawn' : 'Acknowledged';

export function handoverPatient({ patient, patientName }: Handover): string {
  const name = getUserDisplayName({ ...patient, fullName: patientName });
  if (!name) return '—';
  return patient?.mrn ? `${name} (${patient.mrn})` : name;
}

export const incomingNurseOf = ({ handoverToName, toClinician, handoverToUser }: Handover): string =>
  [handoverToName, toClinician, handoverToUser].map(nameIn).find(Boolean) ?? 'Next Shift Nurse';

export const outgoingNurseOf = ({ handoverFromName, fromClinician, handoverFromUser }: Handover): string =>
  [handoverFromName, fromClinician, handoverFromUser].map(nameIn).find(Boolean) ?? 'the former shift';

const momentOf = (row: Handover): DateValue =>
  asText(firstOf(row.handoverTime, row.handoverDate, row.createdAt));
export const handoverTimeText = (row: Handover): string => formatDateTime(momentOf(row));

export const newestFirst = (rows: readonly Handover[]): Handover[] =>
  rows.toSorted(
    (a, b) => (parseMoment(momentOf(b))?.getTime() ?? 0) - (parseMoment(momentOf(a))?.getTime() ?? 0),
  );

export const handoverSummary = ({ clinicalSummary, summary, currentCondition }: Handover): string =>
  asText(firstOf(clinicalSummary, summary, currentCondition)) || '—';

/** Only whom it was given to can take it over. */
export const isGivenTo = (row: Handover, own: ReadonlySet<string>): boolean =>
  own.has(asText(firstOf(row.handoverTo, idOf(row.handoverToUser))));

const SHIFT_MS = 8 * 3_600_000;

/** In this shift or the one before. What is older was handed over again since, whether somebody has answered it or not. */
export const isOfNow = (row: Handover, within = 2 * SHIFT_MS): boolean =>
  serverNow().getTime() - (parseMoment(momentOf(row))?.getTime() ?? 0) < within;

export const isGivenBy = (row: Handover, own: ReadonlySet<string>): boolean =>
  own.has(asText(firstOf(row.handoverFrom, idOf(row.handoverFromUser))));

/** As long as nobody has taken over, another nurse can have the patient. */
export const canChangeNurse = (row: Handover, own: ReadonlySet<string>): boolean =>
  isGivenBy(row, own) && isOfNow(row, SHIFT_MS) && (isPending(row) || isReturned(row));

/** What one nurse was told, for another one. */
export const toldAgain = (row: Handover) => ({
  summary: [
    row.situation,
    row.background,
    asText(row.assessment) || handoverSummary(row),
    row.recommendations,
    row.overallSummary,
  ]
    .map(asText)
    .filter(text => text && text !== NO_SHIFT_NOTE)
    .join('\n'),
  actionItems: asText(row.actionItems),
  currentCondition: asText(row.currentCondition),
});
