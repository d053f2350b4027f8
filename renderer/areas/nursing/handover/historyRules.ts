import { asText, firstOf, idOf, nameIn } from '#core/kit/answers';
import { type DateValue, formatDateTime, parseMoment } from '#core/kit/dates';
import type { Handover } from '../services/handoverService';

export const isAcknowledged = ({ status }: Handover): boolean =>
  asText(status).toLowerCase() === 'acknowledged';

/** Whoever was to take over has left: it has to be handed over again. */
export const isReturned = ({ status }: Handover): boolean => asText(status).toLowerCase() === 'returned';

export function handoverPatient({ patient, patientName }: Handover): string {
  const name = [patient?.firstName, patient?.lastName].map(asText).filter(Boolean).join(' ');
  if (!name) return asText(patientName) || '—';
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
