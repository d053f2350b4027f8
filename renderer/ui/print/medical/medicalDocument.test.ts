/*
 * Checks what medical documents start with, what they send to the server and how they word
 * themselves. The helper lays typed values over a document's starting values and builds the
 * payload from both, so a wrong starting value shows up in the payload tests too. The coma score,
 * the certificate sentence and the file name are tested by calling them directly.
 */
import { expect, test } from 'vitest';
import { fitnessToTravel, medicalCertificate, nextOfKinCertificate } from './certificates';
import {
  comaScore,
  type DocumentSubject,
  type FormValues,
  fileNameOf,
  type MedicalDocument,
  payloadOf,
  startValues,
} from './medicalDocument';
import { finalReport, interimReport, surgeonOpLog, traumaReport } from './reports';

const patient = { _id: 'p1' };
/**
 * Typed values win over starting ones. Signature and notes are empty here, so neither reaches the
 * payload.
 */
const send = (document: MedicalDocument, typed: FormValues = {}, more: Partial<DocumentSubject> = {}) => {
  const about = { patient, patientName: 'Ana  Kila', ...more };
  const start = startValues(document, { ...about, today: '2026-03-05', clinician: 'Dr Okuk' });
  return payloadOf(document, { ...about, values: { ...start, ...typed }, signature: '', notes: '' });
};

// Each row gives the document, what was typed, and the expected title and summary. Several rows
// pin a fallback: a diagnosis wins over the mechanism, a course of 250 characters is cut to 200,
// and an operation without a procedure is titled with the patient's name.
test.each<[MedicalDocument, FormValues, string, string]>([
  [traumaReport, { mechanism: 'Fall' }, 'Trauma Report — Ana  Kila', 'Fall'],
  [traumaReport, { mechanism: 'Fall', diagnosis: 'Fracture' }, 'Trauma Report — Ana  Kila', 'Fracture'],
  [interimReport, { progressSummary: 'Better' }, 'Interim Report – Ana  Kila', 'Better'],
  [
    finalReport,
    { hospitalCourseSummary: 'x'.repeat(250) },
    'Final Medical Report — Ana  Kila',
    'x'.repeat(200),
  ],
  [
    nextOfKinCertificate,
    { nokFullName: 'Ben' },
    'Next of Kin Certificate — Ana  Kila',
    'NOK: Ben (relationship not specified)',
  ],
  [nextOfKinCertificate, { relationship: 'Son' }, 'Next of Kin Certificate — Ana  Kila', ''],
  [surgeonOpLog, { procedureName: 'Appendectomy' }, 'Surgeon Op Log — Appendectomy', 'Appendectomy'],
  [surgeonOpLog, { preOpDiagnosis: 'Appendicitis' }, 'Surgeon Op Log — Ana  Kila', 'Appendicitis'],
  [
    fitnessToTravel,
    { travelMode: 'Air', travelDate: '2026-03-09' },
    'Fitness to Travel — Ana  Kila',
    'Air · 9 March 2026',
  ],
])('%$ is recorded with its title and summary', (document, typed, title, summary) => {
  expect(send(document, typed)).toMatchObject({ title, summary });
});

test('a report belongs to its visit or admission, never to a patient taken for one', () => {
  expect(send(traumaReport, {}, { encounter: { id: 'e1' } })).toHaveProperty('encounterId', 'e1');
  // The visit has the same id as the patient, p1, so it is taken for the patient and dropped.
  expect(send(traumaReport, {}, { encounter: { id: 'p1' } })).not.toHaveProperty('encounterId');
  // Without a stay the key is still sent, as null.
  expect(send(interimReport)).toHaveProperty('admissionId', null);
  expect(send(interimReport, {}, { admission: { _id: 'a1', ward: 'Surgery' } })).toMatchObject({
    admissionId: 'a1',
    formData: { ward: 'Surgery', admissionDate: '' },
  });
  // The operation log names neither a visit nor an admission as its owner.
  expect(send(surgeonOpLog)).not.toHaveProperty('admissionId');
  // This certificate is only printed, so there is no payload at all.
  expect(send(medicalCertificate)).toBeUndefined();
  expect(send(traumaReport)).not.toHaveProperty('notes');
});

test('the coma score counts once all three parts are known, and is left out before', () => {
  const parts = { gcsE: '3 To speech', gcsV: '4 Confused', gcsM: '6 Obeys' };
  // The leading numbers are added: 3 + 4 + 6 = 13.
  expect(comaScore(parts)).toBe('13');
  expect(comaScore({ ...parts, gcsM: '' })).toBe('');
  // An untouched total is an empty string, which counts as 0, and sums that are not above zero are
  // left out. Other empty fields stay, such as the body regions below.
  expect(send(traumaReport)?.formData).not.toHaveProperty('gcsTotal');
  expect(send(traumaReport, { gcsTotal: '13' })?.formData).toMatchObject({ gcsTotal: '13', bodyRegions: [] });
});

test('a certificate says what it certifies in one sentence, with calendar days', () => {
  const start = startValues(medicalCertificate, {
    patient,
    patientName: 'Ana',
    today: '2026-03-05',
    clinician: '',
  });
  expect(medicalCertificate.statement?.({ ...start, unfitUntil: '2026-03-08' }, 'Ana')).toBe(
    'This is to certify that Ana was examined on 5 March 2026 and is medically unfit for work from 5 March 2026 until 8 March 2026, both days included.',
  );
  // A whole run of spaces and tabs becomes one underscore.
  expect(fileNameOf(medicalCertificate, 'Ana \t Kila', '2026-03-05')).toBe(
    'Medical_Certificate_Ana_Kila_2026-03-05.pdf',
  );
});
