/*
 * Runs the department workspace in a real browser page against a test world of servers. `begin`
 * starts that world for a role and fills the shared `world` and `user`, which the helpers and
 * tests then read. Tests act through the page, and use the service or the world's records to play
 * a colleague, cause a failure or look at what was stored. Several also check what is left behind
 * in the browser's storage or in the support facility once the page has done its work.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { defineForm } from '#areas/forms/services/formDefinition';
import { localCache } from '#core/cache/localCache';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { fateOfTyping } from '#ui/dialogs/keptTyping';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdminMyDepartment } from '../my-department/AdminMyDepartment';
import { departmentWorkspaceService, getSupportFacility } from '../services/departmentWorkspaceService';
import { DepartmentSupportView } from '../shared/DepartmentSupportView';
import { EnrolmentPanel } from '../shared/EnrolmentPanel';
import { DepartmentWorkspace } from './DepartmentWorkspace';

/**
 * Replaced by `begin`, so helpers must read them when called and not keep a copy from an earlier
 * test.
 */
let world: TestWorld;
let user: StoredSessionUser;
const begin = async (role: string) => {
  ({ world, user } = await startWork(role));
};
// A test that needs another role calls `begin` again itself, before it renders.
beforeEach(() => begin('doctor'));

interface Department {
  _id: string;
  name: string;
  facilityId: string;
}
/**
 * The `!` hides a miss: a misspelt department name shows up as a failed destructuring in the test.
 */
const departmentNamed = async (name: string) =>
  (await world.records<Department>('ehr', 'departments')).find(each => each.name === name)!;
const show = (content: React.ReactNode) => render(<VeltoProvider>{content}</VeltoProvider>);
/**
 * A text has to match the whole name of the button; a pattern may match its beginning, for names
 * that carry more, such as a count.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });

test('two who record risk factors undo nothing of each other', async () => {
  const { _id } = await departmentNamed('Internal Medicine');
  await show(<DepartmentWorkspace departmentId={_id} user={user} initialTab="risk" />);
  await button(/^View/).first().click();
  await page.getByLabelText('HbA1c').fill('9.4');
  // Takes the first enrolment of the service to be the one behind the first "View" button; the
  // test depends on both using the same order.
  const { rows } = await departmentWorkspaceService.listEnrolments(_id, { limit: 1 });
  // Plays the colleague: written past the page while "9.4" is typed there but not yet saved.
  await departmentWorkspaceService.setRiskFactors(_id, rows[0]!._id, { alcohol: 'dependent' });
  await button('Save 1 change').click();
  await expect.element(page.getByText('Saved. Risk level: High.')).toBeVisible();
  const { current } = await departmentWorkspaceService.getRiskFactors(_id, rows[0]!._id);
  const recorded = Object.fromEntries(current.map(({ factorCode, value }) => [factorCode, value]));
  // Both values must be there: had the page sent its whole form as first loaded, the colleague's
  // alcohol entry would be lost. Other recorded factors are allowed.
  expect(recorded).toMatchObject({ hba1c: 9.4, alcohol: 'dependent' });
  expect(await seriousFindings()).toEqual([]);
});

test('a figure lists whom it counts, also after a search and from a tab without a list', async () => {
  const { _id } = await departmentNamed('Internal Medicine');
  await show(<DepartmentWorkspace departmentId={_id} user={user} />);
  // Leaves a search in place that matches nobody. The figure pressed later must list its people in
  // spite of it.
  await page.getByPlaceholder(/^Search name/).fill('Nobody of that name');
  await expect.element(page.getByText('Nothing matches')).toBeVisible();
  await page.getByRole('tab', { name: 'Queue & calendar' }).click();
  const figure = button(/^High-risk/);
  await figure.click();
  await expect.element(figure).toHaveAttribute('aria-pressed', 'true');
  // Reads the first number on the figure itself, so the test needs no fixed count. With 7 on the
  // figure the list has to say "1 to 7 of 7", which also means that they fit on one page.
  const count = /\d+/.exec(figure.element().textContent ?? '')?.[0];
  await expect.element(page.getByText(`1 to ${count} of ${count}`)).toBeVisible();
});

test('a look into another hospital offers no change, and ends with its window, also after a failure', async () => {
  const { _id, facilityId } = await departmentNamed('Internal Medicine');
  // The ids were read in the doctor's world and are used again in the new one, so both must start
  // from the same departments.
  await world.close();
  await begin('platform');
  const view = (
    <DepartmentSupportView
      departmentId={_id}
      facilityId={facilityId}
      facilityName="Harbour"
      user={user}
      onClose={() => {}}
    />
  );
  const shown = await show(view);
  await expect.element(page.getByText('read-only. Each opening', { exact: false })).toBeVisible();
  // Goes on into a record, because closing an enrolment would be offered there and not just in the
  // list.
  await button(/^View/).first().click();
  await expect.element(page.getByText('Department number')).toBeVisible();
  // `elements()` looks once and doesn't wait. The wait for "Department number" before it matters:
  // on a panel not yet drawn, the buttons would be absent in any case.
  expect([button('+ Enrol a patient'), button('Close enrolment…')].flatMap(each => each.elements())).toEqual(
    [],
  );
  // The support facility is held outside the component, so unmounting has to clear it; otherwise
  // it would outlast the window.
  expect(getSupportFacility()).toBe(facilityId);
  await shown.unmount();
  expect(getSupportFacility()).toBe('');

  // Makes the workspace requests answer 500, so the view is closed from its failed state. The
  // facility has to be cleared on that path too.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/department-workspace' });
  const failed = await show(view);
  await expect.element(page.getByText('The department could not be opened.')).toBeVisible();
  await failed.unmount();
  expect(getSupportFacility()).toBe('');
});

test('who is treated in a confidential clinic stands nowhere on the device', async () => {
  const { _id } = await departmentNamed('Sexual Health Clinic');
  await show(<DepartmentWorkspace departmentId={_id} user={user} />);
  await button(/^View/).first().click();
  await expect.element(page.getByText('Department number')).toBeVisible();
  // Waits until the forms have been asked for, so that storage isn't inspected before the panel
  // has made its later requests.
  await expect
    .poll(async () => (await world.requests('ehr')).some(each => each.path.includes('custom-forms')))
    .toBe(true);
  // Searches key and value together, since the department's id in either would tell which clinic
  // was opened.
  const kept = Object.keys(localStorage).filter(key => `${key} ${localStorage.getItem(key)}`.includes(_id));
  expect(kept).toEqual([]);
});

// The second word serves twice: as the expected answer of `fateOfTyping` before saving, and as the
// measure of whether the saved text may be in local storage.
test.each([
  ['Sexual Health Clinic', 'lost'],
  ['Internal Medicine', 'kept'],
])(
  'what is typed into a form of the %s is %s with the session, and as much of what is saved',
  async (name, fate) => {
    const { _id: departmentId, facilityId } = await departmentNamed(name);
    const fields = [{ code: 'who', label: 'Who else', type: 'text' }];
    const sections = [{ key: 'who', title: 'Who', fields }];
    // Places the form in the department workspace, which is what makes its button appear in the
    // enrolment panel.
    const place = { touchpoint: 'department.workspace', placementId: 'here', requirement: 'required' };
    const form = { formCode: 'CF_PARTNERS', status: 'active', currentVersion: 1, facilityId };
    const versions = [defineForm({ formCode: 'CF_PARTNERS', formName: 'Partners', sections })];
    await world.put('ehr', 'custom-forms', [
      { ...form, _id: 'partners', name: 'Partners', versions, placements: [place] },
    ]);
    const enrolled = (await world.records('ehr', 'department-enrolments')).find(
      each => each.departmentId === departmentId,
    );
    await show(
      <EnrolmentPanel departmentId={departmentId} enrolmentId={enrolled!._id} onClose={() => {}}>
        {() => null}
      </EnrolmentPanel>,
    );
    await button(/^Partners/).click();
    await page.getByLabelText('Who else').fill('Her neighbour');
    // Checked before saving, while the text exists only as typing.
    await expect.poll(fateOfTyping).toBe(fate);

    // The form opens over the panel, so the last dialog is the one whose "Save" is meant.
    const dialog = page.getByRole('dialog').last();
    await dialog.getByRole('button', { name: 'Save', exact: true }).click();
    await expect.element(dialog.getByText('Saved.')).toBeVisible();
    // Cache writes may still be pending. Without the flush, the "kept" case could fail and the
    // "lost" case pass merely because nothing had been written yet.
    localCache.flushPendingWrites();
    expect(JSON.stringify({ ...localStorage }).includes('Her neighbour')).toBe(fate === 'kept');
  },
);

test('a clerk of the front desk finds her department open, and behind it the way into others', async () => {
  // The membership below needs this user's id, so the role is changed first.
  await begin('frontdesk');
  const { _id, facilityId } = await departmentNamed('Internal Medicine');
  const member = { memberRole: 'member', preset: 'records_clerk', status: 'active' };
  // Makes the clerk an active member of this one department; Dental, where she has no such entry,
  // offers a request for access instead.
  await world.put('ehr', 'department-members', [
    { ...member, _id: 'm', departmentId: _id, userId: user.id, facilityId },
  ]);
  await show(<AdminMyDepartment user={user} onNavigate={() => {}} onLogout={() => {}} />);
  await expect.element(button('+ Enrol a patient')).toBeVisible();
  await button('Departments').click();
  await expect.element(button('Request access to Dental')).toBeVisible();
  await button(/^Internal Medicine/).click();
  await expect.element(button('+ Enrol a patient')).toBeVisible();
});
