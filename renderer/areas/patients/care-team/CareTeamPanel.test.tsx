/*
 * Checks the care team panel in a browser page against test servers. Before each test a patient
 * gets one active inpatient stay with a doctor, an open assignment for a nurse, and a resident's
 * assignment that has ended. The tests then add records or make the servers fail, and read what
 * the panel shows and what was stored.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { sessionStore } from '#core/session/sessionStore';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { CareTeamPanel } from './CareTeamPanel';

let world: TestWorld;
let nurse: Held;

beforeEach(async () => {
  // Without sample data, the counts below, such as one remove button and `History (1)`, rest on
  // the records put here.
  ({ world } = await startWork('admin', { sample: false }));
  const facilityId = sessionStore.getFacilityId();
  const staff = await world.records('ehr', 'staff');
  const doctor = staff.find(each => each.role === 'Doctor')!;
  nurse = staff.find(each => each.role === 'Nurse')!;
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ana', facilityId }]);
  const stay = {
    _id: 's1',
    patientId: 'p1',
    type: 'IPD',
    status: 'active',
    startedAt: new Date().toISOString(),
  };
  // The doctor of this stay has no open assignment, so he is in the team through the encounter
  // alone.
  await world.put('ehr', 'encounters', [{ ...stay, doctorId: doctor.userId, facilityId }]);
  const assignment = { patientId: 'p1', facilityId, assignedAt: new Date().toISOString() };
  // Only the second one has an `unassignedAt`, which places it in the history instead of among the
  // present members.
  await world.put('ehr', 'care-assignments', [
    { _id: 'a1', doctorId: nurse.userId, role: 'nurse', ...assignment },
    {
      _id: 'a2',
      doctorId: doctor.userId,
      role: 'resident',
      ...assignment,
      unassignedAt: '2026-01-05T00:00:00Z',
    },
  ]);
});

/**
 * The panel is given the nurse's user id, so the "You" tag belongs to the assigned member.
 */
const panel = () =>
  render(
    <VeltoProvider>
      <main>
        <CareTeamPanel patientId="p1" userId={String(nurse.userId)} />
      </main>
    </VeltoProvider>,
  );
/**
 * Matches the button of any member; the locator looks anew at each use, so it can be declared
 * before anything is rendered.
 */
const removal = page.getByRole('button', { name: /^Remove .* from care team$/ });

test('whoever covers the bed in this shift is named, and so is that nobody does', async () => {
  const shift = getCurrentShift();
  await world.put('ehr', 'beds', [
    { _id: 'b1', bedNumber: 'B-1', wardId: 'w1', facilityId: nurse.facilityId },
  ]);
  const show = () =>
    render(
      <VeltoProvider>
        <CareTeamPanel patientId="p1" bedId="b1" />
      </VeltoProvider>,
    );
  const first = await show();
  await expect.element(page.getByText('No nurse covers this bed in this shift')).toBeVisible();
  // The assignment is written straight to the server, so a newly mounted panel is used to load it.
  await first.unmount();
  await world.put('ehr', 'nurse-ward-assignments', [
    { _id: 'c1', nurseId: nurse._id, wardId: 'w1', bedIds: ['b1'], facilityId: nurse.facilityId, ...shift },
  ]);
  await show();
  await expect.element(page.getByText(`Nurse in this shift: ${nurse.name}`)).toBeVisible();
});

test('an assigned member can be removed, one from an encounter cannot', async () => {
  await panel();
  await expect.element(page.getByText('via encounter')).toBeVisible();
  await expect.element(page.getByText('You', { exact: true })).toBeVisible();
  // Two members are shown but only one button: the one from the encounter has none.
  expect(removal.elements()).toHaveLength(1);
  await page.getByRole('button', { name: 'History (1)' }).click();
  await expect.element(page.getByText('resident')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await removal.click();
  await expect.element(page.getByRole('button', { name: 'History (2)' })).toBeVisible();
  // Removing ends the assignment and keeps its record, which is why the history grows from 1 to 2.
  const kept = (await world.records('ehr', 'care-assignments')).find(each => each._id === 'a1');
  expect(kept?.unassignedAt).toBeTruthy();
});

test('a team that could not be loaded is not an empty one; a removal offline says that it waits', async () => {
  await world.fail({ mode: 'status', status: 500, path: '/care-team' });
  await panel();
  await expect.element(page.getByText('The care team could not be loaded.')).toBeVisible();
  await expect.element(page.getByText('No doctors assigned')).not.toBeInTheDocument();
  await world.heal();
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(removal).toBeVisible();
  // The connection goes down only after the team has loaded: the member has to be on the page to
  // be removed.
  await world.fail({ mode: 'down' });
  await removal.click();
  await expect.element(page.getByText('Removal waits to be sent')).toBeVisible();
});
