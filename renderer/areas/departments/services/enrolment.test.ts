/*
 * Covers how an open stay decides the kind and place of an encounter, and how a flat patient row
 * reads.
 */
import { expect, test } from 'vitest';
import { patientAge } from '#ui/people/patientFacts';
import { attentionOf, enrolmentOf } from './enrolment';

test('who needs attention is looked for where they lie, and a guessed age says so', () => {
  const patient = { _condition: 'critical', age: 45, isEstimatedAge: true, ward: { name: 'Clinics' } };
  // A bed and an emergency visit are both open; the bed wins, giving 'IPD'.
  const inBed = { activeAdmission: { ward: { name: 'Ward B' } }, activeEdVisit: {} };
  expect(attentionOf({ ...patient, ...inBed })).toMatchObject({
    condition: 'critical',
    encounterType: 'IPD',
    ward: 'Ward B',
  });
  expect(attentionOf({ activeOpdVisit: { clinic: 'Eye Clinic' } })).toMatchObject({
    encounterType: 'OPD',
    ward: 'Eye Clinic',
  });
  expect(patientAge({ ...enrolmentOf(patient) })).toBe('≈\u00a045\u00a0y');
  // 'None' means no encounter and reads as empty text.
  expect(enrolmentOf({ type: 'None' }).encounterType).toBe('');
});
