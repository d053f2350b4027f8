/*
 * Drives the inbox in a browser on the records that `startLabWork` provides, and changes those
 * records to bring about each situation. The order of steps carries the meaning: the first two
 * tests write their records before rendering, while the last one opens a dialog first and then
 * changes the records underneath it. That change reaches the screen through the event for
 * 'lab-requests'.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { IncomingRequestsInbox } from './IncomingRequestsInbox';

test('a request says what everybody has to know of its patient', async () => {
  const { world, user } = await startLabWork('laboratory');
  // The request needs a patient identifier, because the name and the risk written next are tied to
  // it by that alone.
  const { patientId } = (await world.records('lis', 'requests')).find(
    each => each.status === 'pending' && each.patientId,
  )!;
  await world.put('ehr', 'patients', [{ _id: String(patientId), fullName: 'Ruth Namaliu' }]);
  // The risk stands in an assessment of its own, neither on the patient nor on the request, so the
  // warning has to be brought together by `patientId`.
  const risk = { patientId, riskToSelf: 'high', assessedOn: '2099-01-05', createdAt: '2099-01-05T08:00:00Z' };
  await world.put('ehr', 'psych-risk-assessments', [{ _id: 'alone', ...risk }]);
  await render(
    <VeltoProvider>
      <IncomingRequestsInbox user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page
    .getByRole('row', { name: /Ruth Namaliu/ })
    .first()
    .click();
  await expect.element(page.getByText('High risk of suicide')).toBeVisible();
});

test('"Today" holds what still waits from yesterday, and the refused samples stand under "All"', async () => {
  const { world, user } = await startLabWork('laboratory');
  const requests = await world.records('lis', 'requests');
  const waiting = requests.find(each => each.status === 'pending' && each.patientId && !each.isExternal)!;
  const refused = requests.find(each => each.specimenRejected)!;
  // Three days of 86,400,000 milliseconds each: before today at whatever hour the test runs, so
  // only its pending state can keep it under "Today".
  const requestDate = new Date(Date.now() - 3 * 86_400_000).toISOString();
  await world.put('lis', 'requests', [{ _id: waiting._id, requestDate, priority: 'stat' }]);
  await render(
    <VeltoProvider>
      <IncomingRequestsInbox user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Period' }).click();
  await page.getByRole('option', { name: 'Today' }).click();
  const search = page.getByPlaceholder('Patient, number or doctor');
  await search.fill(String(waiting.requestNumber));
  await expect.element(page.getByRole('button', { name: /^Accept / })).toBeVisible();
  // The search is changed while the pending tab is still chosen; the refused sample is expected
  // once "All" is opened.
  await search.fill(String(refused.requestNumber));
  // The tab's label goes on with a count, so only its beginning is matched.
  await page.getByText(/^All \(/).click();
  await expect.element(page.getByRole('button', { name: /^Recollect / })).toBeVisible();
});

test('who is about to accept a request reads that its patient has died meanwhile', async () => {
  const { world, user } = await startLabWork('laboratory');
  await render(
    <VeltoProvider>
      <IncomingRequestsInbox user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page
    .getByRole('button', { name: /^Accept / })
    .first()
    .click();
  const submit = page.getByRole('dialog').getByRole('button', { name: 'Approve request' });
  // Waiting for the enabled button first shows that the later lock comes from the change, not from
  // a dialog that was still loading.
  await expect.element(submit).toBeEnabled();
  // The dialog was opened for whichever row came first, so all the pending requests and their
  // patients are changed, and the opened one is surely among them.
  const waiting = (await world.records('lis', 'requests')).filter(each => each.status === 'pending');
  await world.put(
    'lis',
    'requests',
    waiting.map(({ _id }) => ({ _id, status: 'cancelled' })),
  );
  await world.put(
    'ehr',
    'patients',
    waiting.map(({ patientId }) => ({ _id: String(patientId), isDeceased: true })),
  );
  // The inbox reloads on this event, and the open dialog then finds its request again among the
  // new rows.
  emitDataChanged('lab-requests');
  await expect.element(page.getByText(/ has died\. This request was cancelled\.$/)).toBeVisible();
  await expect.element(submit).toBeDisabled();
});
