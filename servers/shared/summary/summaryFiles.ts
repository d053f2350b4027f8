import { randomUUID } from 'node:crypto';
import { type LetterSection, letter } from '../letter';
import type { SummaryPrint } from './summaryContent';

interface Issued {
  documentNumber: string;
  facilityName: string;
  /** What somebody types or scans to find out whether the summary is genuine. */
  verification: string;
}

const lines = (rows: readonly object[]): string[] =>
  rows.map(row => Object.values(row).filter(Boolean).join(' · '));

/** The summary as a letter with its number and the code by which others check it. */
export async function summaryPdf(print: SummaryPrint, issued: Issued): Promise<Uint8Array> {
  const { toDataURL } = await import('qrcode');
  const { patient, author } = print;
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
  return letter(
    'Patient summary',
    sections.filter(([, content]) => content.length > 0),
    { code: await toDataURL(issued.verification, { margin: 0 }) },
  );
}

/** The same as a FHIR document for another system. */
export function summaryBundle(print: SummaryPrint, issued: Issued): string {
  const entry = (resourceType: string, fields: object) => {
    const id = randomUUID();
    return { fullUrl: `urn:uuid:${id}`, resource: { resourceType, id, ...fields } };
  };
  const patient = entry('Patient', {
    name: [{ text: print.patient.name }],
    identifier: [{ value: print.patient.mrn }],
  });
  const subject = { reference: patient.fullUrl };
  const coded = (text: string, code?: string) => ({ text, ...(code && { coding: [{ code }] }) });
  const sections = {
    'Allergies and intolerances': print.allergies.map(each =>
      entry('AllergyIntolerance', { patient: subject, code: coded(each.text) }),
    ),
    'Active problems': print.problems.map(each =>
      entry('Condition', { subject, code: coded(each.text, each.code) }),
    ),
    'Current medicines': print.medications.map(each =>
      entry('MedicationStatement', {
        subject,
        status: 'active',
        medicationCodeableConcept: coded(each.text),
        dosage: [{ text: each.directions }],
      }),
    ),
    Immunisations: print.immunizations.map(each =>
      entry('Immunization', { patient: subject, status: 'completed', vaccineCode: coded(each.text) }),
    ),
    Results: print.results.map(each =>
      entry('Observation', { subject, status: 'final', code: coded(each.text), valueString: each.value }),
    ),
  };
  const composition = entry('Composition', {
    status: 'final',
    type: { coding: [{ system: 'http://loinc.org', code: '60591-5', display: 'Patient summary Document' }] },
    subject,
    title: 'Patient summary',
    author: [{ display: print.author.name }],
    custodian: { display: issued.facilityName },
    section: Object.entries(sections).map(([title, entries]) => ({
      title,
      entry: entries.map(each => ({ reference: each.fullUrl })),
    })),
  });
  return JSON.stringify(
    {
      resourceType: 'Bundle',
      type: 'document',
      identifier: { value: issued.documentNumber },
      timestamp: new Date().toISOString(),
      entry: [composition, patient, ...Object.values(sections).flat()],
    },
    null,
    2,
  );
}
