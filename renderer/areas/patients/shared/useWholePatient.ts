import { useMemo } from 'react';
import { type Fields, idOf } from '#core/kit/answers';
import { type Patient, patientOf } from '../services/patient';
import { usePatientRecord } from '../services/usePatientRecord';

/** Whose record it is; a record that lacks one of these leaves what the row knows. */
const IDENTITY = [
  ...(['firstName', 'middleName', 'lastName', 'name', 'gender', 'dateOfBirth'] as const),
  ...(['mrn', 'veltoId', 'hospitalNumber', 'nhid', 'profilePhoto'] as const),
  ...(['birthOrderInSet', 'numberOfBirths', 'bornAt'] as const),
];
/** What the record alone decides, also that it is empty. */
const FACTS = [
  ...(['dateOfBirthEstimated', 'isDeceased', 'deceasedDate', 'bloodGroup'] as const),
  ...(['condition', 'conditionAt'] as const),
  ...(['chronicConditions', 'acuteConditions', 'registeredAt'] as const),
  ...(['warnings', 'pregnancy', 'away', 'besideMother'] as const),
];

type Known = (typeof IDENTITY)[number] | (typeof FACTS)[number] | 'allergies';
/** A row with the facts of its patient's record. Its age is that of the birth date: none is kept. */
export type WholePatient<Row extends object> = Row & { [Name in Known]: Patient[Name] };

function withFacts<Row extends object>(row: Row, record: Patient | undefined): WholePatient<Row> {
  const told = patientOf(row as Fields);
  const known = record ?? told;
  const facts = [
    ...IDENTITY.map(name => [name, known[name] || told[name]]),
    ...FACTS.map(name => [name, known[name]]),
    ['allergies', known.allergies ?? told.allergies],
  ];
  const { age, ...rest } = row as Fields;
  return { ...rest, ...Object.fromEntries(facts) } as WholePatient<Row>;
}

/** The patient of a row that was opened: an alert or a message may hold no more than an identifier and a name. */
export function useWholePatient<Row extends object>(row: Row): WholePatient<Row> {
  const { data } = usePatientRecord(idOf(row as Fields));
  return useMemo(() => withFacts(row, data), [row, data]);
}
