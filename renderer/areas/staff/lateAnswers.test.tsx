/*
 * Checks in a real browser what staff pages show while an answer is late or has failed. The tests
 * make one or two paths slow or failing before rendering, look at the page in that state, and most
 * then heal the world and look again. Two concerns recur: a late side answer must not hold back
 * the main content, and its arrival must not move what somebody is about to click.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { StaffPanel } from './profile/StaffPanel';
import { LeaveRequestsPanel } from './roster/LeaveRequestsPanel';
import { RosterBoardPage } from './roster/RosterBoardPage';
import { SwapApprovalPanel } from './roster/SwapApprovalPanel';
import { staffMemberOf } from './services/staffMember';
import { NurseShiftsPage } from './shifts/nurse/NurseShiftsPage';

const nothing = () => {};

test('a nurse sees her shifts though nobody answers for her appointments', async () => {
  const { world, user } = await startWork('nurse');
  // Set before rendering, so that the page's first request already meets it.
  await world.fail({ mode: 'slow', path: '/appointments' });
  const { container } = await render(
    <VeltoProvider>
      <NurseShiftsPage user={user} onNavigate={nothing} onLogout={nothing} />
    </VeltoProvider>,
  );
  // The appointments themselves are given up after 20 seconds.
  await expect.poll(() => container.querySelector('.nr-calendar'), { timeout: 10_000 }).not.toBeNull();
  await world.heal();
});

test('the views of a roster can be chosen though nobody answers for what a unit needs', async () => {
  const { world, user } = await startWork('admin');
  await world.fail({ mode: 'slow', path: '/rosters/requirements' });
  await render(
    <VeltoProvider>
      <RosterBoardPage user={user} onNavigate={nothing} onLogout={nothing} hasStaffPage />
    </VeltoProvider>,
  );
  const setup = page.getByRole('radio', { name: 'Setup' });
  // Being in the document is not enough: the control could still lie within an inert part, where
  // it cannot be used. Hence the wait below for that ancestor to go.
  await expect.element(setup).toBeInTheDocument();
  // The needs themselves are given up after 20 seconds.
  await expect.poll(() => setup.element().closest('[inert]'), { timeout: 10_000 }).toBeNull();
  await world.heal();
});

test('a roster whose rules could not be checked does not look as if it broke none', async () => {
  const { world, user } = await startWork('admin');
  // An answer that fails at once, unlike the slow ones: the page must say that the check did not
  // happen, as an empty list of violations would read as a clean roster.
  await world.fail({ mode: 'status', status: 500, path: '/violations' });
  await render(
    <VeltoProvider>
      <RosterBoardPage user={user} onNavigate={nothing} onLogout={nothing} hasStaffPage />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/rules could not be checked/)).toBeVisible();
});

test('what the rules say to a swap moves no other swap', async () => {
  const { world } = await startWork('admin');
  await world.fail({ mode: 'slow', path: '/check' });
  await render(
    <VeltoProvider>
      <SwapApprovalPanel />
    </VeltoProvider>,
  );
  // Finds the list anew at each call, so that a replaced element is not measured in its old state.
  const height = () =>
    page.getByRole('list', { name: 'Shift swaps to approve' }).element().getBoundingClientRect().height;
  await expect.element(page.getByText('Checking…').first()).toBeVisible();
  // Taken once "Checking…" is visible and before healing; measured earlier, it could be the height
  // of a list still without its swaps.
  const before = height();
  await world.heal();
  // Waits for the verdict to be on the page, otherwise the comparison could run before anything
  // had a chance to move.
  await expect.element(page.getByText(/^Breaks a rule/)).toBeVisible();
  expect(height()).toBe(before);
});

test('what a leave would do to the wards puts no other request under the pointer', async () => {
  const { world } = await startWork('admin');
  await world.fail({ mode: 'slow', path: '/rosters/leave-impact' });
  await render(
    <VeltoProvider>
      <LeaveRequestsPanel />
    </VeltoProvider>,
  );
  const requests = page.getByRole('list', { name: 'Leave requests' }).getByRole('listitem');
  await expect.element(page.getByText(/^Leave Requests \(\d+ pending\)$/)).toBeVisible();
  // `elements()` does not wait, so this holds at the moment the count is visible: the requests are
  // held back at first. The next line lets them appear although the impact is still unanswered.
  expect(requests.elements()).toEqual([]);
  await expect.element(requests.first(), { timeout: 10_000 }).toBeVisible();
  // The part of the address up to the @ stands for a request, so comparing the lists shows whether
  // the order or the number has changed.
  const emails = () => requests.elements().map(({ textContent }) => /\S+@/.exec(textContent)?.[0]);
  const before = emails();
  await requests.first().hover();
  await world.heal();
  // Gone from all requests, not just the first, so that late verdicts further down are included in
  // the comparison.
  await expect.element(page.getByText('Checking cover…')).not.toBeInTheDocument();
  expect(emails()).toEqual(before);
});

// One bed and eight, so that the reserved room has to follow the number of beds; a fixed height
// could suit one case but hardly both.
test.each([1, 8])(
  '%i beds of a nurse have their room before they come, and so have her tasks',
  async count => {
    const { world } = await startWork('admin');
    const now = getCurrentShift();
    const covers = (await world.records('ehr', 'nurse-ward-assignments')).filter(
      each => each.shiftDate === now.shiftDate && each.shiftType === now.shiftType,
    );
    // A nurse with a single assignment in the current shift, so that shortening this one settles
    // how many beds she has.
    const cover = covers.find(
      ({ nurseId, bedIds }) =>
        (bedIds as string[]).length > 5 && covers.filter(each => each.nurseId === nurseId).length === 1,
    )!;
    const { _id, nurseId } = cover;
    await world.put('ehr', 'nurse-ward-assignments', [
      { _id, bedIds: (cover.bedIds as string[]).slice(0, count) },
    ]);
    const nurse = staffMemberOf((await world.records('ehr', 'staff')).find(each => each._id === nurseId)!);
    const row = { staffId: nurse._id, userId: nurse.userId, status: 'on_shift' };
    // Beds and tasks are both held back, as either could change the height of the section when it
    // arrives.
    await world.fail({ mode: 'slow', path: '/beds' });
    await world.fail({ mode: 'slow', path: '/clinical-tasks' });
    await render(
      <VeltoProvider>
        <div style={{ width: 420 }}>
          <StaffPanel
            person={nurse}
            presence={{ isByHours: false, rows: [row as never] }}
            canChange={false}
            onClose={nothing}
            actions={{ message: nothing, assignTask: nothing, day: nothing }}
          />
        </div>
      </VeltoProvider>,
    );
    const atWork = page.getByRole('heading', { name: /^At work now/ });
    // The height of the whole section around the heading, since the heading itself would not grow
    // with the beds.
    const height = () => atWork.element().parentElement!.offsetHeight;
    await expect.element(atWork).toBeVisible();
    const before = height();
    const below = page.getByRole('heading', { name: 'Work profile and qualifications' });
    // What follows is not shown while the section waits, so it cannot be pushed down by the
    // answers.
    expect(below.elements()).toEqual([]);
    await world.heal();
    await expect.element(page.getByText(`Assigned Beds (${count})`)).toBeVisible();
    // Waited for as well, so that the second measurement is taken after the rest of the panel has
    // come.
    await expect.element(below).toBeVisible();
    // A few pixels are allowed, in either direction; a row of beds or tasks without reserved room
    // would be expected to exceed them.
    expect(Math.abs(height() - before)).toBeLessThan(8);
  },
);
