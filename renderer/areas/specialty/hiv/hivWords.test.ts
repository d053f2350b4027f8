import { expect, test } from 'vitest';
import { addDays } from '#core/kit/dates';
import type { HivClientRecord } from '../services/hivRecords';
import {
  besideTbTreatment,
  dispensedFor,
  dispensingHint,
  ladderStep,
  newHivVisit,
  usualItems,
  withAnswer,
} from './hivWords';

const onArt = { status: 'on_art', regimenCode: 'TLD' } as HivClientRecord;
const visit = newHivVisit(onArt);

test('a new visit opens on the regimen of whoever is on treatment', () => {
  expect(visit.regimenCode).toBe('TLD');
  expect(newHivVisit({ ...onArt, status: 'stopped' }).regimenCode).toBeNull();
});

test('a sign of TB takes back "no signs", and no preventive therapy is sent then', () => {
  const change = withAnswer({ ...visit, tbStatus: 'no_signs' }, { tbSymptoms: ['cough'] });
  expect(change.tbStatus).toBe('presumptive');
  expect(withAnswer(visit, { tbSymptoms: ['cough'] })).not.toHaveProperty('tbStatus');
  const summary = { ctxActive: true, tpt: 'in_progress' };
  expect(usualItems(summary, visit)).toEqual(['art', 'ctx', 'tpt']);
  expect(usualItems(summary, { ...visit, tbSymptoms: ['cough'] })).toEqual(['art', 'ctx']);
});

test.each([
  ['on_treatment', 'tenofovir-lamivudine-dolutegravir', [expect.stringContaining('twice a day')]],
  ['on_treatment', 'lopinavir-ritonavir', [expect.stringContaining('another regimen')]],
  ['on_treatment', 'co-trimoxazole', []],
  ['presumptive', 'tenofovir-lamivudine-dolutegravir', []],
])('with TB %s, %s needs its own advice', (tbStatus, name, expected) =>
  expect(besideTbTreatment({ tbStatus }, [name])).toEqual(expected),
);

test('who is not pregnant has no date of delivery, and a visit always has a type', () => {
  expect(withAnswer(visit, { pregnant: false })).toEqual({ pregnant: false, edd: null });
  expect(withAnswer(visit, { visitType: null })).toEqual({ visitType: 'clinical' });
});

test('days dispensed plan the next appointment by the calendar', () => {
  expect(addDays('2027-01-31', 90)).toBe('2027-05-01');
  expect(dispensedFor({ ...visit, visitDate: '2027-01-31' }, 90)).toEqual({
    daysDispensed: 90,
    nextAppointment: '2027-05-01',
  });
  expect(dispensedFor({ ...visit, visitDate: null }, 60)).toEqual({ daysDispensed: 60 });
});

test('the reasons against several months read on, abbreviations as they are', () =>
  expect(
    dispensingHint({ eligible: false, reasons: ['Viral load not suppressed', 'TB screen positive'] }),
  ).toBe('Monthly dispensing for now: viral load not suppressed, TB screen positive.'));

test.each([
  ['suspected_failure', 'low_level', 'Suspected failure'],
  ['routine', 'low_level', 'Low-level'],
  ['first_due', undefined, undefined],
])('after %s with %s the ladder stands at %s', (action, category, label) =>
  expect(ladderStep({ action, last: category ? ({ category } as never) : undefined })?.label).toBe(label),
);
