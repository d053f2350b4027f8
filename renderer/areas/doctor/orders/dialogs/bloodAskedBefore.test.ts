/*
 * Looks up earlier blood requests in a started test world, at work as a doctor. The patient is one
 * who lives and has no request yet, so that what the look-up tells comes from this test alone. A
 * request issued years ago must stay silent, and a new one sent through the blood bank service
 * must be told of.
 */
import { expect, test } from 'vitest';
import { bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { startWork } from '#ui/testing/startWork';
import { bloodAskedBefore } from './bloodAskedBefore';
import { toTransfusionRequest } from './transfusionRequest';

test('blood that a colleague has asked for, and nobody has given yet, is not asked for again by a slip', async () => {
  const { world, facilityId } = await startWork('doctor');
  const asked = (await world.records('ehr', 'blood-bank/transfusion-requests')).map(each => each.patientId);
  const patient = (await world.records('ehr', 'patients')).find(
    ({ _id, isDeceased }) => !isDeceased && !asked.includes(_id),
  )!;
  // Given long ago.
  const given = {
    componentRequired: 'packed_red_cells',
    status: 'issued',
    createdAt: '2020-01-02T08:00:00Z',
  };
  await world.put('ehr', 'blood-bank/transfusion-requests', [
    { ...given, _id: 'given', patientId: patient._id, facilityId },
  ]);
  // Issued blood counts for one day after the request was made, so 2020 gives nothing.
  expect(await bloodAskedBefore(patient._id, 'Packed Red Cells')).toEqual([]);
  const [nurse] = await bloodBankService.getAssignableNurses();
  const draft = { bloodGroup: 'O+', component: 'Packed Red Cells', units: '2', urgency: 'routine' };
  const more = { indication: 'Hb 5.9', laboratoryId: '', nurses: nurse ? [nurse] : [] };
  await bloodBankService.createRequest(toTransfusionRequest({ ...draft, ...more }, patient, ''));
  const [text] = await bloodAskedBefore(patient._id, 'Packed Red Cells');
  expect(text).toMatch(/^2 units of Packed Red Cells asked for already \(\d\d:\d\d\), for “Hb 5.9”\.$/);
  // The open request is for red cells; another component is no repetition.
  expect(await bloodAskedBefore(patient._id, 'Platelets')).toEqual([]);
});
