/*
 * Checks how newborn readings are judged, worded, sorted and merged with readings still waiting to
 * be sent. Most tests build a stay with nicuAdmissionOf and pass it to the function under test;
 * the last one writes through registryService while the server is down. Ages and due times are
 * reckoned from the present, so most dates are offsets from Date.now(), and a fixed January date
 * serves as a reading long past.
 */
import { expect, test } from 'vitest';
import { registryService } from '#areas/registries/services/registryService';
import { checkMeasure, enteredMeasures } from '#core/clinical/measureRules';
import { startWork } from '#ui/testing/startWork';
import { nicuAdmissionOf } from '../services/nicuAdmission';
import { nicuVitalsDue } from '../services/nicuRules';
import { notedIn } from './historyTexts';
import { byNeed, nicuValues, nicuVitalFields, shownNicuValues, withWaitingReadings } from './nicuVitals';

test('a newborn’s heart is judged as one', () => {
  // The same 140 bpm at 2 days and at 14,000 days, about 38 years. Index 0 is the heart rate, the
  // first of the fields.
  const states = [2, 14_000].map(ageDays => checkMeasure(nicuVitalFields(ageDays)[0]!, '140').state);
  expect(states).toEqual(['fine', 'unusual']);
});

test('the usual pressure of a small baby is no alarm', () => {
  const born = { dateOfBirth: new Date(Date.now() - 2 * 86_400_000).toISOString() };
  const critical = (weightGrams: number, systolicBp = 48) =>
    nicuValues(nicuAdmissionOf({ patient: born, latestVitals: { systolicBp, weightGrams } })).some(
      ({ isCritical }) => isCritical,
    );
  // One pressure, 48 mmHg, at three weights: the weight in the reading is turned into kilograms
  // and shifts the limit, so 48 is critical only for the baby of 3100 g.
  expect([880, 1800, 3100].map(grams => critical(grams))).toEqual([false, false, true]);
  // The limit is lowered for a small baby, not dropped: at 1800 g, 48 passes and 44 does not.
  expect(critical(1800, 44)).toBe(true);
});

test('a low sugar stands in the list of the unit, beside the heart and the oxygen', () => {
  const patient = { dateOfBirth: new Date(Date.now() - 3_600_000).toISOString() };
  const latestVitals = { heartRateBpm: 140, temperatureCelsius: 36.9, bloodGlucoseMmol: 1.4 };
  const shown = shownNicuValues(nicuAdmissionOf({ patient, latestVitals }));
  // The temperature is usual and not among the values that are always shown, so it is left out.
  // The sugar comes before the heart rate because unusual values rank higher.
  expect(shown.map(({ text }) => text)).toEqual(['Blood Glucose 1.4 mmol/L ↓', 'Heart Rate 140 bpm']);
});

test('a meter that shows LO alarms, also on the first day, and the record says what it showed', () => {
  const fields = nicuVitalFields(1);
  const sugar = fields.find(({ key }) => key === 'bloodGlucoseMmol')!;
  // The word is turned into a number in mg/dL, divided by 18.016 and rounded to one decimal, which
  // gives 0.6 mmol/L.
  expect(checkMeasure(sugar, 'LO')).toMatchObject({ value: 0.6, tone: 'critical' });
  // Small letters count too, and what the meter showed is put before the typed note instead of
  // replacing it.
  expect(enteredMeasures(fields, { bloodGlucoseMmol: 'lo', notes: 'Pale' })).toEqual({
    bloodGlucoseMmol: 0.6,
    notes: expect.stringMatching(/showed LO\. Pale$/),
  });
});

test('a weight that changed places with a twin’s is asked back, and saved all the same', () => {
  const at = new Date(Date.now() - 2 * 86_400_000).toISOString();
  // The former weight is in kilograms, while the entries below are in grams.
  const weight = nicuVitalFields(6, { value: 1.45, at }).find(({ key }) => key === 'weightGrams')!;
  // 2450 g lies within the hard range of 200 to 8000 g and is only questioned, being 1 kg more
  // after two days; 14300 g lies outside and is refused.
  expect(['1430', '2450', '14300'].map(text => checkMeasure(weight, text).state)).toEqual([
    ...['fine', 'unusual', 'refused'],
  ]);
  expect(checkMeasure(weight, '2450')).toMatchObject({ message: expect.stringContaining('1450 g') });
});

test('the notes of the unit tell of the oxygen whenever it was changed', () => {
  const at = (hour: number, more: object) => ({ recordedAt: `2026-03-01T0${hour}:00:00Z`, ...more });
  // Given newest first, yet compared oldest first: 40 at two o'clock makes a line, 40 at three
  // none, 25 at four joins its note, and five o'clock has neither oxygen nor note.
  const readings = [
    at(5, { heartRateBpm: 140 }),
    at(4, { fio2Percent: 25, notes: 'Calmer' }),
    at(3, { fio2Percent: 40 }),
    at(2, { fio2Percent: 40 }),
  ];
  expect(notedIn(readings).map(({ text }) => text)).toEqual(['FiO₂ 25 % · Calmer', 'FiO₂ 40 %']);
});

test('a baby with critical values stands first, in red, also when somebody has just been there', () => {
  const born = { dateOfBirth: new Date(Date.now() - 20 * 86_400_000).toISOString() };
  // The given vitals are spread last, so a stay can replace the present time with its own
  // recordedAt.
  const stay = (_id: string, latestVitals: object) =>
    nicuAdmissionOf({
      _id,
      patient: born,
      latestVitals: { recordedAt: new Date().toISOString(), ...latestVitals },
    });
  const ill = stay('ill', { heartRateBpm: 60, oxygenSaturationPercent: 97, bloodGlucoseMmol: 1 });
  // Critical values move ahead of SpO₂, which comes before the sugar in the field list; equals
  // keep their field order.
  expect(nicuValues(ill).map(({ text, isCritical }) => [text, isCritical])).toEqual([
    ['Heart Rate 60 bpm ↓', true],
    ['Blood Glucose 1 mmol/L ↓', true],
    ['SpO₂ 97 %', false],
  ]);
  const late = stay('late', { recordedAt: '2026-01-01T08:00:00Z' });
  const well = stay('well', { heartRateBpm: 140 });
  // Nothing was measured yet, and the laboratory calls.
  const called = { ...stay('called', {}), criticalResults: ['Bilirubin 380 µmol/L'] };
  const sooner = stay('sooner', { recordedAt: new Date(Date.now() - 3_600_000).toISOString() });
  const worrying = { ...well, _id: 'worrying', judged: 'warning' as const };
  const order = byNeed([well, sooner, worrying, late, called, ill]);
  // The ranks are -2 for two critical values, -1 for the laboratory's call, 0 for overdue and 2.5
  // for a warning that is not yet due. The last two share rank 3, and the earlier due time
  // decides.
  expect(order.map(({ _id }) => _id)).toEqual(['ill', 'called', 'late', 'worrying', 'sooner', 'well']);
});

test('a reading that waits on this device counts: the baby is not due again at once', async () => {
  const { world } = await startWork('nurse', { sample: false });
  // With the server down the reading stays among the waiting writes, where withWaitingReadings
  // looks for it.
  await world.fail({ server: 'ehr', mode: 'down' });
  const recordedAt = new Date().toISOString();
  await registryService.addNicuVitals('n1', { heartRateBpm: 140, recordedAt });
  const old = { latestVitals: { recordedAt: '2026-01-01T08:00:00.000Z' } };
  expect(await withWaitingReadings([nicuAdmissionOf({ _id: 'n1', latestVitals: null })])).toMatchObject([
    { latestVitals: { recordedAt } },
  ]);
  // Both stays carry the old January reading, but the waiting one belongs to n1, so n2 stays
  // overdue.
  const stays = await withWaitingReadings(['n1', 'n2'].map(_id => nicuAdmissionOf({ _id, ...old })));
  expect(stays.map(stay => nicuVitalsDue(stay).state)).toEqual(['ok', 'overdue']);
  // What a colleague has measured since then counts more.
  const later = nicuAdmissionOf({
    _id: 'n1',
    latestVitals: { recordedAt: new Date(Date.now() + 60_000).toISOString() },
  });
  // The server's reading is a minute newer than the waiting one, so the stay comes back unchanged.
  expect(await withWaitingReadings([later])).toEqual([later]);
});
