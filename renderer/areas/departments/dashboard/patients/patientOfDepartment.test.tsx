/*
 * Renders the panel of one patient in a browser and checks two things: that the tabs keep their
 * place when department forms appear, and that what is said about forms agrees with what the forms
 * service answered. The later tests share openEyeCare and stub the service before calling it, so
 * that the panel meets the stubbed answer from its first render.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { customFormsService } from '#areas/forms/services/customFormsService';
import type { AvailableForm } from '#areas/forms/services/formPlaces';
import { ApiError } from '#core/http/ApiError';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { PatientOfDepartment } from './PatientOfDepartment';

// Otherwise the stubbed forms of one test would answer in the next.
afterEach(() => vi.restoreAllMocks());

test('the parts of a record stay under the pointer, whatever forms belong to the chosen one', async () => {
  const { user } = await startWork('department');
  const { departments } = await departmentWorkspaceService.myDepartments();
  const surgery = departments.find(({ name }) => name === 'Surgery')!;
  const { rows } = await departmentWorkspaceService.listEnrolments(surgery._id, { limit: 1 });
  await render(
    <VeltoProvider>
      <PatientOfDepartment
        department={surgery}
        enrolmentId={rows[0]!._id}
        user={user}
        onClose={() => {}}
        onOpenPatient={() => {}}
      />
    </VeltoProvider>,
  );
  const tab = page.getByRole('tab', { name: 'Treatment' });
  await expect.element(tab).toBeVisible();
  // Taken before the click, so that anything pushing the tabs down afterwards shows as a different
  // top.
  const top = tab.element().getBoundingClientRect().top;
  await tab.click();
  // The position is compared only once the forms are there; earlier, nothing could have moved yet.
  await expect.element(page.getByRole('region', { name: 'Department forms' })).toBeVisible();
  expect(tab.element().getBoundingClientRect().top).toBe(top);
});

/** The Eye Clinic has no built-in intake forms. */
async function openEyeCare() {
  const { user } = await startWork('department');
  const { departments } = await departmentWorkspaceService.myDepartments();
  const eyes = departments.find(({ name }) => name === 'Eye Clinic')!;
  const { rows } = await departmentWorkspaceService.listEnrolments(eyes._id, { limit: 1 });
  await render(
    <VeltoProvider>
      <PatientOfDepartment
        department={eyes}
        enrolmentId={rows[0]!._id}
        user={user}
        onClose={() => {}}
        onOpenPatient={() => {}}
      />
    </VeltoProvider>,
  );
  await page.getByRole('tab', { name: 'Eye care' }).click();
  // Leaves open how the sentence begins, as that is what the last test looks at. The callers count
  // elements without waiting, so the wait has to happen here.
  await expect.element(page.getByText(/ forms are set up for this department/)).toBeVisible();
}

// The number is both the switch for whether a form exists and the count of bars expected.
test.each([
  ['names the bar with those of the facility', 1],
  ['names no bar where there is none', 0],
])('a department without built-in intake forms %s', async (_, bars) => {
  // Holds just a few fields, hence the cast through unknown below.
  const form = { formCode: 'EYES', name: 'Eye test', requirement: 'optional', frequency: 'unlimited' };
  const forms = bars ? [form as unknown as AvailableForm] : [];
  vi.spyOn(customFormsService, 'available').mockResolvedValue({ forms, requiredMissing: [] });
  await openEyeCare();
  // The bar and the sentence pointing to it come and go together: one of each, or neither.
  expect(page.getByRole('region', { name: 'Department forms' }).elements()).toHaveLength(bars);
  expect(page.getByText(/"Department forms" bar above/).elements()).toHaveLength(bars);
});

test('forms of the facility that could not be loaded are not "no forms"', async () => {
  // A rejected request, as opposed to the empty list in the test above.
  vi.spyOn(customFormsService, 'available').mockRejectedValue(new ApiError('', { status: 500 }));
  await openEyeCare();
  await expect.element(page.getByText('The forms for this patient could not be loaded.')).toBeVisible();
  // This check does not wait, so it comes after the message about the failure is in sight.
  expect(page.getByText(/^No forms are set up/).elements()).toEqual([]);
});
