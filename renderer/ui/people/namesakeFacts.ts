import { babyMark, placeAmongSiblings } from '#core/display/babies';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { knownPatients } from './knownPatients';
import { patientAge, patientNumber } from './patientFacts';

/**
 * "MRN004512 · 4 y" for rows that hold hardly more than a name, such as alerts: two patients may share it. What the
 * row leaves out comes from what this device has shown of the same patient.
 */
export function namesakeFacts(row: Fields): string {
  const inRow = isRecord(row.patient) ? row.patient : {};
  const id = asText(row.patientId) || idOf(inRow);
  const known = (id && knownPatients().find(each => idOf(each) === id)) || {};
  const patient = {
    ...known,
    ...inRow,
    mrn: firstOf(row.patientMrn, row.mrn, inRow.mrn, known.mrn),
    dateOfBirth: firstOf(inRow.dateOfBirth, row.dateOfBirth, known.dateOfBirth),
  };
  const whose = { ...known, ...row, ...inRow };
  const name = asText(firstOf(row.patientName, inRow.name, inRow.fullName, row.name));
  // "Baby of Mere Vuli, 2nd twin" stands beside these already.
  const mark = name.endsWith(placeAmongSiblings(whose)) ? '' : babyMark(whose);
  return [mark, patientNumber(patient), patientAge(patient)].filter(Boolean).join(' · ');
}
