/*
 * Reads one raw row of an answer twice, once for the patient and once for the operation, and
 * spreads both results into one flat record.
 */
import type { Fields } from '#core/kit/answers';
import { type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { surgicalWaitlistEntryOf } from './waitlistRecords';

/**
 * The patient's fields lie beside those of the entry, so no name may be used in both readers: the
 * entry's would win.
 */
const personOf = recordReader('patient', {
  enrolmentId: reference('enrolmentId', 'enrolment'),
  patientId: reference('patientId', 'patient'),
  deptRegNo: text('deptRegNo'),
  firstName: text('firstName'),
  lastName: text('lastName'),
  displayName: text('displayName', 'fullName', 'name'),
  mrn: text('mrn'),
  gender: text('gender'),
  age: text('age'),
  dateOfBirth: text('dateOfBirth'),
});

/** An entry of the department's waiting list, with whom it is about. */
export const registerRowOf = (
  row: Fields,
): RecordBy<typeof personOf> & RecordBy<typeof surgicalWaitlistEntryOf> => ({
  ...personOf(row),
  ...surgicalWaitlistEntryOf(row),
});
/**
 * Taken from the function itself, so a field added to either reader reaches the table rows without
 * a second list.
 */
export type RegisterRow = ReturnType<typeof registerRowOf>;
