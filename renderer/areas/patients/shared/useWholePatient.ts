import { useMemo } from 'react';
import { type Fields, firstOf, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type PatientRecord, patientOf } from '../services/patientRecord';
import { patientService } from '../services/patientService';

/** Whose record it is: what the row lacks or has kept too long is taken from the record. */
const IDENTITY = [
  ...['firstName', 'middleName', 'lastName', 'fullName', 'name', 'gender', 'dateOfBirth'],
  ...['dateOfBirthEstimated', 'mrn', 'veltoId', 'hospitalNumber', 'isDeceased', 'deceasedDate', 'allergies'],
];

function withIdentity<Row extends object>(row: Row, record: PatientRecord | undefined): Row {
  const known = IDENTITY.filter(field => firstOf(record?.[field]) !== undefined);
  return { ...row, ...Object.fromEntries(known.map(field => [field, record?.[field]])) };
}

/** The patient of a row that was opened: an alert or a message may hold no more than an identifier and a name. */
export function useWholePatient<Row extends object>(row: Row): Row {
  const patientId = idOf(row as Fields);
  const record = useLoaded({
    // The chart and the page around it ask once.
    remember: 'patient record',
    choice: [patientId],
    when: patientId !== '',
    load: async signal => patientOf(await patientService.getById(patientId, signal)),
    changes: ['patients'],
  });
  return useMemo(() => withIdentity(row, record.data), [row, record.data]);
}
