/*
 * Checks when a positive answer about self-harm still waits for a risk assessment. Each case gives
 * other assessments to the same two questionnaires, and only one made after the positive answers
 * closes the matter.
 */
import { expect, test } from 'vitest';
import { type PsychMeasure, type RiskAssessment, unassessedSelfHarm } from './mentalHealth';

const of = { enrolmentId: 'e', patientId: 'p' };
const asked = (administeredOn: string, item9: number, createdAt?: string): PsychMeasure => ({
  ...of,
  _id: administeredOn,
  instrument: 'phq9',
  administeredOn,
  createdAt,
  answers: [0, 0, 0, 0, 0, 0, 0, 0, item9],
});
const assessed = (assessedOn: string, createdAt: string): RiskAssessment => ({
  ...of,
  _id: createdAt,
  assessedOn,
  createdAt,
  overall: 'low',
  riskToSelf: 'low',
  riskToOthers: 'none',
  selfNeglect: 'none',
});

test.each([
  ['nobody has assessed', [], true],
  ['an assessment of the days before', [assessed('2026-12-29', '2026-12-29T10:00:00Z')], true],
  ['one of the same morning', [assessed('2026-12-30', '2026-12-30T08:00:00Z')], true],
  ['one after the questions', [assessed('2026-12-30', '2026-12-30T12:00:00Z')], false],
])('thoughts of self-harm stay open: %s', (_, assessments, isOpen) => {
  // The later questionnaire with 0 in its ninth answer must not clear the earlier 1. On the shared
  // day the hour decides: 08:00 is before the answers of 11:00, 12:00 after them.
  const measures = [asked('2026-12-30', 1, '2026-12-30T11:00:00Z'), asked('2026-12-31', 0)];
  expect(unassessedSelfHarm(measures, assessments)).toEqual(isOpen ? { since: '2026-12-30' } : undefined);
});
