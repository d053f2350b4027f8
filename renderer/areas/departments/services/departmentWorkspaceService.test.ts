/*
 * Runs the department calls against a test server with prepared answers, then looks at what came
 * back or at which requests went out. It covers the read-only view into another facility, the
 * places where an enrolment's id may stand, a save answered with nothing, and the addresses of
 * clinic calls. Each test starts in a fresh world, signed in as an administrator and without
 * sample data.
 */
import { beforeEach, expect, test } from 'vitest';
import { raise } from '#core/events/windowEvents';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import {
  setWorkspaceFacilityOverride,
  departmentWorkspaceService as workspace,
} from './departmentWorkspaceService';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('admin', { sample: false }));
});

/**
 * `fail` is used with status 200 here: it puts a prepared, successful answer in place of the
 * server's own for addresses containing "/department-".
 */
const answer = (data: unknown) =>
  world.fail({
    server: 'ehr',
    mode: 'status',
    status: 200,
    body: { success: true, data },
    path: '/department-',
  });
/**
 * Leaves out requests to other addresses, so that the lists compared below hold department calls
 * alone.
 */
const asked = async () => (await world.requests('ehr')).filter(({ path }) => path.includes('/department-'));

test('who only looks into a department changes nothing there, and the next person looks into their own', async () => {
  await answer([]);
  setWorkspaceFacilityOverride('f2');
  await workspace.listMembers('d1');
  await expect(workspace.removeMember('d1', 'u1', 'Left')).rejects.toThrow('Nothing can be changed here');
  // Signing out clears the chosen facility through the listener in `departmentCalls`, which is why
  // the same removal goes through afterwards.
  raise('velto:logout', undefined);
  await workspace.removeMember('d1', 'u1', 'Left');
  // Two requests for three calls: the refused removal threw before anything was sent.
  expect((await asked()).map(({ method, query }) => [method, query?.supportFacilityId])).toEqual([
    ['GET', 'f2'],
    ['DELETE', undefined],
  ]);
});

test('an accepted referral names the enrolment that it has made, wherever the server puts it', async () => {
  await answer({ referral: { id: 'r1', enrolmentId: 'e7' } });
  expect(await workspace.decideReferral('d1', 'r1', 'accept')).toBe('e7');
  await world.heal();
  await answer({ enrolmentId: 'e8' });
  const enrolled = await workspace.enrol('d1', { patientId: 'p1', sourceType: 'walk_in' });
  expect(enrolled).toMatchObject({ _id: 'e8', patientId: 'p1', status: '' });
  await world.heal();
  // Here the id stands beside the referral instead of inside it.
  await answer({ referral: { id: 'r1' }, enrolmentId: 'e9' });
  expect(await workspace.decideReferral('d1', 'r1', 'accept')).toBe('e9');
});

test('risk factors that a server saved without a word are saved, at a level that nobody told', async () => {
  await answer(null);
  expect(await workspace.setRiskFactors('d1', 'e1', { hba1c: 9.4 })).toEqual({ riskLevel: 'unknown' });
});

test('a clinic’s calls name the records that they are about, and send the rest', async () => {
  await answer({ id: 'x1' });
  await workspace.saveChronicCareReview('d1', 'e/1', { weightKg: 70 });
  await workspace.updateCycle('d1', 'e1', 'p1', 'c1', { status: 'omitted' });
  await workspace.submitStiMonthly('d1', { year: 2026, month: 11, note: '' });
  // The slash in "e/1" must arrive as "%2F", or it would split the id into two parts of the
  // address.
  expect(
    (await asked()).map(({ method, path }) => `${method} ${path.split('/department-workspace')[1]}`),
  ).toEqual([
    'POST /d1/enrolments/e%2F1/ncd/reviews',
    'PATCH /d1/enrolments/e1/oncology/plans/p1/cycles/c1',
    'POST /d1/returns/sti',
  ]);
});
