import { expect, test } from 'vitest';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { startWork } from '#ui/testing/startWork';
import { patientService } from '../services/patientService';
import { loadNotes, loadVisits } from './chartReads';

test('what doctors write on the continuation sheet stands among the notes, and notes that failed are not "none"', async () => {
  const { world } = await startWork('doctor');
  const patientId = (await patientService.getAll({ limit: 1 })).rows[0]!._id;

  const entry = { content: 'Less breathless', authorDesignation: 'Physician' };
  await clinicalFormsService.addEntry('CONTINUATION_SHEET', { patientId, ...entry });
  const { rows, isPartial } = await loadNotes(patientId);
  expect(rows[0]).toMatchObject({
    note: 'Less breathless',
    authorName: expect.stringContaining('Daniel Okuk · continuation sheet'),
  });
  expect(isPartial).toBe(false);

  // Another server keeps what nurses write among the chart's entries alone.
  await world.put('ehr', 'patient-notes', [{ note: 'Slept well', entryType: 'nursing_note', patientId }]);
  await world.fail({ mode: 'status', status: 404, path: `/patients/${patientId}/notes` });
  expect((await loadNotes(patientId)).rows).toContainEqual(expect.objectContaining({ note: 'Slept well' }));
  await world.failOnly({ mode: 'status', status: 500, path: '/notes' });
  await expect(loadNotes(patientId)).rejects.toMatchObject({ status: 500 });
});

test('without a connection nobody hears "none" of visits or operations that this device never had', async () => {
  const { world } = await startWork('doctor');
  const { _id, lastName } = (await patientService.getAll({ limit: 1 })).rows[0]!;
  await world.fail({ server: 'ehr', mode: 'down' });
  await expect(loadVisits(_id, lastName)).rejects.toMatchObject({ isOffline: true });
  await expect(operatingTheatresService.getBookingsOfPatient(_id)).rejects.toMatchObject({ isOffline: true });
});
