/*
 * Runs arrivedVisit against the test world from startWork: the same notes are looked for before
 * and after the visit is created. This ties the wording that toVisitRequest sends to the wording
 * that is searched for.
 */
import { expect, test } from 'vitest';
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { startWork } from '#ui/testing/startWork';
import { PrescribingMemory } from '../prescribing/prescribeAndSign';
import { arrivedVisit } from './visitMeanwhile';
import { EMPTY_NOTES, toVisitRequest, type VisitNotes } from './visitRecord';
import { pickerOptions } from './visitWords';

const categories = pickerOptions(['Fever'], 'cat');
const diagnoses = pickerOptions(['Tuberculosis'], 'diag');

// With a typed complaint the visit is found by its reason, without one by its diagnosis, also
// where that is merely suspected.
test.each<[string, Partial<VisitNotes>]>([
  ['a complaint beside what was ticked', { complaint: 'since Monday', categories, diagnoses }],
  ['only what was ticked', { categories, diagnoses }],
  ['only a suspicion', { categories, diagnoses, suspected: diagnoses.map(({ id }) => id) }],
])('a visit that arrived is found again by its notes: %s', async (_, written) => {
  const { world } = await startWork('doctor');
  const patientId = (await world.records('ehr', 'patients')).find(each => !each.isDeceased)!._id;
  const notes = { ...EMPTY_NOTES, ...written };
  // Without savedAt and equal sentNotes, arrivedVisit would give up before reading any list.
  const sent = {
    medicines: new PrescribingMemory(),
    signed: 0,
    savedAt: new Date().toISOString(),
    sentNotes: notes,
  };
  expect(await arrivedVisit(patientId, notes, sent)).toBeUndefined();
  const frame = { patientId, clinicianId: '', keepOpen: false, accepted: new Set(['fever']) };
  await outpatientVisitsService.create(toVisitRequest(notes, {}, frame));
  expect(await arrivedVisit(patientId, notes, sent)).toBeTruthy();
});
