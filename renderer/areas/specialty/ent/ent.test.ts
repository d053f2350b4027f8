/*
 * Checks the rules of the ENT area, from reading an answer to the sentences, drawings and request
 * bodies made of it. One patient is read through entPatientOf when the module loads, so the rules
 * get records in the shape the reader gives, with blanks filled in. Several tests share that
 * patient, and the rules they call return new objects instead of changing it. Where a test needs
 * other findings, it reads a second patient of its own.
 */
import { expect, test } from 'vitest';
import { entPatientOf } from './entRecords';
import {
  checkExam,
  examBody,
  examSummary,
  findingsInWords,
  headNeckRedFlags,
  newExam,
  standingFlags,
  withoutSystem,
} from './examRules';
import {
  complianceAt,
  describeAudiogram,
  drawnThresholds,
  NO_THRESHOLDS,
  pointsOf,
  thresholdsBody,
  tympanogramCourse,
} from './hearingRules';
import { EMPTY_TYMPANOGRAM, measuredText, tympanogramBody } from './tympanogramRules';

/**
 * The nodes are out of order on purpose: the red flag sorts them to "II, III", while the one-line
 * summary keeps "III, II".
 */
const neck = { nodes: ['III', 'II'], thyroid: 'nodule', mass: true };
/**
 * The newer examination comes first, so exams[1] is the August one with the neck mass. Nothing
 * sorts the list by date.
 */
const { latest, exams, latestExam, listing } = entPatientOf({
  latest: {
    thresholds: { right: { air: { 500: 0 } } },
    summary: { ears: { right: { pta: 18, grade: 'normal' }, left: {} }, asymmetric: true },
  },
  latestExam: { id: 'e2', examinedOn: '2026-12-01', findings: { ear: { right: { tm: 'intact' } } } },
  exams: [
    { id: 'e2', examinedOn: '2026-12-01', findings: { ear: { right: { tm: 'intact' } } } },
    {
      id: 'e1',
      examinedOn: '2026-08-04',
      findings: { neck, throat: { larynx: 'lesion' } },
      diagnosis: 'Mass',
    },
  ],
});

test('an audiogram reads as somebody would say it', () => {
  expect(describeAudiogram(latest)).toBe(
    'Pure-tone audiogram. Right ear PTA 18 decibels, Normal hearing. Left ear incomplete. Asymmetric hearing, referral indicated.',
  );
  expect(describeAudiogram(undefined)).toBe('Audiogram');
});

// '400' lies beyond the accepted range and '' holds no number, so the left air conduction ends up
// empty and its key is left out, as is the whole right ear.
test('0 dB is a threshold; an empty field and 400 are none', () => {
  expect(pointsOf(latest!.thresholds.right.air)).toMatchObject([{ hertz: 500, decibels: 0 }]);
  const typed = {
    ...NO_THRESHOLDS,
    left: { air: { 500: '400', 1000: '' }, bone: { 2000: '0', 4000: '-10' } },
  };
  expect(thresholdsBody(typed)).toEqual({ left: { bone: { 2000: 0, 4000: -10 } } });
  expect(drawnThresholds(typed).right.air).toEqual({});
});

const ear = { flat: false, type: 'A', interpretation: '', peakCompliance: 0.9 };

// At 78 daPa from a peak at 0, the exponent is 78² / 12168 = 0.5, so the bell gives 0.08 + 0.82 ×
// 0.607 = 0.577 ml.
test('a flat ear is a straight line, whatever peak was typed; the others are a bell', () => {
  expect(tympanogramCourse({ ...ear, type: 'B', peakPressure: -20 }).map(({ ml }) => ml)).toEqual([0.2, 0.2]);
  expect(tympanogramCourse({ ...ear, type: '' })).toEqual([]);
  expect(complianceAt(ear, 0)).toBeCloseTo(0.9);
  expect(complianceAt(ear, 78)).toBeCloseTo(0.577, 3);
  expect(tympanogramBody({ right: { ...EMPTY_TYMPANOGRAM, flat: true }, left: EMPTY_TYMPANOGRAM })).toEqual({
    right: { flat: true },
  });
  expect(measuredText({ peakPressure: -120, peakCompliance: 0.6, ecv: 1.1 })).toBe(
    'Peak −120 daPa, 0.6 ml · canal 1.1 ml',
  );
  expect(measuredText({ ecv: 2 })).toBe('Canal 2 ml');
});

// Clearing the neck also takes away its mark. Its mass stays undefined in the body, because a
// blank neck does not count as one somebody looked at.
test('what was found last time is old until somebody has looked', () => {
  const form = newExam(exams[1]);
  expect(form.old).toEqual(['throat', 'neck', 'text']);
  const looked = { ...form, ...withoutSystem(form, 'neck') };
  expect(looked.old).toEqual(['throat', 'text']);
  expect(examBody(looked)).toMatchObject({ neck: { nodes: [], mass: undefined }, diagnosis: 'Mass' });
  expect(checkExam(newExam(undefined))).not.toEqual({});
});

test('whoever looked into one ear has not looked into the other', () => {
  const findings = { ear: { right: { tm: 'intact' }, left: { tm: 'perforation' } } };
  const form = newExam(entPatientOf({ exams: [{ id: 'e4', findings }] }).exams[0]);
  expect(form.old).toEqual(['rightEar', 'leftEar']);
  const looked = { ...form, ...withoutSystem(form, 'leftEar') };
  expect(looked.old).toEqual(['rightEar']);
  expect(examBody(looked).ear).toMatchObject({ right: { tm: 'intact' }, left: { tm: '' } });
});

// The December examination holds ears alone, so each flag is taken from August and carries that
// day.
test('a red flag does not go away because somebody only looked into the ears since', () => {
  expect(headNeckRedFlags(latestExam!.findings)).toEqual([]);
  const { flags, unseen } = standingFlags(exams);
  expect(flags.map(({ flag }) => flag)).toEqual([
    ...['Neck mass', 'Cervical nodes II, III', 'Thyroid nodule', 'Laryngeal lesion'],
  ]);
  expect(new Set(flags.map(({ day }) => day))).toEqual(new Set(['2026-08-04']));
  expect(unseen).toEqual(['nose']);
});

// Without a catalogue the codes themselves are printed, and systems with nothing recorded drop
// out.
test('a mass stands in the line of its examination', () => {
  expect(examSummary(exams[1]!.findings)).toBe(
    'nodes III, II · neck mass · thyroid nodule · laryngeal lesion',
  );
  const { findings } = entPatientOf({
    exams: [{ findings: { nose: { turbinates: 'swollen' }, throat: { pharynx: 'red' } } }],
  }).exams[0]!;
  expect(findingsInWords(findings)).toEqual([
    ['Nose', 'turbinates swollen'],
    ['Throat', 'pharynx red'],
  ]);
});

// A larynx that was not seen is passed over, so the search goes on to the August lesion. The neck
// was looked at, and its mass of false ends the older one.
test('a mass goes away once somebody has looked and found none', () => {
  const form = newExam(exams[1]);
  const throat = { ...form.throat, larynx: 'not_seen' };
  const body = examBody({ ...form, throat, neck: { nodes: [], thyroid: 'normal', mass: false } });
  const { exams: later } = entPatientOf({ exams: [{ id: 'e3', findings: body }, ...exams] });
  expect(standingFlags(later).flags.map(({ flag }) => flag)).toEqual(['Laryngeal lesion']);
});

test('a clinic whose server names no procedures lets them be typed', () => {
  expect(listing.procedures.map(({ code }) => code)).toEqual(['other']);
});
