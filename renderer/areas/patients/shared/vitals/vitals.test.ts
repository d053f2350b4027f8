/*
 * Checks the path a vital takes from a stored record to a chip: numbers and units are parsed,
 * readings are found in records of many shapes, the latest ones are merged, and each is judged and
 * ordered by urgency. Most cases feed small literal records through the public functions and
 * compare the result, so they fix the accepted shapes and the borders between severities. The age
 * and staleness case builds its times from the real clock; the others use fixed dates or none.
 */
import { expect, test } from 'vitest';
import { formatDay, toIsoDay } from '#core/kit/dates';
import { latestVitals, normaliseVitalHistory } from './latestVitals';
import { formatTemperature, toCelsius, toFiniteNumber } from './vitalNumbers';
import { readVital, readVitalValue, type VitalKey } from './vitalReader';
import {
  tilesOfRow,
  urgentTilesOf,
  type VitalTileKey,
  vitalSeverity,
  vitalsSnapshotOf,
} from './vitalSeverity';

test.each([
  ['37.0', '37°C'],
  ['98.6 f', '98.6°F'],
  [101, '101°F'],
  ['mixed 38', '38°C'],
  ['38.2 °C', '38.2°C'],
  ['abc', 'abc'],
  ['', '--'],
  [null, '--'],
])('%j is written %s', (value, text) => {
  expect(formatTemperature(value)).toBe(text);
});

// With no unit the size of the number decides, so 98.6 becomes 37, but a named unit wins: 37 °F is
// 2.8 °C. Results are rounded to one decimal, and what holds no number comes back as it was.
test('temperatures are read in their own unit', () => {
  const read = (value: unknown, unit?: string) => toCelsius(value, unit);
  expect([read(98.6), read(37, '°F'), read('37.25', 'Celsius'), read('high'), read(null)]).toEqual([
    37,
    2.8,
    37.3,
    'high',
    null,
  ]);
  // Unlike the temperature reader, this one refuses text with anything after the number: "7 mg"
  // gives null.
  expect([7, '7.5', ' ', '7 mg', Number.NaN].map(toFiniteNumber)).toEqual([7, 7.5, null, null, null]);
});

// The rows sit on the borders between levels. A bare 102 is above 45 and so read as Fahrenheit:
// 38.9 °C, a warning. 102.2 F rounds to 39 °C and is already critical. Half a pressure is judged
// by the side that is there, and text without a number counts as normal.
test.each<[VitalTileKey, unknown, number]>([
  ['bp', '190/0', 2],
  ['bp', '120/', 0],
  ['bp', '85/50', 1],
  ['bp', '141/80', 1],
  ['bp', '118/128', 2],
  ['bp', '60/–', 2],
  ['temp', '38.0', 1],
  ['temp', 39, 2],
  ['temp', 102, 1],
  ['temp', '102.3 F', 2],
  ['temp', '102.2 F', 2],
  ['hr', 130, 1],
  ['hr', 131, 2],
  ['spo2', '93%', 1],
  ['sugar', 250, 2],
  ['sugar', 'not done', 0],
])('%s of %j has severity %i', (key, value, severity) => {
  expect(vitalSeverity(key, value)).toBe(severity);
});

test('a row shows the most worrying vitals first', () => {
  // The blank temperature is no measurement and gets no chip. The normal heart rate still gets
  // one, after the critical 88 and the warning for 85/50.
  const shown = urgentTilesOf({ bp: '85/50', temp: ' ', hr: 72, spo2: 88 }).map(tile => tile.chip);
  expect(shown).toEqual(['SpO₂', 'BP', 'HR']);
  // None is critical alone; together they are a sepsis, and a row hides none of them behind the fever.
  const septic = urgentTilesOf({ bp: '95/60', temp: 38.5, hr: 112, spo2: 93, rr: 24 });
  // At least one tile is asked for, yet all four warnings come, in the order of DEADLIEST because
  // their severity is equal. The pressure 95/60 is normal and falls outside the cut.
  expect(tilesOfRow(septic, 1).map(tile => tile.chip)).toEqual(['SpO₂', 'RR', 'HR', 'Temp']);
  expect(urgentTilesOf('none')).toEqual([]);
});

test('a newborn is judged as one, and what is old neither alarms nor hides its day', () => {
  const now = new Date();
  // Times are counted back from the real clock, because whether a reading is present depends on
  // the moment the test runs.
  const hoursAgo = (hours: number) => new Date(now.getTime() - hours * 3_600_000).toISOString();
  const latestVitals = {
    heartRate: { rate: 148, recordedAt: hoursAgo(0) },
    respiratoryRate: { rate: 40, recordedAt: hoursAgo(0) },
    temperature: { temperature: 38.6, unit: 'C', recordedAt: hoursAgo(0) },
    oxygenSaturation: { saturation: 82, recordedAt: hoursAgo(24 * 40) },
  };
  const born = { dateOfBirth: toIsoDay(now) };
  const tiles = (owner: object) =>
    urgentTilesOf(vitalsSnapshotOf({ latestVitals }), owner).map(tile => [tile.chip, tile.severity]);
  // The three normal tiles are not ranked by DEADLIEST, which counts only above severity 0.
  // Today's readings go first, HR before RR as in VITAL_TILES, and the saturation of 40 days ago
  // comes last.
  expect(tiles(born)).toEqual([
    ['Temp', 2],
    ['HR', 0],
    ['RR', 0],
    ['SpO₂', 0],
  ]);
  const old = urgentTilesOf(vitalsSnapshotOf({ latestVitals }), born).at(-1)!;
  expect(old.day).toBe(formatDay(hoursAgo(24 * 40), 'short'));
  // In the present stay it still counts, however long that lasts.
  expect(tiles({ ...born, stayBegan: hoursAgo(24 * 50) })).toContainEqual(['SpO₂', 2]);
  // Without a birth date the same 148 bpm is critical, as the table above has it from 131 on.
  expect(tiles({})).toContainEqual(['HR', 2]);
});

test('plain numbers keep the time that stands beside them', () => {
  const [now, before] = ['2026-03-05T20:07:00Z', '2026-03-05T03:44:00Z'];
  const row = { systolicBP: 110, heartRate: 150, spo2: 97, recordedAt: now, measuredAt: { bp: before } };
  // A time given for one series wins over the row's recordedAt, which only fills in for the series
  // without their own.
  expect(latestVitals(row)?.measuredAt).toEqual({ bp: before, heartRate: now, spo2: now });
});

// Each row is one shape that must be understood. The list gives its last entry, 112; 7 mmol/L
// becomes 126 mg/dL; the text "0" is an empty field. The breathing record names its type, so its
// rate of 18 is never taken for a heart rate.
test.each<[string, unknown, VitalKey, number | null]>([
  ['a summary', { clinicalSummary: { latestVitals: { heartRate: { rate: 72 } } } }, 'heartRate', 72],
  ['a visit', { _id: 'v', vitals: { systolicBP: 118, diastolicBP: 76 } }, 'bpDia', 76],
  ['a text of two pressures', { bp: '140/90' }, 'bpSys', 140],
  ['the newest of a list', { glucose: [{ level: 90 }, { level: 112 }] }, 'sugar', 112],
  ['stored JSON', { vitals: '{"temperature":{"value":"98.6","unit":"F"}}' }, 'temp', 37],
  ['a typed reading', { type: 'bp', value: { systolic: 128, diastolic: 82 } }, 'bpSys', 128],
  ['a row of the server', { kind: 'oxygen-saturation', value: 97, saturation: 97 }, 'spo2', 97],
  ['a meter in mmol/L', { glucose: { level: 7, unit: 'mmol/L' } }, 'sugar', 126],
  ['an empty form field', { heartRate: '0' }, 'heartRate', null],
  ['a breathing rate', { type: 'respiration', rate: 18, value: 18 }, 'heartRate', null],
  ['nothing', null, 'temp', null],
])('reads %s', (_, record, key, value) => {
  expect(readVitalValue(record, key)).toBe(value);
});

test('a reading says how and when it was taken', () => {
  const row = { recordedAt: '2026-03-01T08:00:00Z', glucose: { level: 120, testType: 'fasting' } };
  // The reading has no time of its own, so the row's is used; with no unit named anywhere, the
  // unit is an empty string.
  expect(readVital(row, 'sugar')).toEqual({
    value: 120,
    unit: '',
    measurementType: 'fasting',
    recordedAt: row.recordedAt,
  });
});

test('history rows take the shape that charts draw', () => {
  const at = { recordedAt: '2026-03-01T08:00:00Z' };
  const rows = [{ ...at, value: '120/80', systolic: 120, diastolic: 80, recordedByName: 'Ada' }, null];
  // The null row is dropped, and so is the joined text "120/80", since the two numbers already say
  // it.
  expect(normaliseVitalHistory(rows, 'bp')).toEqual([
    { ...at, bloodPressure: { systolic: 120, diastolic: 80 }, recordedByName: 'Ada' },
  ]);
  expect(normaliseVitalHistory([{ ...at, rate: 18 }], 'respiration')).toEqual([
    { ...at, respiratoryRate: { rate: 18 } },
  ]);
  expect([normaliseVitalHistory(rows, 'mood'), normaliseVitalHistory({}, 'bp')]).toEqual([[], []]);
});

test('the laboratory’s sugar, which only the summary knows, stays until the ward has measured a later one', () => {
  const history = { glucose: [{ value: 108, recordedAt: '2026-03-02T08:00:00Z' }] };
  const newest = (level: number, recordedAt: string) =>
    latestVitals({ glucose: { level, recordedAt, testType: 'laboratory' } }, history);
  expect(newest(38, '2026-03-02T11:00:00Z')).toMatchObject({ glucose: 38, glucoseType: 'laboratory' });
  // When the ward's value wins, the word "laboratory" must go too, or it would describe a
  // measurement it does not belong to.
  expect(newest(38, '2026-03-02T07:00:00Z')).toMatchObject({ glucose: 108, glucoseType: undefined });
  // Some summaries date all their values by the newest one.
  expect(newest(108, '2026-03-02T11:00:00Z')?.measuredAt?.sugar).toBe('2026-03-02T08:00:00Z');
});

test('the latest vitals: history over summary, the first page for what both lack, in shown units', () => {
  const summary = {
    data: { clinicalSummary: { latestVitals: { heartRate: 70, systolicBP: 150, diastolicBP: 95 } } },
  };
  const history = {
    data: {
      temperature: [
        { value: 101.3, unit: 'F', recordedAt: '2026-03-02T08:00:00Z' },
        { value: 97.7, unit: 'F', recordedAt: '2026-03-01T08:00:00Z' },
      ],
      bloodPressure: [{ systolic: 122, recordedAt: '2026-03-02T09:00:00Z' }],
      height: [{ value: 170, unit: 'cm', recordedAt: '2026-01-02T09:00:00Z' }],
    },
  };
  const page = { data: { records: [{ oxygenSaturation: 97, heartRate: 99 }, { oxygenSaturation: 91 }] } };
  // Heart rate 70 comes from the summary, so the page's 99 is ignored; saturation is in neither,
  // so the page's first record gives 97. 101.3 °F is shown as 38.5 °C. Heart rate and saturation
  // carry no time and are missing from measuredAt.
  const latest = latestVitals(summary, history, page);
  // The diastolic 95 belongs to another measurement than the systolic 122.
  expect(latest).toEqual({
    heartRate: 70,
    systolicBP: 122,
    diastolicBP: undefined,
    temperature: 38.5,
    oxygenSaturation: 97,
    height: 170,
    heightUnit: 'cm',
    recordedAt: '2026-03-02T09:00:00Z',
    measuredAt: {
      temp: '2026-03-02T08:00:00Z',
      bp: '2026-03-02T09:00:00Z',
      height: '2026-01-02T09:00:00Z',
    },
  });
  expect(latestVitals({ data: { clinicalSummary: {} } }, undefined, [])).toBeNull();
  expect(vitalsSnapshotOf({ vitals: { temperature: 38.5, bp: '120/80' } })).toMatchObject({
    bp: '120/80',
    temp: '38.5 C',
  });
});
