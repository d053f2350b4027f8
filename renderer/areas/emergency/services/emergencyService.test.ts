import { beforeEach, expect, test } from 'vitest';
import { patientVitals } from '#areas/patients/services/patientVitals';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { criticalFindings } from './criticalFindings';
import { describeEdOutcome } from './emergencyRules';
import { emergencyService } from './emergencyService';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('doctor', { sample: false }));
});

test.each([
  ['regular', 'Advised against driving', 'discharged'],
  ['lhaor', '', 'left_against_medical_advice'],
  ['ward_transfer', 'Stable', 'admitted'],
])('after "%s" (%s) the visit is "%s", with and without a connection', async (type, summary, status) => {
  await world.put('ehr', 'patients', [{ _id: 'p1' }, { _id: 'p2' }]);
  const open = async (patientId: string) => {
    await emergencyService.create({ patientId, chiefComplaint: 'Fall', priority: 'level_3' });
    const visits = await emergencyService.getAllV2({ patientId, status: 'arrived' });
    return String(visits[0]!._id);
  };
  const outcome = describeEdOutcome({
    dischargeType: type,
    dischargeSummary: summary,
    followUpInstructions: '',
  });
  const id = await open('p1');
  await emergencyService.discharge(id, outcome);
  expect((await emergencyService.getById(id)).status).toBe(status);

  const other = await open('p2');
  await world.fail({ server: 'ehr', mode: 'cut' });
  await emergencyService.discharge(other, outcome);
  const [waiting] = await db.syncQueue.toArray();
  expect(waiting?.localOnlyFields).toMatchObject({ status });
});

test('a triage that waited on a device does not put aside a newer one', async () => {
  await world.put('ehr', 'patients', [{ _id: 'p1' }]);
  await emergencyService.create({ patientId: 'p1', chiefComplaint: 'Fall', priority: 'level_3' });
  const { _id } = (await emergencyService.getOpenVisit('p1'))!;
  const triage = (priority: string, minutesAgo: number) =>
    emergencyService.recordTriage(_id, {
      priority,
      vitals: {},
      recordedAt: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
    });
  await triage('level_1', 1);
  await triage('level_4', 20);
  expect((await emergencyService.getById(_id)).priority).toBe('level_1');
  await emergencyService.discharge(_id, { outcome: 'Discharged' });
  // What was measured before the end counts, and a doctor's first look opens nothing again.
  await triage('level_2', 30);
  await emergencyService.updateStatus(_id, { status: 'treatment_in_progress' });
  expect(await emergencyService.getById(_id)).toMatchObject({ priority: 'level_1', status: 'discharged' });
  expect(await emergencyService.getTriageHistory('p1')).toHaveLength(3);
});

test('the board follows what was measured after triage, by whomever', async () => {
  await world.put('ehr', 'patients', [{ _id: 'p1', dateOfBirth: '1980-01-01' }]);
  await emergencyService.create({ patientId: 'p1', chiefComplaint: 'Fall', priority: 'level_3' });
  const { _id } = (await emergencyService.getOpenVisit('p1'))!;
  const critical = async () => criticalFindings(await emergencyService.getById(_id));
  await emergencyService.recordTriage(_id, {
    priority: 'level_3',
    vitals: { heartRate: 80, respiratoryRate: 40 },
    // Both had waited on a device.
    recordedAt: new Date(Date.now() - 600_000).toISOString(),
  });
  expect(await critical()).toEqual(['Breaths 40/min']);
  expect((await emergencyService.getById(_id)).latestVitals).toMatchObject({ respiratoryRate: 40 });
  await patientVitals.addHeartRate('p1', { rate: 28 });
  await patientVitals.addRespiratoryRate('p1', { rate: 16 });
  expect(await critical()).toEqual(['Heart rate 28\u00a0bpm']);
});

test('the board forgets a coma of triage once a form says that the patient is awake, until triage finds one again', async () => {
  await world.put('ehr', 'patients', [{ _id: 'p1', dateOfBirth: '1980-01-01' }]);
  await emergencyService.create({ patientId: 'p1', chiefComplaint: 'Fall', priority: 'level_3' });
  const { _id } = (await emergencyService.getOpenVisit('p1'))!;
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const triage = (consciousnessLevel: string, minutes: number) =>
    emergencyService.recordTriage(_id, {
      priority: 'level_3',
      vitals: { consciousnessLevel },
      triageAssessment: { clinicalSigns: { circulatory: ['Heavy bleeding'] } },
      recordedAt: minutesAgo(minutes),
    });
  const found = async () => criticalFindings(await emergencyService.getById(_id));
  await triage('pain', 10);
  expect(await found()).toEqual(['Answers to pain only', 'Heavy bleeding']);
  const scores = [{ code: 'gcs', label: 'Glasgow coma score', total: 15 }];
  await world.put('ehr', 'custom-form-entries', [
    { _id: 'f', patientId: 'p1', scores, submittedAt: minutesAgo(5) },
  ]);
  expect(await found()).toEqual(['Heavy bleeding']);
  await world.fail({ server: 'ehr', mode: 'down' });
  await triage('unresponsive', 0);
  expect(await found()).toContain('Unresponsive');
});

test('measuring somebody who had just arrived does not set back whom a doctor treats by now', async () => {
  await world.put('ehr', 'patients', [{ _id: 'p1' }]);
  await emergencyService.create({ patientId: 'p1', chiefComplaint: 'Fall', priority: 'level_3' });
  const { _id } = (await emergencyService.getOpenVisit('p1'))!;
  const status = async () => (await emergencyService.getById(_id)).status;
  await world.fail({ server: 'ehr', mode: 'down' });
  await expect(emergencyService.markSeen(_id)).rejects.toThrow();
  await world.heal();
  expect([await db.syncQueue.count(), await status()]).toEqual([0, 'arrived']);
  await emergencyService.markSeen(_id);
  expect(await status()).toBe('triaged');
  const mapping = { collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
  await db.idMappings.put({ ...mapping, localId: 'local_m', serverId: 'p1' });
  expect((await emergencyService.getOpenVisit('local_m'))?._id).toBe(_id);
  await emergencyService.updateStatus(_id, { status: 'treatment_in_progress' });
  await expect(emergencyService.markSeen(_id)).rejects.toThrow('changed meanwhile');
  expect(await status()).toBe('treatment_in_progress');
});

test('whoever comes again gets a visit of their own, though nobody has closed the one of last week', async () => {
  await world.put('ehr', 'patients', [{ _id: 'p1' }]);
  const fall = { patientId: 'p1', chiefComplaint: 'Fall', priority: 'level_3' };
  await emergencyService.create(fall);
  await expect(emergencyService.create(fall)).rejects.toMatchObject({ status: 409 });
  const forgotten = (await emergencyService.getOpenVisit('p1'))!;
  const lastWeek = new Date(Date.now() - 7 * 86_400_000).toISOString();
  await world.put('ehr', 'encounters', [
    { _id: forgotten._id, startedAt: lastWeek, createdAt: lastWeek, updatedAt: lastWeek },
  ]);
  await emergencyService.create({ ...fall, chiefComplaint: 'Chest pain' });
  expect((await emergencyService.getById(forgotten._id)).status).toBe('discharged');
  expect((await emergencyService.getOpenVisit('p1'))?._id).not.toBe(forgotten._id);
});
