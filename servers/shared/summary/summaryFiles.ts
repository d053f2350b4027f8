/*
 * Turns one patient summary into two files: a PDF letter for people and a FHIR document bundle for
 * other systems. The letter is made from the print alone, whose rows are already worded. The
 * bundle takes its coded entries mainly from the facts and borrows from the print what it gives in
 * words, along with the blood group. For the bundle the patient entry comes first, then the
 * sections that point to it, then the composition that refers to their entries, and last the
 * bundle that holds them all. Both files carry the document number and facility name they are
 * handed.
 */
import { randomUUID } from 'node:crypto';
import type { Fields } from '../../kit/table';
import { diagnosis, entryOf, fhirPatient, known, loinc } from '../fhir';
import { type LetterSection, letter } from '../letter';
import { type SummaryFacts, type SummaryPrint, VITALS } from './summaryContent';

/**
 * These are the codes FHIR allows for the severity of a reaction. A recorded word is lower-cased
 * before it is looked up, and one that isn't here gives no severity.
 */
const SEVERITIES = ['mild', 'moderate', 'severe'];

interface Issued {
  documentNumber: string;
  facilityName: string;
  /** What somebody types or scans to find out whether the summary is genuine. */
  verification: string;
}

/**
 * Joins the values of each row in the order in which its properties were set, so that order is
 * what the reader sees. Empty values go: 'A', '' and 'B' become 'A · B'.
 */
const lines = (rows: readonly object[]): string[] =>
  rows.map(row => Object.values(row).filter(Boolean).join(' · '));

/** The summary as a letter with its number and the code by which others check it. */
export async function summaryPdf(print: SummaryPrint, issued: Issued): Promise<Uint8Array> {
  // Loaded only when a letter is made, so the FHIR export doesn't need it.
  const { toDataURL } = await import('qrcode');
  const { patient, author } = print;
  // Allergies, problems and medicines get a sentence when their list is empty, so that a gap can't
  // be taken for an oversight. Other sections without content are dropped by the filter below.
  const sections: LetterSection[] = [
    [issued.facilityName, [`No. ${issued.documentNumber}`, `Verification code ${issued.verification}`]],
    [
      'Patient',
      [patient.name, patient.sexAge, patient.dob, patient.mrn, patient.ids, patient.address].filter(Boolean),
    ],
    ['Prepared by', [`${author.name} (${author.role})`]],
    ['Seasonal work', print.seasonal.map(pair => pair.join(': '))],
    [
      'Allergies and intolerances',
      print.allergies.length ? lines(print.allergies) : ['No information about allergies.'],
    ],
    ['Blood group', print.bloodGroup ? [print.bloodGroup] : []],
    ['Active problems', print.problems.length ? lines(print.problems) : ['No information about problems.']],
    ['Diagnoses at visits and admissions', lines(print.pastIllnesses)],
    [
      'Current medicines',
      print.medications.length ? lines(print.medications) : ['No information about medicines.'],
    ],
    ['Immunisations', lines(print.immunizations)],
    ['Results', lines(print.results)],
    ['Vital signs and past history', [...(print.vitals ? lines([print.vitals]) : []), ...print.procedures]],
  ];
  // The QR image holds the same verification code that is printed at the top, so scanning and
  // typing lead to the same check.
  return letter(
    'Patient summary',
    sections.filter(([, content]) => content.length > 0),
    { code: await toDataURL(issued.verification, { margin: 0 }) },
  );
}

/**
 * The ampersand must be replaced first. '<5' becomes '&lt;5', but in the other order the new
 * ampersand would be escaped again and the reader would see '&lt;5' instead of '<5'.
 */
const narrative = (lines: readonly string[]) => ({
  status: 'generated',
  div: `<div xmlns="http://www.w3.org/1999/xhtml">${lines
    .map(line => `<p>${line.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</p>`)
    .join('')}</div>`,
});

type Entry = ReturnType<typeof entryOf>;

/**
 * Only a real number becomes a quantity: 4.2 with mmol/L gives a valueQuantity, while 'Negative'
 * without a unit gives the valueString 'Negative'. Zero counts as a number and is kept. The unit
 * system is named only along with a code, since it says where that code comes from.
 */
const measured = (value: unknown, unit: string, code?: string): Fields =>
  typeof value === 'number'
    ? {
        valueQuantity: known({ value, unit: unit.trim(), code, system: code && 'http://unitsofmeasure.org' }),
      }
    : known({ valueString: [value, unit].filter(Boolean).join(' ') });

/**
 * The kind of the reading must be listed in VITALS, as taking label and unit from a failed find
 * would throw.
 */
function vitalEntry(subject: Fields, reading: SummaryFacts['vitals'][number]): Entry {
  const { label, unit, ucum, loinc: code } = VITALS.find(({ kind }) => kind === reading.kind)!;
  // A blood pressure is one observation with two components: 120 over 80 has no value of its own,
  // but a systolic part of 120 and a diastolic part of 80. A part that is undefined is left out.
  // Every other kind has a single value on the observation itself.
  const pressures: [code: string, name: string, value: unknown][] = [
    ['8480-6', 'Systolic', reading.systolic],
    ['8462-4', 'Diastolic', reading.diastolic],
  ];
  return entryOf(
    known({
      resourceType: 'Observation',
      status: 'final',
      category: [
        {
          coding: [
            { system: 'http://terminology.hl7.org/CodeSystem/observation-category', code: 'vital-signs' },
          ],
        },
      ],
      code: loinc(code, label),
      subject,
      effectiveDateTime: reading.recordedAt,
      ...(reading.kind === 'blood-pressure'
        ? {
            component: pressures.flatMap(([part, name, value]) =>
              value === undefined
                ? []
                : [{ code: loinc(part, name), valueQuantity: measured(value, unit, ucum).valueQuantity }],
            ),
          }
        : measured(reading.value, unit, ucum)),
    }),
  );
}

/**
 * The text comes after the spread so that it wins over any text loinc may bring. The group is a
 * plain string, as it is no measurement.
 */
const bloodGroupEntry = (subject: Fields, group: string): Entry =>
  entryOf({
    resourceType: 'Observation',
    status: 'final',
    code: { ...loinc('882-1'), text: 'Blood group' },
    subject,
    valueString: group,
  });

interface Section {
  code: string;
  title: string;
  /**
   * When there are entries they are used and the lines are ignored, so a section may give both:
   * the lines then serve only for an empty list.
   */
  entries?: Entry[];
  /** Said in place of entries; a section without either is left out. */
  lines?: string[];
}

/**
 * Builds each entry once. The composition refers to it by its fullUrl and the bundle holds the
 * same object, so building it a second time could break the reference.
 */
function sectionsOf(facts: SummaryFacts, print: SummaryPrint, subject: Fields): Section[] {
  // The code is the same for allergies and problems, but each has its own code system, which the
  // argument names.
  const status = (list: string) => ({
    coding: [{ system: `http://terminology.hl7.org/CodeSystem/${list}`, code: 'active' }],
  });
  // FHIR demands some values that a record may lack, so words take their place. An allergy with a
  // severity but no reaction gets 'Reaction not recorded' as its manifestation, and an
  // immunisation without a day gets an occurrenceString instead of a date.
  return [
    {
      code: '48765-2',
      title: 'Allergies and intolerances',
      entries: facts.allergies.map(each =>
        entryOf(
          known({
            resourceType: 'AllergyIntolerance',
            clinicalStatus: status('allergyintolerance-clinical'),
            code: { text: each.text },
            patient: subject,
            recordedDate: each.since,
            reaction: (each.reaction || each.severity) && [
              known({
                manifestation: [{ text: each.reaction || 'Reaction not recorded' }],
                severity: SEVERITIES.find(severity => severity === each.severity.toLowerCase()),
              }),
            ],
          }),
        ),
      ),
      lines: ['No information about allergies.'],
    },
    {
      code: '11450-4',
      title: 'Active problems',
      entries: facts.problems.map(each =>
        entryOf(
          known({
            resourceType: 'Condition',
            clinicalStatus: status('condition-clinical'),
            code: diagnosis(each.text, each.code),
            subject,
            recordedDate: each.since,
          }),
        ),
      ),
      lines: ['No information about problems.'],
    },
    {
      code: '10160-0',
      title: 'Current medicines',
      entries: facts.medicines.map(each =>
        entryOf(
          known({
            resourceType: 'MedicationStatement',
            status: 'active',
            medicationCodeableConcept: { text: each.text },
            subject,
            effectivePeriod: each.since && { start: each.since },
            dosage: each.directions && [{ text: each.directions }],
          }),
        ),
      ),
      lines: ['No information about medicines.'],
    },
    {
      code: '11369-6',
      title: 'Immunisations',
      entries: facts.immunisations.map(each =>
        entryOf(
          known({
            resourceType: 'Immunization',
            status: 'completed',
            vaccineCode: { text: each.text },
            patient: subject,
            ...(each.at ? { occurrenceDateTime: each.at } : { occurrenceString: 'Date not recorded' }),
            lotNumber: each.batch,
            protocolApplied: each.doseNumber && [
              known({ doseNumberString: each.doseNumber, seriesDosesString: each.ofDoses }),
            ],
          }),
        ),
      ),
    },
    {
      code: '30954-2',
      title: 'Results',
      entries: [
        ...(print.bloodGroup ? [bloodGroupEntry(subject, print.bloodGroup)] : []),
        ...facts.results.map(each =>
          entryOf(
            known({
              resourceType: 'Observation',
              status: 'final',
              code: { text: each.text },
              subject,
              effectiveDateTime: each.at,
              ...measured(each.value, each.unit),
            }),
          ),
        ),
      ],
    },
    { code: '8716-3', title: 'Vital signs', entries: facts.vitals.map(each => vitalEntry(subject, each)) },
    {
      code: '47519-4',
      title: 'Operations',
      entries: facts.operations.map(each =>
        entryOf(
          known({
            resourceType: 'Procedure',
            status: 'completed',
            code: { text: each.text },
            subject,
            performedDateTime: each.at,
          }),
        ),
      ),
    },
    // In words: whoever takes these for problems of today would treat what is long over.
    { code: '11348-0', title: 'Diagnoses at visits and admissions', lines: lines(print.pastIllnesses) },
    { code: '29762-2', title: 'Seasonal work', lines: print.seasonal.map(pair => pair.join(': ')) },
  ];
}

/** The same as a FHIR document, for the system of another hospital. */
export function summaryBundle(facts: SummaryFacts, print: SummaryPrint, issued: Issued): string {
  // Taken once, so that the composition and the bundle bear the same moment.
  const now = new Date().toISOString();
  const patient = entryOf(fhirPatient(facts.patient));
  // Sections and composition all point to the patient through this reference, which is why the
  // patient's entry is made before them.
  const subject = { reference: patient.fullUrl };
  const sections = sectionsOf(facts, print, subject);
  const composition = entryOf({
    resourceType: 'Composition',
    identifier: { value: issued.documentNumber },
    status: 'final',
    type: loinc('60591-5', 'Patient summary Document'),
    subject,
    date: now,
    author: [{ display: facts.author.name }],
    title: 'Patient summary',
    custodian: { display: issued.facilityName },
    section: sections.flatMap(({ code, title, entries = [], lines: words = [] }) => {
      const head = { title, code: loinc(code) };
      // Entries come before words. A section with neither returns an empty array, which flatMap
      // drops, so no bare heading is left in the document.
      if (entries.length > 0)
        return { ...head, entry: entries.map(({ fullUrl }) => ({ reference: fullUrl })) };
      return words.length > 0 ? { ...head, text: narrative(words) } : [];
    }),
  });
  // A FHIR document must begin with its composition, so the order of the entries matters. The
  // bundle gets a fresh UUID at every export, while the composition keeps the document number.
  const bundle = {
    resourceType: 'Bundle',
    identifier: { system: 'urn:ietf:rfc:3986', value: `urn:uuid:${randomUUID()}` },
    type: 'document',
    timestamp: now,
    entry: [composition, patient, ...sections.flatMap(({ entries = [] }) => entries)],
  };
  return JSON.stringify(bundle, null, 2);
}
