/*
 * Pins down the rules that turn dates and loosely shaped answers into the figures of the map's
 * panels. The cases feed plain objects straight to the functions, with no server or page between.
 * Several of them chain functions as a caller would, such as diseaseMix into sharesOf and
 * byFacility into conversionRange. The tests of dates change the process's time zone, which is put
 * back after each test.
 */
import { afterEach, expect, test } from 'vitest';
import {
  activeCases,
  areaStaffTotals,
  birthDeathBars,
  byFacility,
  conversionRange,
  diseaseMix,
  facilityStats,
  patientFlow,
  patientSummary,
  periodToRange,
  rangeText,
  sharesOf,
  shareText,
} from './mapRules';

const own = process.env.TZ;
// A variable that was not set has to be deleted: assigning undefined to process.env would store
// the text "undefined".
afterEach(() => {
  if (own === undefined) delete process.env.TZ;
  else process.env.TZ = own;
});

// 19 August 2026 is a Wednesday, so its week begins three days back, on Sunday the 16th. A period
// that is not known counts as the last 30 days.
test.each([
  ['today', '2026-08-19'],
  ['this_week', '2026-08-16'],
  ['this_month', '2026-08-01'],
  ['this_quarter', '2026-07-01'],
  ['this_year', '2026-01-01'],
  ['last_7_days', '2026-08-12'],
  ['last_30_days', '2026-07-20'],
  ['last_90_days', '2026-05-21'],
  ['whatever', '2026-07-20'],
])('%s begins on %s', (period, from) => {
  process.env.TZ = 'UTC';
  expect(periodToRange(period, new Date(2026, 7, 19, 12))).toEqual({ from, to: '2026-08-19' });
});

// Apia is 13 hours ahead of UTC, so 9:00 on the 19th is still 20:00 on the 18th there, and the
// first of the month turns into 31 July. Los Angeles is 7 hours behind in August, so 21:00 is
// already the next day.
test.each([
  ['Pacific/Apia', 9, { from: '2026-07-31', to: '2026-08-18' }],
  ['Pacific/Apia', 15, { from: '2026-08-01', to: '2026-08-19' }],
  ['America/Los_Angeles', 9, { from: '2026-08-01', to: '2026-08-19' }],
  ['America/Los_Angeles', 21, { from: '2026-08-02', to: '2026-08-20' }],
])('in %s at %i the month has the days of Greenwich', (zone, hour, range) => {
  process.env.TZ = zone;
  expect(periodToRange('this_month', new Date(2026, 7, 19, hour))).toEqual(range);
});

test.each([
  ['2026-12-24', '2026-12-31', '24 to 31 Dec 2026'],
  ['2026-11-28', '2026-12-03', '28 Nov to 3 Dec 2026'],
  ['2026-12-28', '2027-01-03', '28 Dec 2026 to 3 Jan 2027'],
  ['2026-12-31', '2026-12-31', '31 Dec 2026'],
])('%s to %s reads "%s"', (from, to, text) => {
  expect(rangeText({ from, to })).toBe(text);
});

test('the figures of facilities keep their width', () => {
  // Approved is padded to "07", while referrals stay "3". A figure that is missing is a bare "0",
  // padded or not.
  const told = facilityStats({ data: { summary: { referrals: 3, approved: 7, declined: 12 } } });
  expect(told.map(({ value }) => value)).toEqual(['3', '07', '0', '0', '0', '0', '12']);
  expect(facilityStats('nonsense').map(({ value }) => value)).toEqual(Array(7).fill('0'));
});

test('a summary of patients is read from the record and from what stands in it', () => {
  // The three figures come in three forms: a record with a value, a number as text, and a field in
  // a second nested record.
  const answer = { data: { totalPatients: { value: 40 }, active: '12' }, weekly: { newPatients: 3 } };
  expect(patientSummary(answer)).toEqual({ patients: 40, active: 12, newThisWeek: 3, critical: undefined });
});

test('bars count categories or days, and ask the trend where births or deaths are missing', () => {
  const categories = [
    { label: 'Outpatient', count: 50 },
    { label: 'Births', value: 5 },
  ];
  // The categories have no deaths, so the trend gives 2 + 3 = 5. Its 99 births are ignored,
  // because the categories tell 5 themselves.
  const trend = { series: [{ deaths: 2 }, { deaths: 3, births: 99 }] };
  expect(birthDeathBars(categories, trend).map(({ count, value }) => [count, value])).toEqual([
    [5, 10],
    [5, 10],
    [50, 100],
    [0, 0],
    [0, 0],
  ]);
  // Both names of outpatient visits go into one bar: 3 + 4 = 7.
  const days = {
    data: [
      { opdVisits: 3, ed: 1 },
      { opd: 4, deaths: 1, births: 1 },
    ],
  };
  expect(birthDeathBars(days, trend).map(({ count }) => count)).toEqual([1, 1, 7, 0, 1]);
  expect(birthDeathBars(undefined, undefined).every(({ value }) => value === 0)).toBe(true);
});

test('the flow of patients has five stages in whatever form it comes', () => {
  const expected = ['1,200', '0', '30', '0', '0'];
  const rows = [
    { stage: 'Presenting', count: 1200 },
    { code: 'TRIAGED', total: 30 },
  ];
  // Rows alone, rows under data or stages, and an object keyed by stage have to give the same five
  // texts.
  for (const answer of [rows, { data: rows }, { stages: rows }, { presenting: 1200, triaged: 30 }])
    expect(patientFlow(answer).map(({ value }) => value)).toEqual(expected);
});

test('diseases keep their colours, and their shares are percent', () => {
  const mix = diseaseMix({
    data: { mix: [{ category: 'Dengue ', total: 40, percentage: 25 }, { total: 1 }, { total: 9 }] },
  });
  expect(mix.map(({ label, value, color }) => [label, value, color])).toEqual([
    ['Dengue ', 40, '#A23FC5'],
    ['Category 2', 1, '#FF9225'],
    ['Category 3', 9, '#165CA9'],
  ]);
  const diseases = ['Respiratory', 'Acute febrile', 'Tuberculosis', 'Gastrointestinal', 'Dengue', 'Measles'];
  const colours = diseaseMix(diseases.map(category => ({ category }))).map(({ color }) => color);
  expect(new Set(colours).size).toBe(diseases.length);
  // The whole is 40 + 1 + 9 = 50, so 40 becomes 80 percent.
  expect(sharesOf(mix).map(({ value }) => value)).toEqual([80, 2, 18]);
  expect([0, 0.1, 0.5, 18].map(shareText)).toEqual(['0%', '<1%', '1%', '18%']);
  // A total that is told wins over the sum of the mix, which would be 40.
  expect(activeCases({ data: { totalActive: 7, mix: [{ total: 40 }] } })).toBe(7);
  expect(activeCases([{ total: 40 }, { count: 2 }])).toBe(42);
});

test('staff are those of the area, and none where it has no facility', () => {
  const national = { doctors: 90, nurses: 200, supportStaff: 50, labWorkers: 9 };
  const byType = {
    hospital: { doctors: 4, nurses: 9, supportStaff: 2 },
    clinic: { doctors: 1, nurses: 7 },
    lab: { labStaff: 3 },
  };
  const own = { doctors: 5, nurses: 9, supportStaff: 2, labWorkers: 3 };
  expect(areaStaffTotals(national, byType, { isChosen: false })).toBe(national);
  expect(areaStaffTotals(national, {}, { isChosen: true, facilityCount: 2 })).toBe(national);
  // Doctors are 4 + 1 from hospital and clinic; the nurses are the hospital's alone.
  expect(areaStaffTotals(national, byType, { isChosen: true, facilityCount: 2 })).toEqual(own);
  expect(areaStaffTotals(national, byType, { isChosen: true, facilityCount: 0 }).doctors).toBe(0);
});

test('the best and the lowest rate of new patients', () => {
  const rows = [
    { newPatients: 5, appointments: 10 },
    { newPatientsCount: 3, appointmentsCount: 4 },
    { newPatients: 8, appointments: 0 },
  ];
  expect(conversionRange(rows)).toEqual({ best: '75%', lowest: '50%' });
  expect(conversionRange([{ newPatients: 8 }])).toEqual({ best: '0', lowest: '0' });
  // One busy day is no better facility.
  const days = [
    { facilityId: 'a', newPatients: 9, appointments: 10 },
    { facilityId: 'a', newPatients: 1, appointments: 10 },
    { facilityId: 'b', newPatients: 6, appointments: 10 },
  ];
  // Summed by facility, a has 10 of 20 and b has 6 of 10. Single days would have given 90% and
  // 10%.
  expect(conversionRange(byFacility(days))).toEqual({ best: '60%', lowest: '50%' });
});
