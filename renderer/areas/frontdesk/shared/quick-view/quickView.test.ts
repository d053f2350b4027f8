import { beforeEach, expect, test } from 'vitest';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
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
  { systolic: 150, diastolic: 95, recordedAt: '2026-01-01T08:00:00' },
  { systolic: 128, recordedAt: '2026-01-02T08:00:00' },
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

test('a platform number is no record', () => {
  expect(patientIdOfRow({ patientId: 'VEL-100', _id: 'a1' }, 'patients')).toBe('a1');
  expect(patientIdOfRow({ patientId: 'p2', id: 'e1' }, 'patients')).toBe('p2');
  expect(patientIdOfRow({ patientId: 'p2', id: 'e1' }, 'dashboard')).toBe('e1');
});

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('frontdesk'));
});

test('shows what can be loaded and says what could not', async () => {
  const stays = await world.records('ehr', 'encounters');
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.bedNumber)!;
  const { patientId, facilityId } = stay;
  await world.put('ehr', 'conditions', [{ _id: 'gout', patientId, facilityId, condition: 'Gout' }]);
  const record = await loadPatientQuickView(stay.patientId as string);
  expect(record).toMatchObject({ diagnosis: stay.diagnosis, notLoaded: [] });
  expect(record.chronicConditions).toContain('Gout');
  expect(record.vitals).toMatch(/^Sugar|^BP \d+\/\d+/);

  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/with-diagnoses' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/medications' });
  expect(await loadPatientQuickView(stay.patientId as string)).toMatchObject({
    diagnosis: stay.diagnosis,
    notLoaded: ['patient', 'orders'],
  });
});

test('a medicine that two orders name stands there once, and one that was stopped among the past ones', () => {
  const orders = ['Paracetamol', 'amoxicillin', 'paracetamol'].map(medicationName =>
    medicationOrderOf({ medicationName, status: 'active' }),
  );
  const stopped = medicationOrderOf({ medicationName: 'warfarin', status: 'discontinued' });
  expect(buildQuickView({ orders: [...orders, stopped] })).toMatchObject({
    medications: 'Paracetamol, amoxicillin',
    pastMedications: 'warfarin',
  });
  expect(buildQuickView({ orders: [stopped] }).medications).toBe('None current');
});
