import { expect, test } from 'vitest';
import { Sample, sampleRows } from '#servers/kit/sample';
import { labResults, readings } from '#servers/sample/care';
import { type Encounter, encounters } from '#servers/sample/encounters';
import { patientNotes } from '#servers/sample/notes';
import { patients } from '#servers/sample/patients';
import { treatments } from '#servers/sample/requests';
import { soFar } from '#servers/sample/soFar';
import { accounts, staff } from '#servers/sample/staff';

test('the sample hospital has no past that is still to come', () => {
  const kept = { accounts, staff, patients, encounters };
  for (const [table, make] of Object.entries(kept)) sampleRows(`ehr/${table}`, make);
  const sample = Sample.of('small');
  const past: [what: string, rows: readonly object[], field: string][] = [
    ['stays', sample.rows('ehr/encounters'), 'startedAt'],
    ['readings', readings(sample), 'recordedAt'],
    ['notes', patientNotes(sample), 'createdAt'],
    ['results', labResults(sample), 'resultedAt'],
    ['treatments', treatments(sample), 'dateTime'],
  ];
  const now = new Date().toISOString();
  for (const [what, rows, field] of past) {
    const times = rows.map(row => String((row as Record<string, unknown>)[field]));
    expect(times.length, what).toBeGreaterThan(0);
    expect(
      times.filter(time => time > now),
      what,
    ).toEqual([]);
  }
});

test('whoever is an inpatient of the sample lies in a bed', () => {
  const inpatients = Sample.of('small')
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.type === 'IPD' && each.status === 'active');
  expect(new Set(inpatients.map(each => each.bedId)).size).toBe(inpatients.length);
  expect(inpatients.every(each => each.bedId)).toBe(true);
});

test('early in the morning the plan of the day keeps its order, before now', () => {
  const at = (hour: number, minute = 0) => new Date(2026, 2, 5, hour, minute);
  const six = at(6).getTime();
  const planned = [at(5), at(8), at(8, 30), at(14)].map(time => soFar(time.toISOString(), six));
  expect(planned[0]).toBe(at(5).toISOString());
  expect(planned.slice(1)).toEqual(planned.slice(1).toSorted());
  expect(planned.every(time => Date.parse(time) <= six)).toBe(true);
});
