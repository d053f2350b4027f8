import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import type { Fields } from '#core/kit/answers';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { loadPatientQuickView, patientIdOfRow } from './loadPatientQuickView';
import { buildQuickView } from './quickViewRecord';
import { formatDisplayText, formatGenderLabel, formatPhoneWithCountryCode } from './quickViewTexts';
import { formatVitalsSummary } from './vitalsSummary';

test.each([
  [null, 'N/A'],
  ['', 'N/A'],
  [0, '0'],
  [[{ allergen: 'Penicillin' }, '', { substance: 'Latex' }], 'Penicillin, Latex'],
  [{ label: 'Ward 3' }, 'Ward 3'],
  [{ code: 7 }, '{"code":7}'],
])('%j reads %j', (value, text) => expect(formatDisplayText(value)).toBe(text));

test.each([
  ['F', 'Female'],
  [' male', 'Male'],
  ['oTHER', 'Other'],
  ['--', 'Unknown'],
])('gender %j reads %j', (value, text) => expect(formatGenderLabel(value)).toBe(text));

test.each([
  ['675 7000 1234', '+675', '+675 70001234'],
  ['7000 1234', '', '7000 1234'],
  ['9123456789', '+91', '+91 9123456789'],
  ['N/A', '+675', ''],
])('phone %j with code %j reads %j', (phone, code, text) =>
  expect(formatPhoneWithCountryCode(phone, code)).toBe(text),
);

const pressures = [
  { systolic: 150, diastolic: 95, recordedAt: '2026-01-01T08:00:00Z' },
  { systolic: 128, recordedAt: '2026-01-02T08:00:00Z' },
];
test.each([
  [{}, undefined, 'BP — · HR — · Temp — · SpO₂ —'],
  ['BP 120/80, as told by phone', { heartRate: [{ value: 80 }] }, 'BP 120/80, as told by phone'],
  [
    { systolicBP: 131, diastolicBP: 82 },
    { bloodPressure: pressures },
    'BP 128/– (2 Jan 2026) · HR — · Temp — · SpO₂ —',
  ],
  [{ systolicBP: 131, diastolicBP: 82 }, {}, 'BP 131/82 · HR — · Temp — · SpO₂ —'],
  [
    { temperature: { value: 98.6, unit: 'F' }, glucose: 6.1, glucoseUnit: 'mmol/L', respiratoryRate: '16' },
    { heartRate: [{ rate: 72 }] },
    'Sugar 110\u00a0mg/dL · BP — · HR 72 · Temp 37\u00a0°C · SpO₂ — · RR 16 bpm',
  ],
])('vitals %j with %j', (snapshot, history, line) =>
  expect(formatVitalsSummary(snapshot, history)).toBe(line),
);

const row: Fields = { id: 'p1', name: 'Anna Maria Smith', type: 'IPD' };

test('takes the place from the patient’s own admission, and never joins a bed to no ward', () => {
  const admissions = [
    { patientId: 'other', status: 'active', ward: 'Surgical Ward', bedNumber: 'S1' },
    { patientId: { _id: 'p1' }, status: 'discharged', ward: 'Maternity' },
    { patient: { id: 'p1' }, status: 'Admitted', ward: 'Medical Ward', bedNumber: 'M4' },
  ];
  expect(buildQuickView(row, 'p1', { admissions })).toMatchObject({ wardDisplay: 'M4 - Medical Ward' });
  const others = admissions.slice(0, 1);
  expect(buildQuickView(row, 'p1', { admissions: others })).toMatchObject({ ward: 'N/A', bed: '' });
  const patient = { bed: 'X9', ward: 'N/A' };
  expect(buildQuickView(row, 'p1', { patient })).toMatchObject({ wardDisplay: 'N/A', bed: 'X9' });
});

test('allocations only fill what the admission leaves open', () => {
  const admissions = [{ patientId: 'p1', status: 'active', ward: 'Medical Ward' }];
  const allocations = [
    { patientId: 'p1', status: 'released', bedNumber: 'OLD' },
    { patientId: 'p1', wardName: 'Elsewhere', bedId: { bedNumber: 'M7' } },
  ];
  expect(buildQuickView(row, 'p1', { admissions, allocations }).wardDisplay).toBe('M7 - Medical Ward');
});

test('whoever was discharged since the list was read is not shown in their former bed', () => {
  const old = { ...row, ward: 'Medical Ward', bed: 'M4' };
  expect(buildQuickView(old, 'p1', { admissions: [] })).toMatchObject({ wardDisplay: 'N/A', stayType: '' });
  // Without an answer the list is all that is known.
  expect(buildQuickView(old, 'p1', {})).toMatchObject({ wardDisplay: 'M4 - Medical Ward', stayType: 'IPD' });
  const others = Array.from({ length: 20 }, (_, at) => ({ patientId: `x${at}`, status: 'active' }));
  expect(buildQuickView(old, 'p1', { admissions: others }).ward).toBe('Medical Ward');
});

test('whoever has died is never shown as living, whichever source knows it', () => {
  const deceasedDate = '2026-03-01T10:00:00.000Z';
  for (const answers of [{ patient: { deceasedDate } }, { latest: { patient: { deceasedDate } } }])
    expect(buildQuickView(row, 'p1', answers)).toMatchObject({ deceasedDate });
  expect(buildQuickView(row, 'p1', { patient: { isDeceased: true } }).isDeceased).toBe(true);
});

test('a platform number is no record', () => {
  expect(patientIdOfRow({ patientId: 'VEL-100', _id: 'a1' }, 'patients')).toBe('a1');
  expect(patientIdOfRow({ patientId: 'p2', id: 'e1' }, 'patients')).toBe('p2');
  expect(patientIdOfRow({ patientId: 'p2', id: 'e1' }, 'dashboard')).toBe('e1');
});

let world: TestWorld;
beforeEach(async () => {
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  setAuthToken((await world.signIn('frontdesk')).token);
});

test('shows what can be loaded and says what could not', async () => {
  const patients = await world.records('ehr', 'patients');
  const stays = await world.records('ehr', 'encounters');
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.bedNumber)!;
  const { _id, name } = patients.find(each => each._id === stay.patientId)!;
  const opened = { id: _id, name, type: 'IPD' };
  const record = await loadPatientQuickView(opened, 'patients');
  expect(record).toMatchObject({ name, notLoaded: [], wardDisplay: `${stay.bedNumber} - ${stay.ward}` });
  expect(record.vitals).toMatch(/^Sugar|^BP \d+\/\d+/);

  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/with-diagnoses' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/medications' });
  const partial = await loadPatientQuickView(opened, 'dashboard');
  expect(partial.notLoaded).toEqual(['patient', 'orders']);
  expect(partial.name).toBe(name);
});

test('a medicine that two orders name stands there once', () => {
  const orders = ['Paracetamol', 'amoxicillin', 'paracetamol'].map(medicationName => ({
    medicationName,
    status: 'active',
  }));
  expect(buildQuickView(row, 'p1', { orders }).medications).toBe('Paracetamol, amoxicillin');
});
