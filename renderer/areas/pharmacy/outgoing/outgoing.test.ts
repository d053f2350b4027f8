import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { checkReading, coldChainReadingOf, readingBody } from './coldChainRules';
import { excursionOf } from './excursions';
import { atRisk, expiryAlertOf, horizonOf } from './expiryRules';
import { exposureCsv, exposureFileName } from './recallRules';

test('whom to call is written so that no spreadsheet runs a name', () => {
  const patients = [
    {
      patientName: '=SUM(A1)',
      patientId: 'MRN1',
      batchNumber: 'B"1"',
      quantityDispensed: 0,
      orderId: 'RX-1',
    },
    { patientName: 'Mary Kila', source: 'immunization', batchNumber: 'B2', quantityDispensed: 1 },
    { patientName: 'Ben Tau', orderId: 'RX-2', batchNumber: 'B2', quantityDispensed: 30, isWaiting: true },
  ];
  expect(exposureCsv(patients).split('\n')).toEqual([
    '"Patient","Patient ID","Batch","Quantity","Dispensed","Order"',
    `"'=SUM(A1)","MRN1","B""1""","0","","RX-1"`,
    '"Mary Kila","","B2","1","","Vaccine dose"',
    '"Ben Tau","","B2","30","not collected yet: keep it here","RX-2"',
  ]);
  expect(exposureFileName({}, '2026-03-01')).toBe('recall-exposure-drug-2026-03-01.csv');
});

test.each([
  [{ minTemp: 2, maxTemp: 8 }, false],
  [{ minTemp: 1.9, maxTemp: 5 }, true],
  [{ min: '3', maximumTemp: '8.1' }, true],
  [{ maxTemp: 12 }, false],
  [{ minTemp: 4, maxTemp: 10, excursion: false }, false],
  [{ minTemp: 4, maxTemp: 5, excursion: true }, true],
])('reading %j: an excursion is %s', (log, isExcursion) => {
  expect(coldChainReadingOf(log).isExcursion).toBe(isExcursion);
});

test('a reading says where and what is stored, and reads it back', () => {
  const medicine = { key: '1', medicineId: '', drugCode: '', unit: '', expiryDate: '', batchNumber: '' };
  const medicines = [
    { ...medicine, medicineName: 'Insulin' },
    { ...medicine, medicineName: 'Oxytocin', batchNumber: 'OX1' },
  ];
  const form = {
    deviceId: ' Fridge ',
    location: '',
    minTemp: 3 as const,
    maxTemp: 5 as const,
    notes: 'Door',
    medicines,
  };
  const body = readingBody(form);
  expect(body).toMatchObject({
    location: 'Fridge',
    notes: 'Door | Stored medicines: Insulin, Oxytocin (OX1)',
  });
  const stored = coldChainReadingOf({ ...body, recordedBy: 'a1-b2' });
  expect([stored.medicines, stored.notes, stored.recorder]).toEqual(['Insulin, Oxytocin (OX1)', 'Door', '']);
  expect(checkReading({ ...form, minTemp: 9 })).toHaveProperty('minTemp');
});

test('each batch stands in one horizon, and its value is at risk only where both figures are known', () => {
  const horizons = [-1, 0, 30, 31, 61, 180].map(days => horizonOf(days)?.key);
  expect(horizons).toEqual(['expired', 'month', 'month', 'two-months', 'three-months', 'half-year']);
  const nested = { stockInventory: { medicineName: 'Aspirin', costPrice: 2 }, quantity: 3, expiry: today() };
  const alert = expiryAlertOf(nested);
  expect([alert.medicineName, alert.days, atRisk(alert)]).toEqual(['Aspirin', 0, 6]);
  expect(atRisk(expiryAlertOf({ quantity: 0, price: 5, expiryDate: addDays(today(), 9) }))).toBe(0);
});

test('a batch that lay in a fridge that was too cold is known by its number', () => {
  const reading = { recordedAt: '2026-12-31T03:00:00', minTemp: -6, maxTemp: 4 };
  const readings = [
    coldChainReadingOf({ ...reading, notes: 'Door open | Stored medicines: Insulin biphasic (INBE701)' }),
  ];
  expect(excursionOf(readings, 'inbe701 ')).toMatch(/^Fridge was at −6 °C, 31\sDec\s2026$/);
  expect([excursionOf(readings, 'INBE7'), excursionOf(readings, '')]).toEqual(['', '']);
});
