import { randomUUID } from 'node:crypto';
import type { Fields } from '../kit/table';

/** Every reader refuses a whole file for one empty name: what nobody knows is left out. */
export function known<T extends object>(fields: T): Fields {
  return Object.fromEntries(
    Object.entries(fields).filter(
      ([, value]) =>
        value !== undefined &&
        value !== null &&
        value !== '' &&
        !(Array.isArray(value) && value.length === 0),
    ),
  );
}

const ICD: [codes: RegExp, system: string][] = [
  [/^[A-Z]\d[0-9A-Z]/, 'http://hl7.org/fhir/sid/icd-10'],
  [/^[0-9A-Z][A-Z]\d/, 'http://id.who.int/icd/release/11/mms'],
];

/** A diagnosis in words, with its code where that is one of the international lists. */
export function diagnosis(text: string, code = ''): Fields {
  const [, system] = ICD.find(([codes]) => codes.test(code)) ?? [];
  return known({ text, coding: system && [{ system, code }] });
}

export const loinc = (code: string, display?: string): Fields => ({
  coding: [known({ system: 'http://loinc.org', code, display })],
});

const SEXES = ['male', 'female', 'other'];

export interface FhirPerson {
  mrn?: unknown;
  veltoId?: unknown;
  nationalId?: unknown;
  fullName?: string;
  firstName?: string;
  lastName?: string;
  gender?: string;
  dateOfBirth?: string;
}

/** Who it is, as other systems compare it with their own people. */
export function fhirPatient(person: FhirPerson): Fields {
  const { mrn, veltoId, nationalId, firstName, lastName, dateOfBirth } = person;
  const sex = person.gender?.toLowerCase() ?? '';
  const fullName = person.fullName || [firstName, lastName].filter(Boolean).join(' ');
  const numbers: [name: string, value: unknown][] = [
    ['Record number', mrn],
    ['Velto ID', veltoId],
    ['National ID', nationalId],
  ];
  return known({
    resourceType: 'Patient',
    identifier: numbers.flatMap(([name, value]) =>
      value ? [{ type: { text: name }, value: String(value) }] : [],
    ),
    name: [known({ text: fullName, family: lastName, given: firstName ? [firstName] : [] })],
    gender: SEXES.includes(sex) ? sex : 'unknown',
    birthDate: dateOfBirth?.slice(0, 10),
  });
}

/** A resource of a document, by an address that holds within it. */
export function entryOf(resource: Fields) {
  const id = randomUUID();
  return { fullUrl: `urn:uuid:${id}`, resource: { ...resource, id } };
}
