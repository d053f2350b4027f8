/*
 * Runs customFormsService and its offline helper against a test world whose server can be seeded
 * and made to fail. Before each test a nurse session starts, and one live form and one patient are
 * put on the 'ehr' server. The first two tests lose the connection at chosen moments and check
 * that entries waiting on the device still read correctly. The last two need no such failure: one
 * filters placements directly, the other feeds the service incomplete answers through mocks.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { customFormsService } from './customFormsService';
import { defineForm } from './formDefinition';
import { placementsFor, refreshCustomFormsCache } from './offlineForms';

let world: TestWorld;
let facilityId: string;

/**
 * Versions differ in nothing but label and number, so the label read back tells which version was
 * served.
 */
const skin = (label: string, version: number) => ({
  ...defineForm({
    formCode: 'CF_SKIN',
    formName: 'Skin check',
    sections: [{ key: 's', title: 'Skin', fields: [{ code: 'skin', label, type: 'text' }] }],
  }),
  version,
});

/** Each question is that of a version; the last one is live. */
async function goLive(...questions: string[]) {
  const form = { _id: 'skin', formCode: 'CF_SKIN', name: 'Skin check', status: 'active', placements: [] };
  // Versions count from 1: goLive('Skin', 'Wounds') stores 1 as "Skin" and 2 as "Wounds", with
  // currentVersion 2.
  const versions = questions.map((label, place) => skin(label, place + 1));
  const facilityId = localStorage.getItem('velto_facility_id');
  await world.put('ehr', 'custom-forms', [
    { ...form, versions, currentVersion: versions.length, facilityId },
  ]);
}

beforeEach(async () => {
  // The parentheses make this an assignment to the outer variables; a bare brace would open a
  // block.
  ({ world, facilityId } = await startWork('nurse', { sample: false }));
  await goLive('Skin');
  await world.put('ehr', 'patients', [{ _id: 'cleo', firstName: 'Cleo', lastName: 'Lowe', facilityId }]);
});

test('an entry whose answer was lost stands once in the list, though the server has it and this device too', async () => {
  await world.fail({ server: 'ehr', mode: 'cut', method: 'POST' });
  const entry = await customFormsService.record(
    'CF_SKIN',
    { patientId: 'cleo', data: { skin: 'Whole' } },
    'Skin check',
  );
  expect(await world.records('ehr', 'custom-form-entries')).toHaveLength(1);
  // Both copies carry the same form code and submittedAt, which is how the list knows them as one
  // and drops the server's row.
  expect(await customFormsService.patientEntries('cleo')).toHaveLength(1);
  await customFormsService.sign('CF_SKIN', entry.id);
  expect(await customFormsService.patientEntries('cleo')).toMatchObject([{ isSigned: true }]);
});

test('answers that wait on this device are read under the questions that were asked, whatever is live by then', async () => {
  await refreshCustomFormsCache({ force: true });
  // Only the entries' path is cut, so the answers must wait here while the refresh below still
  // brings version 2.
  await world.fail({ server: 'ehr', mode: 'cut', path: '/entries' });
  const data = { skin: 'Whole' };
  const { id } = await customFormsService.record('CF_SKIN', { patientId: 'cleo', version: 1, data });
  await goLive('Skin', 'Wounds');
  await refreshCustomFormsCache({ force: true });

  await world.fail({ server: 'ehr', mode: 'cut' });
  const { version, data: answers } = await customFormsService.entry(id);
  expect(answers).toEqual(data);
  // The entry names version 1, which gives "Skin"; asking without a version gives the live
  // "Wounds".
  const { definition } = await customFormsService.fillDefinition('CF_SKIN', version);
  expect(definition.fields[0]!.label).toBe('Skin');
  expect((await customFormsService.fillDefinition('CF_SKIN')).definition.fields[0]!.label).toBe('Wounds');
});

test('a form whose department was closed is not offered without a connection either', () => {
  const touchpoint = 'ipd.nursing';
  const places = [
    { touchpoint, formCode: 'CF_CLOSED', suspendedReason: 'Radiology is switched off' },
    { touchpoint, formCode: 'CF_OFF', isActive: false },
    { touchpoint, formCode: 'CF_OPEN' },
  ];
  // Nothing is known of the patient, yet CF_OPEN must stay, as its placement sets no condition.
  const nothingKnown = { sex: null, ageMonths: null, pregnant: null, encounterType: null };
  expect(placementsFor(places, { touchpoint }, nothingKnown).map(({ formCode }) => formCode)).toEqual([
    'CF_OPEN',
  ]);
});

test('"Block" is never taken for "Warn" because an answer says nothing', async () => {
  vi.spyOn(apiClient, 'put').mockResolvedValueOnce({ success: true });
  const chosen = { enforceRequiredForms: true };
  expect(await customFormsService.saveSettings(chosen)).toEqual(chosen);
  // The answer has data but no enforceRequiredForms, so settings throws instead of passing on a
  // guess.
  vi.spyOn(apiClient, 'get').mockResolvedValueOnce({ success: true, data: { canEdit: true } });
  await expect(customFormsService.settings()).rejects.toThrow('did not say');
});
