/*
 * Checks the pure rules of a capture: the body that is sent, the short summary, the CSV text and
 * the facility options. Captures are built with gpCaptureOf from raw answers, so its reading of
 * them is covered along the way. The body starts from one shared form, which a test spreads and
 * overrides where it needs another case.
 */
import { expect, test } from 'vitest';
import { gpCaptureOf } from '../services/gpCapture';
import {
  captureBody,
  captureCsv,
  conditionSummary,
  optionsOfActivity,
  optionsOfLookup,
} from './captureRules';

const FORM = {
  eventDate: '2026-12-31',
  time: '13:40',
  facility: 'f1',
  clinician: '',
  counts: { 'Acute Respiratory Infection': '3', Injury: '0', Diabetes: '4', 'Skin Infection': '' },
  note: '',
};

test('only conditions with cases are sent, and nothing that was left empty', () => {
  // The round trip through JSON drops keys that are undefined, here clinicianName and notes.
  const body = JSON.parse(JSON.stringify(captureBody(FORM, [{ id: 'f1', name: 'Kaiapit "East"' }])));
  expect(body).toEqual({
    eventDate: '2026-12-31',
    facilityId: 'f1',
    facilityName: 'Kaiapit "East"',
    programCode: 'GP_CAPTURE',
    indicatorCode: 'GP_DAILY_TALLY',
    countValue: 7,
    tallies: { 'Acute Respiratory Infection': 3, Diabetes: 4 },
  });
  // No counts add up to 0, which the body turns into 1. An unlisted facility keeps its id but has
  // no name.
  expect(captureBody({ ...FORM, counts: {}, facility: 'f9' }, [])).toMatchObject({
    countValue: 1,
    tallies: {},
    facilityId: 'f9',
    facilityName: undefined,
  });
});

test('a capture names three conditions and counts the others; without any it shows its indicator', () => {
  // C has no cases and drops out. Five are left: three are named and 5 - 3 = 2 are counted.
  const tallies = { A: 1, B: 2, C: 0, D: 4, E: 1, F: 2 };
  expect(conditionSummary(gpCaptureOf({ id: '1', payload: { tallies } }))).toBe('A | B | D +2');
  expect(conditionSummary(gpCaptureOf({ id: '1', indicatorCode: 'GP_DAILY_TALLY' }))).toBe('GP_DAILY_TALLY');
});

test('the file of a capture has every cell in quotes, and no formula of a stranger', () => {
  const capture = gpCaptureOf({
    id: '1',
    facilityName: 'The "new" clinic',
    clinicianName: '=1+1',
    tallies: { A: 2 },
  });
  // The total is 0 although A has 2, because captureCsv takes totalCases and does not add up the
  // tallies.
  expect(captureCsv(capture).split('\n')).toEqual([
    '"Field","Value"',
    '"Date","—"',
    '"Facility","The ""new"" clinic"',
    `"Clinician","'=1+1"`,
    '"Total Cases","0"',
    '"",""',
    '"Condition","Count"',
    '"A","2"',
  ]);
});

test('facilities come under many names; those without an identifier are left out', () => {
  expect(
    optionsOfLookup({ data: { facilities: [{ _id: '1', label: 'Wau' }, { name: 'Nowhere' }] } }),
  ).toEqual([{ id: '1', name: 'Wau' }]);
  expect(optionsOfActivity({ data: { rows: [{ facilityId: '2' }] } })).toEqual([{ id: '2', name: '—' }]);
});
