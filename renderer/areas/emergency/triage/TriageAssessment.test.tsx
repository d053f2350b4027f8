/*
 * Works the triage form in a browser as a person would, and reads back through emergencyService
 * what the visit then holds. Each test signs in with startWork and takes visits that are still
 * 'arrived'. Between them they follow a triage through a warning and a lost connection, two
 * triages of which the later measured less, and a form that is closed by the end of a session and
 * opened again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { formatDateTime } from '#core/kit/dates';
import { processSyncQueue } from '#core/offline/syncEngine';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { emergencyService } from '../services/emergencyService';
import { triageSteps } from '../services/triageFields';
import { TriageAssessment } from './TriageAssessment';
import { TriageVisitSummary } from './TriageHistory';
import { measuredBefore } from './triageRules';

// The last test replaces Date. Putting the clock back here, not at its end, also works when that
// test fails half-way.
afterEach(() => void vi.useRealTimers());

test('somebody with critical values is not sorted among those who can wait without a question', async () => {
  // The window is too low to show the whole form at once; the check below that the levels are in
  // view would prove nothing in a taller one.
  await page.viewport(1300, 700);
  const { world } = await startWork('headnurse');
  const [visit] = await emergencyService.getAllV2({ status: 'arrived' });
  const { _id, patientId, patientName } = visit!;
  await render(
    <VeltoProvider>
      <TriageAssessment
        patient={{ _id: patientId, name: patientName }}
        emergencyVisitId={_id}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  await page.getByRole('textbox', { name: 'SpO₂' }).fill('82');
  await page.getByRole('textbox', { name: 'Temperature' }).fill('41');
  // At the foot of the form the levels are out of sight.
  await page.getByText('Draw a body map next').click();
  await page.getByRole('button', { name: 'Save triage' }).click();
  // Being in the document is not enough: after a failed save the form has to bring the levels back
  // into view.
  await expect.element(page.getByText('Choose a triage category')).toBeInViewport();
  await page.getByRole('radio', { name: /Non-urgent/ }).click();
  // This sign is the third finding in the question below, beside SpO₂ 82 and a temperature of 41.
  await page.getByText('Seizure', { exact: true }).click();
  await page.getByRole('button', { name: 'Save triage' }).click();
  await expect.element(page.getByText('3 findings are critical. Keep Non-urgent?')).toBeVisible();
  await page.getByRole('button', { name: 'Choose another category' }).click();
  // Asks the service anew at each call, so it tells what is stored and not what the form shows. An
  // empty text means that no triage has been recorded.
  const kept = async () => (await emergencyService.getById(_id)).triageTime;
  // Asking the question, and turning back from it, must not have saved anything.
  expect(await kept()).toBe('');
  await page.getByRole('radio', { name: /Emergency/ }).click();
  // Without a connection no alarm begins.
  await world.fail({ server: 'ehr', mode: 'cut' });
  // Under Emergency no question comes between, so this press saves. With the connection cut the
  // triage waits on this device, and the warning has to name what nobody else can see yet.
  await page.getByRole('button', { name: 'Save triage' }).click();
  const told = page.getByText(/nobody else hears of it before there is a connection/);
  await expect.element(told).toHaveTextContent('SpO₂ 82');
  await world.heal();
  // Sends what waits now instead of at some later time. Only after that may the warning disappear
  // and the visit carry a triage time.
  await processSyncQueue({ force: true });
  await expect.element(told).not.toBeInTheDocument();
  await expect.poll(kept).not.toBe('');
});

test('what only an earlier triage has found never stands under the time of the last one', async () => {
  await startWork('headnurse');
  const [visit] = await emergencyService.getAllV2({ status: 'arrived' });
  const at = (minutesAgo: number) => new Date(Date.now() - minutesAgo * 60_000).toISOString();
  // The two times differ by a minute, so that each article below can be recognised by its own.
  const [first, second] = [at(2), at(1)];
  await emergencyService.recordTriage(visit!._id, {
    vitals: { oxygenSaturation: 88, temperature: 36 },
    triageAssessment: { avpu: 'pain' },
    recordedAt: first,
  });
  // This one measures temperature alone. Oxygen and AVPU are then known only from the first
  // triage, while 39 replaces the earlier 36.
  await emergencyService.recordTriage(visit!._id, { vitals: { temperature: 39 }, recordedAt: second });
  const triaged = await emergencyService.getById(visit!._id);
  const fields = triageSteps().flatMap(step => step.fields);
  const before = measuredBefore(fields, triaged);
  // Oxygen comes from the earlier triage and must have something in brackets behind it; the
  // temperature belongs to the last one, so its text has to end with the unit.
  expect(before).toContainEqual(expect.stringMatching(/^SpO₂ 88.%.\(.+\)$/));
  expect(before).toContainEqual(expect.stringMatching(/^Temperature 39.°C$/));
  const screen = await render(
    <VeltoProvider>
      <TriageVisitSummary visit={triaged} />
    </VeltoProvider>,
  );
  // The newer triage stands first, so the order of these two names depends on the order on the
  // screen.
  const [last, earlier] = screen.getByRole('article').all();
  await expect.element(last!).toHaveTextContent(formatDateTime(second));
  await expect.element(last!).not.toHaveTextContent(/SpO2|AVPU/);
  await expect.element(earlier!).toHaveTextContent(formatDateTime(first));
  await expect.element(earlier!).toHaveTextContent('AVPU: Pain');
});

test('a triage that the end of a session cut off goes on for this patient alone, but not with old findings', async () => {
  await startWork('headnurse');
  const [visit, other] = await emergencyService.getAllV2({ status: 'arrived' });
  // Without an argument this draws the first visit; the other one is passed to show that kept
  // entries stay with their patient.
  const triageOf = ({ _id, patientId, patientName } = visit!) => (
    <VeltoProvider>
      <TriageAssessment
        patient={{ _id: patientId, name: patientName }}
        emergencyVisitId={_id}
        onClose={() => {}}
      />
    </VeltoProvider>
  );
  const open = (of = visit) => render(triageOf(of));
  const happened = page.getByLabelText('What happened');
  const oxygen = page.getByRole('textbox', { name: 'SpO₂' });
  const first = await open();
  await happened.fill('Fell from a palm');
  await oxygen.fill('88');
  // Raised while the form is still mounted, as it can only put its entries aside before it is
  // taken down.
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();

  // The other patient's form is opened in between: it must neither show what was kept nor use it
  // up, since the first patient's form has to find it afterwards.
  const next = await open(other);
  await expect.element(happened).toHaveValue('');
  await next.unmount();
  const again = await open();
  await expect.element(happened).toHaveValue('Fell from a palm');
  await expect.element(oxygen).toHaveValue('88');

  // The form is drawn anew with every look at the server, and nobody has entered anything since.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * 60_000 });
  // An hour has passed on the clock, but nothing was typed. The second end of the session must
  // keep the time of the real entry; taking the time of this redraw would make the old 88 look
  // fresh.
  await again.rerender(triageOf());
  raise('velto:session-expired', { message: 'Session expired' });
  await again.unmount();
  await open();
  // The story of the accident doesn't age and returns to its field. The oxygen does: its field
  // stays empty, and the 88 is only mentioned with a request to look again.
  await expect.element(happened).toHaveValue('Fell from a palm');
  await expect.element(oxygen).toHaveValue('');
  await expect.element(page.getByText(/^You had found until .*: SpO₂ 88.%\. Look again/)).toBeVisible();
});
