import { expect, onTestFinished, test } from 'vitest';
import { patientOf } from '#areas/patients/services/patient';
import { followHospital } from '#core/kit/dates';
import {
  bloodText,
  byUrgency,
  dangersOf,
  lateEntryOf,
  questionOf,
  runningOf,
  stateOf,
  stepsOf,
} from './transfusionRules';

test.each([
  [{}, 'issued', ['start', 'return', 'reaction']],
  [
    { status: 'ISSUED', transfusionStartedAt: '2026-03-05T08:00:00Z' },
    'in-progress',
    ['complete', 'reaction'],
  ],
  [{ status: 'transfused', transfusionStartedAt: '2026-03-05T08:00:00Z' }, 'transfused', ['reaction']],
  [{ status: 'quarantined' }, 'quarantined', ['reaction']],
])('%o is %s', (record, state, steps) => {
  expect([stateOf(record), stepsOf(record)]).toEqual([state, steps]);
});

test('a question names the unit and the patient', () => {
  const record = {
    transfusionRequest: { patientNameSnapshot: 'Mary Kila' },
    bloodUnit: { unitNumber: 'BU-1' },
  };
  expect(questionOf('start', record)).toBe('Start transfusing unit BU\u20111 for Mary Kila?');
  expect(questionOf('start', {})).toBe('Start transfusing this unit?');
  const blood = { bloodUnit: { bloodGroup: 'O_NEG', component: 'packed_red_cells' } };
  expect(bloodText(blood, 'A+')).toBe('Unit: O- Packed Red Cells · Patient: A+');
  expect(bloodText(blood, undefined)).toMatch(/Patient: blood group not recorded$/);
});

const NOW = new Date(2026, 2, 5, 12).getTime();
const hoursAgo = (hours: number) => new Date(NOW - hours * 3_600_000).toISOString();
const bag = (unit: object) => ({
  status: 'issued',
  issuedAt: hoursAgo(0.2),
  transfusionRequest: { patientId: 'p1' },
  bloodUnit: { bloodGroup: 'O_POS', component: 'packed_red_cells', expiryDate: '2026-03-05', ...unit },
});

test('her own patients’ blood stands first, and what is over last', () => {
  const unit = (_id: string, patientId: string, more: object = {}) => ({
    _id,
    status: 'issued',
    issuedAt: hoursAgo(1),
    transfusionRequest: { patientId },
    ...more,
  });
  const running = { transfusionStartedAt: hoursAgo(0.5) };
  const units = [
    unit('over', 'own', { status: 'transfused' }),
    unit('runs elsewhere', 'other', running),
    unit('waits', 'own'),
    unit('runs', 'own', running),
  ];
  const order = (own?: ReadonlySet<string>) => byUrgency(units, own).map(({ _id }) => _id);
  expect(order(new Set(['own']))).toEqual(['runs', 'waits', 'runs elsewhere', 'over']);
  expect(order()).toEqual(['runs elsewhere', 'runs', 'waits', 'over']);
});

test('what speaks against beginning with a unit is said', () => {
  const own = bag({});
  const patient = patientOf({
    _id: 'p',
    dateOfBirth: '1990-05-01',
    gender: 'female',
    mrn: '1',
    bloodGroup: 'O+',
  });
  expect(dangersOf(own, patient, [own], NOW)).toEqual([]);
  expect(dangersOf(own, patientOf({ _id: 'p' }), [own], NOW)).toEqual([
    expect.stringContaining('could not be read'),
  ]);
  expect(dangersOf(bag({ bloodGroup: 'A_POS' }), patient, [], NOW)).toEqual([
    "This blood does not go with the patient's own: A+ for O+.",
  ]);
  const late = { ...bag({ expiryDate: '2026-03-04' }), issuedAt: hoursAgo(3.5) };
  const refused = { ...bag({ unitNumber: 'BU-1' }), adverseReactionNotes: 'Fever' };
  const first = { ...bag({ unitNumber: 'BU-2' }), transfusionStartedAt: hoursAgo(1) };
  expect(dangersOf(late, { ...patient, bloodGroup: '' }, [late, refused, first], NOW)).toEqual([
    'It expired on 4 Mar 2026.',
    'It left the blood bank 3 h 30 min ago.',
    'BU-2 is still running.',
    'The patient did not tolerate BU-1: Fever',
  ]);
});

test('blood expires with the day of the hospital, on every computer', () => {
  followHospital(moment => new Date(moment.getTime() + 24 * 3_600_000));
  onTestFinished(() => followHospital(moment => moment));
  expect(dangersOf(bag({}), undefined, [], NOW)).toContain('It expired on 5 Mar 2026.');
});

test('a unit runs for four hours at most', () => {
  const running = (hours: number) => runningOf({ ...bag({}), transfusionStartedAt: hoursAgo(hours) }, NOW);
  expect([running(1)?.isLong, running(4.5)]).toEqual([
    false,
    { text: 'Running for 4 h 30 min', isLong: true },
  ]);
  expect(runningOf(bag({}), NOW)).toBeUndefined();
});

test('what was pressed without a connection says when it was, and when the server heard', () => {
  const record = { ...bag({}), transfusionStartedAt: hoursAgo(1) };
  expect(lateEntryOf(record, { start: hoursAgo(4) })).toBe('Started 08:00, on record 11:00');
  expect(lateEntryOf(record, { start: hoursAgo(1.01) })).toBe('');
  expect(runningOf(record, NOW, hoursAgo(4.5))?.isLong).toBe(true);
});
