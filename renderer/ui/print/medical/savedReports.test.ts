/*
 * Checks that saved reports are read back for a patient, that failing kinds are reported by name,
 * and that a report without a known form can still be printed. The first test saves through the
 * service into a simulated world and then makes requests fail; the second needs no world.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { medicalReportsService } from '../services/medicalReportsService';
import { allFields, printedValue } from './medicalDocument';
import { listSavedReports, paperOf } from './savedReports';

test('reports of all kinds are found again; a kind that could not be read is named, not missing', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', facilityId, isActive: true }]);
  const report = { summary: '', formData: { finalDiagnosis: 'Pneumonia' } };
  await medicalReportsService.createFinal('p1', { ...report, title: 'Final' });
  await medicalReportsService.createMortality('p1', { ...report, title: 'Mortality' });

  const { reports, missing } = await listSavedReports('p1');
  expect(missing).toEqual([]);
  // Sorted by title, because the two are written right after one another and their order is not
  // the point here.
  expect(reports.map(each => each.title).sort()).toEqual(['Final', 'Mortality']);
  expect(reports[0]).toMatchObject({ status: 'draft', author: 'Daniel Okuk' });

  // One failing kind costs only itself: both saved reports still come back.
  await world.fail({ mode: 'status', status: 500, path: 'trauma-reports' });
  expect(await listSavedReports('p1')).toMatchObject({ reports: [{}, {}], missing: ['Trauma reports'] });
  // Now every kind fails, and an empty list would look like a patient without reports, so the
  // whole call must fail.
  await world.fail({ mode: 'status', status: 500, path: 'reports' });
  await expect(listSavedReports('p1')).rejects.toThrow();
});

test('a report without a form of its own says all that was saved, in words', () => {
  // One value for each way of guessing a kind: a date with a time, a yes, and a list.
  const values = { timeOfDeath: '2026-12-30T10:00', autopsyAsked: true, findings: ['Sepsis', 'Burns'] };
  const said = allFields(paperOf('Mortality report', values)).map(field => [
    field.label,
    printedValue(field, values[field.name as keyof typeof values]),
  ]);
  expect(said).toEqual([
    ['Time of death', '30 December 2026, 10:00'],
    ['Autopsy asked', 'Yes'],
    ['Findings', 'Sepsis, Burns'],
  ]);
});
