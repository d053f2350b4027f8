/*
 * Drives the imaging worklist and its report page in the browser against simulated servers, and
 * checks both what is on the screen and what the servers hold afterwards. Before each test one
 * request that is in progress is picked; the helpers search for it by its number, open its report
 * and read it back. The tests make a server fail or change a record behind the page's back, act on
 * the page, and poll until the expected state appears. `world` and `request` are shared by the
 * helpers and set anew before each test, so nothing may use them earlier.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { processSyncQueue } from '#core/offline/syncEngine';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ImagingRequestsSection } from './requests/ImagingRequestsSection';

let world: TestWorld;
let request: Held;

beforeEach(async () => {
  ({ world } = await startWork('radiologist'));
  // The seeded records have to contain a request in progress; without one `request` is undefined
  // and the tests break at its first property.
  request = (await world.records('ehr', 'imaging-requests')).find(each => each.status === 'in_progress')!;
});

const show = () =>
  render(
    <VeltoProvider>
      <ImagingRequestsSection />
    </VeltoProvider>,
  );
const button = (name: string) => page.getByRole('button', { name });
/**
 * A function, not a constant: `request` is set before each test and replaced in one of them, so
 * its number has to be read at the time of the call.
 */
const row = () => page.getByRole('row').filter({ hasText: String(request.requestNumber) });
/**
 * Needs show() before it. It narrows the list to one row and leaves the test on the report page.
 */
async function beginReport() {
  await page.getByRole('searchbox').fill(String(request.requestNumber));
  // Its head and the one that was looked for: until then the row may move away under the pointer.
  await expect.poll(() => page.getByRole('row').elements()).toHaveLength(2);
  // Matched by its beginning only, so the button's name may go on after these words.
  await row()
    .getByRole('button', { name: /^Write report/ })
    .click();
}
/**
 * Reads the server's record and not the page. Passed to expect.poll as a function, it is asked
 * again until the record matches.
 */
const held = async () =>
  (await world.records('ehr', 'imaging-requests')).find(each => each._id === request._id);

test('a critical report without a connection says whom to tell, waits, and arrives', async () => {
  await show();
  await beginReport();
  await page.getByLabelText('Findings').fill('Free air under the diaphragm');
  await page.getByLabelText('Impression').fill('Perforation');
  await page.getByText('Critical', { exact: true }).click();
  expect(await seriousFindings()).toEqual([]);

  // The server goes down only after the form is filled in, so that signing is the step that meets
  // the failure.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Sign and publish').click();
  const warning = page.getByRole('alert').filter({ hasText: 'Nobody has been told of this critical result' });
  await expect.element(warning).toHaveTextContent(String(request.requestingClinicianName));
  await expect.element(warning).toBeInViewport();
  // The server must not have the report yet: this is what makes the warning on the page true.
  expect((await held())?.status).toBe('in_progress');

  await world.heal();
  // Sends what was queued at once, so the test does not depend on when the queue would run by
  // itself.
  await processSyncQueue({ force: true });
  await expect
    .poll(held)
    .toMatchObject({ status: 'reported', resultStatus: 'critical', impression: 'Perforation' });

  await button('Amend report').click();
  // No result status is chosen with the amendment, so signing it has to end in the message below
  // and not in a saved amendment.
  await page.getByLabelText('Amendment').fill('The air is in the bowel');
  await button('Sign amendment').click();
  await expect.element(page.getByText('Say whether this is normal.')).toBeVisible();
});

test('who may be pregnant is asked before rays reach her belly, and her answer stays with the picture', async () => {
  const patient = (await world.records('ehr', 'patients')).find(
    each => each.gender === 'female' && each.facilityId === request.facilityId && !each.isDeceased,
  )!;
  // Of somebody whose age nobody knows.
  await world.put('ehr', 'patients', [{ _id: patient._id, dateOfBirth: '' }]);
  const { _id, facilityId } = request;
  // The request was in progress, so it is set back to one that can still be started, with a body
  // part that calls for the question.
  const belly = { modality: 'ct_scan', bodyPart: 'Abdomen', status: 'requested', performedAt: '' };
  await world.put('ehr', 'imaging-requests', [{ _id, facilityId, patientId: patient._id, ...belly }]);
  await show();
  await page.getByRole('searchbox').fill(String(request.requestNumber));
  await expect.poll(() => page.getByRole('row').elements()).toHaveLength(2);
  await row().getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Start' }).click();
  // Pressed without an answer first: the examination must not start until one is chosen.
  await button('Start the examination').click();
  await expect.element(page.getByText('Please choose.')).toBeVisible();
  await page.getByLabelText('Not pregnant').click();
  await button('Start the examination').click();
  await expect.poll(held).toMatchObject({ status: 'in_progress', pregnancyAnswer: 'not_pregnant' });
});

test('what somebody writes stays when a colleague signs first', async () => {
  await show();
  await beginReport();
  await page.getByLabelText('Findings').fill('A second fracture');
  const signed = { status: 'reported', findings: 'One fracture', impression: 'Fracture' };
  await world.put('ehr', 'imaging-requests', [{ _id: request._id, ...signed }]);
  // The put changes the server's record only. This event is what makes the open page load it
  // again, while the text in the form is still unsent.
  emitDataChanged('imaging-requests', 'update');
  await expect.element(page.getByText('One fracture')).toBeVisible();
  await expect.element(page.getByText(/^This report was signed while you wrote yours/)).toBeVisible();
  await expect.element(page.getByLabelText('Findings')).toHaveValue('A second fracture');
});

test('a report that was signed unseen is shown, and not replaced', async () => {
  await show();
  await beginReport();
  await page.getByLabelText('Findings').fill('One fracture of two');
  await page.getByLabelText('Impression').fill('Fracture');
  await page.getByText('Abnormal', { exact: true }).click();
  const signed = { status: 'reported', findings: 'One fracture', impression: 'Fracture' };
  await world.put('ehr', 'imaging-requests', [{ _id: request._id, ...signed }]);
  // No change event was emitted here, so the page still offers the form and learns of the
  // colleague's report only while signing.
  await button('Sign and publish').click();
  await expect.element(page.getByText('One fracture', { exact: true })).toBeVisible();
  await expect.element(page.getByText(/^This report was signed while you wrote yours/)).toBeVisible();
  await expect.element(page.getByLabelText('Findings')).toHaveValue('One fracture of two');
  // The server still holds "One fracture" and not "One fracture of two", so the second report was
  // not written over the first.
  expect(await held()).toMatchObject(signed);
});

test('a report for another facility waits for its pictures, takes them along, and says whom to call', async () => {
  const items = await world.records('ehr', 'portal-items');
  // From here the helpers search for an item of the portal. held() looks among the imaging
  // requests, so this test reads its record with its own `item`.
  request = items.find(({ status }) => status === 'in_progress')!;
  await show();
  await beginReport();
  await page.getByLabelText('Findings').fill('Unstable fracture');
  // The impression is left empty on purpose: a report for another facility is accepted without
  // one.
  await page.getByText('Critical', { exact: true }).click();
  // A slow picture server keeps the upload running long enough for the first signature to be
  // refused.
  await world.fail({ server: 'pacs', mode: 'slow' });
  // A DICOM file starts with a preamble of 128 bytes, followed by the letters DICM. What follows
  // here names no patient.
  const picture = new File(['\0'.repeat(128), 'DICM', '\0'.repeat(64)], 'hand.dcm');
  await userEvent.upload(document.querySelector<HTMLElement>('input[type=file]')!, picture);
  await button('Sign and publish').click();
  await expect.element(page.getByText(/^The pictures are still being uploaded/)).toBeVisible();

  await world.heal();
  // The button shows that the upload has ended and its study is known; signing before that would
  // be refused again.
  await expect.element(button('View images')).toBeVisible();
  await button('Sign and publish').click();
  const item = async () =>
    (await world.records('ehr', 'portal-items')).find(({ _id }) => _id === request._id);
  // Any text will do as the study's id: what counts is that the upload's id travelled with the
  // report.
  await expect.poll(item).toMatchObject({
    status: 'resulted',
    findings: 'Unstable fracture',
    studyInstanceUid: expect.any(String),
  });

  const warning = page.getByRole('alert').filter({ hasText: 'Nobody has been told of this critical result' });
  await warning.getByRole('button', { name: 'Tell the doctor' }).click();
  await page.getByLabelText(/^Whom you told/).fill('Dr. Gande, read back');
  await button('They know of it').click();
  await expect.element(warning).not.toBeInTheDocument();
  expect(await item()).toMatchObject({ criticalAcknowledged: true });
});

test('when one of the two sources fails, the other is there, and nobody reads "none"', async () => {
  // Only the portal's path fails, so the same server still answers for the department's own
  // requests.
  await world.fail({ server: 'ehr', mode: 'nonsense', path: '/external-diagnostics/portal' });
  await show();
  const failure = page.getByText('The requests of other facilities could not be loaded.');
  await expect.element(failure).toBeVisible();
  await page.getByRole('searchbox').fill(String(request.requestNumber));
  await expect.element(row()).toBeVisible();

  await world.heal();
  await button('Try again').click();
  await expect.element(failure).not.toBeInTheDocument();
  // The search box still holds the number of the first request, which would hide rows with other
  // numbers.
  await page.getByRole('searchbox').fill('HT-6');
  await expect.element(page.getByRole('row').filter({ hasText: 'HT-6' }).first()).toBeVisible();
});
