/*
 * Drives the intensive care pages, dialogs and alerts in a real browser and reads the results as a
 * user would, by role, label and visible text. Most tests begin with startWork, whose world can
 * make a server fail, heal it again and list the requests it got. The alert feed is shared by the
 * whole module, so the tests that feed it directly empty it before and after.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Dialog } from '#ui/dialogs/Dialog';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { icuAdmissionOf, icuAdmissionsService } from '../services/icuAdmissionsService';
import { icuLiveUpdates } from '../services/icuNews';
import { alertFeed } from './alertFeed';
import { offerStay } from './alertToasts';
import { IcuAdmissionsPage } from './IcuAdmissionsPage';
import { IcuAlertWatch } from './IcuAlertWatch';
import { IcuHistoryCard } from './IcuHistoryCard';
import { IcuRoundsPage } from './IcuRoundsPage';
import { IcuVitalsChartDialog } from './IcuVitalsChartDialog';
import { IcuVitalsEntryDialog } from './IcuVitalsEntryDialog';

test('values of several patients: what fails stays typed, and is sent again alone', async () => {
  const { world, user } = await startWork('headnurse');
  await render(
    <VeltoProvider>
      <IcuAdmissionsPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  // The stays are read through the service, so the names and ids used below are those of the page.
  const stays = (await icuAdmissionsService.getActiveAdmissions({ scope: 'unit' })).slice(0, 3);
  const names = stays.map(stay => stay.patient.name);
  for (const name of names) await page.getByRole('checkbox', { name: `Select ${name}`, exact: true }).click();
  await page.getByRole('button', { name: 'Record Vitals', exact: true }).click();
  const box = (name: string) => page.getByRole('textbox', { name: `Heart Rate, ${name}`, exact: true });
  for (const [at, name] of names.entries()) await box(name).fill(String(90 + at));
  // The path holds the id of the second stay, so that patient's request is refused while the other
  // two go through.
  const failing = `/icu/admissions/${stays[1]!._id}/vitals`;
  await world.fail({ server: 'ehr', mode: 'status', status: 403, method: 'POST', path: failing });
  await page.getByRole('button', { name: 'Save Vitals' }).click();
  await expect
    .element(page.getByText('2 of 3 saved — 1 failed. The failed entries are still open.'))
    .toBeVisible();
  // Saved boxes are emptied; the second keeps its 91, which is 90 plus its index 1.
  expect(names.map(name => (box(name).element() as HTMLInputElement).value)).toEqual(['', '91', '']);

  await world.heal();
  await page.getByRole('button', { name: 'Save Vitals' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(await seriousFindings()).toEqual([]);
  const sent = (await world.requests('ehr')).filter(
    ({ method, path }) => method === 'POST' && path.endsWith('/vitals'),
  );
  // Three requests from the first press and one from the second. Sending everyone again would have
  // made six.
  expect(sent).toHaveLength(4);
});

test('how the ventilator was set is read at the next change and beside the vital signs', async () => {
  await startWork('headnurse');
  const [stay] = await icuAdmissionsService.getActiveAdmissions({ scope: 'unit' });
  const set = (recordedAt: string, fio2: number) =>
    icuAdmissionsService.recordVentilatorSettings(stay!._id, { recordedAt, mode: 'simv', fio2, peep: 8 });
  // The newer setting is stored first and the older one after it, so that an order by arrival
  // would give a different result from an order by recordedAt.
  await set(new Date(Date.now() - 60_000).toISOString(), 45);
  await set(new Date(Date.now() - 3_600_000).toISOString(), 60);
  const shown = await render(
    <VeltoProvider>
      <IcuVitalsChartDialog admission={stay!} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByText('Ventilator', { exact: false }).first().click();
  const rows = page.getByRole('table', { name: 'Ventilator Settings' }).getByRole('row');
  // The text of the cells runs together: mode SIMV, FiO₂ 45, PEEP 8, then a dash for a setting
  // that was not given. Rows count from 0, and the values begin at 1.
  await expect.element(rows.nth(1)).toHaveTextContent(/SIMV458—/);
  await expect.element(rows.nth(2)).toHaveTextContent(/SIMV608—/);
  // The chart has to go first, or its texts could answer the queries meant for the entry dialog.
  await shown.unmount();
  await render(
    <VeltoProvider>
      <IcuVitalsEntryDialog admissions={[stay!]} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Add Ventilator Settings' }).click();
  // 45 and not 60: the latest setting by its recorded time, although the other one was stored
  // last.
  await expect.element(page.getByText(/^Last set .*: SIMV · FiO₂ 45 % · PEEP 8 cmH₂O$/)).toBeVisible();
});

test('the next ward reads what intensive care has written of its patient, and of nobody else', async () => {
  const { world } = await startWork('nurse');
  const ends = await world.records<{ patientId: string; dischargeSummary: string }>('ehr', 'icu-ends');
  const [own, other] = ends;
  // Spreading each record keeps its patientId, so the card still has to tell the two apart. The
  // second text is a marker that would show up if it did not.
  await world.put('ehr', 'icu-ends', [
    { ...own, followUpInstructions: 'Stop furosemide on Monday' },
    { ...other, dischargeSummary: 'Of somebody else' },
  ]);
  await render(
    <VeltoProvider>
      <IcuHistoryCard patientId={own!.patientId} />
    </VeltoProvider>,
  );
  // Waiting for the patient's own summary gives the last check its meaning: before the records
  // arrive, nobody else's text would be there either.
  await expect.element(page.getByText(own!.dischargeSummary)).toBeVisible();
  await expect.element(page.getByText('Stop furosemide on Monday')).toBeVisible();
  expect(page.getByText('Of somebody else').elements()).toEqual([]);
});

test('whoever covers a unit is told, on any view, while neither channel nor server brings critical values', async () => {
  const { world, user } = await startWork('headnurse');
  await render(
    <VeltoProvider>
      <IcuAlertWatch user={user} onNavigate={() => {}} />
      <IcuAdmissionsPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  // The channel must be up before the server goes down, so that the warning comes from a loss and
  // not from a connection still being made.
  await expect.poll(() => icuLiveUpdates.status()).toBe('connected');
  await world.fail({ server: 'ehr', mode: 'down' });
  const deaf = page.getByText(/Critical values from intensive care do not arrive here/);
  await expect.element(deaf).toBeVisible();
  // Two warnings that say nearly the same would only make her wonder which one holds.
  const late = page.getByText(/Critical alerts do not arrive here at once/);
  // In the document but not visible: the page's own warning still exists and is merely hidden
  // while the broader one is shown.
  await expect.element(late).toBeInTheDocument();
  await expect.element(late).not.toBeVisible();
  await world.heal();
  await expect.element(deaf).not.toBeInTheDocument();
});

test('a critical value is said once, whichever way it came, and stays until somebody clicks it', () => {
  alertFeed.forget();
  const recordedAt = '2026-03-01T08:00:00.000Z';
  // This reading and the message "a1" below have different ids but share the stay and the time,
  // which makes them one alert.
  const stay = icuAdmissionOf({
    _id: 's1',
    patientName: 'Mary Kila',
    latestVitals: { _id: 'r1', recordedAt, isCriticalAlert: true },
  });
  alertFeed.hear({ id: 'a1', admissionId: 's1', patientName: 'Mary Kila', createdAt: recordedAt });
  alertFeed.look([stay]);
  // A repeat without the patient's name must neither add an alert nor spoil the text already
  // shown.
  alertFeed.hear({ id: 'a1', admissionId: 's1', createdAt: recordedAt });
  expect(alertFeed.getAlerts()).toHaveLength(1);
  const said = page.getByText(/^Critical alert — Mary Kila: requires immediate attention/).elements();
  expect(said).toHaveLength(1);

  // Corrected, then mistyped again: a reading that becomes critical anew is told anew.
  const corrected = { ...stay, latestVitals: { ...stay.latestVitals, isCriticalAlert: false } };
  // The reading is no longer critical, so its alert leaves the screen and a single notice of the
  // correction takes its place.
  alertFeed.recheck([corrected]);
  expect(page.getByText(/^Critical alert — Mary Kila/).elements()).toEqual([]);
  const [takenBack, ...others] = page.getByText('Mary Kila: the critical value was corrected.').elements();
  expect(others).toEqual([]);
  (takenBack as HTMLElement).click();
  // The live channel tells of it, and nothing may have been taken for told before.
  alertFeed.recheck([stay]);
  // If recheck had already marked the reading as told, this look would stay silent. The second
  // look must add nothing, so the list grows from one alert to two.
  alertFeed.look([stay]);
  alertFeed.look([stay]);
  expect(alertFeed.getAlerts()).toHaveLength(2);

  alertFeed.hear({ id: 'c1', message: 'Heart rate 18 bpm' });
  alertFeed.hear({ id: 'c1', message: 'Heart rate 18 bpm' });
  alertFeed.hear({ id: 'c1', message: 'Heart rate 17 bpm' });
  // The same id with the same message is a repeat, but a changed message is news: 18 bpm counts
  // once and 17 bpm once more, which makes 2 + 2 = 4.
  expect(alertFeed.getAlerts()).toHaveLength(4);

  // With the 4 from before this would make 55. The list is cut to 50 with the newest first, so b50
  // stands at the top.
  for (let at = 0; at < 51; at++) alertFeed.hear({ id: `b${at}` });
  expect(alertFeed.getAlerts()).toHaveLength(50);
  expect(alertFeed.getAlerts()[0]).toMatchObject({ id: 'b50', source: 'socket' });
  alertFeed.forget();
});

/**
 * Renders nothing, but reports unsaved work for as long as it is mounted, so that leaving raises
 * the question with "Keep editing".
 */
function Typed() {
  useUnsaved(true);
  return null;
}

test('each patient has one alert, the newest on top with bed and value; from the fourth on they are counted', async () => {
  alertFeed.forget();
  // The minute follows the bed unless given, so a higher bed is the newer alert. Bed 1 is heard
  // again at minute 9 below, which makes it the newest of all.
  const hear = (bed: number, reason: string, minute = bed) =>
    alertFeed.hear({
      id: `${bed} ${minute}`,
      admissionId: `s${bed}`,
      patientName: `Patient ${bed}`,
      bedNumber: `ICU-0${bed}`,
      message: 'Critical vitals detected',
      reason,
      createdAt: new Date(2026, 2, 1, 8, minute).toISOString(),
    });
  for (const bed of [1, 2, 3, 4, 5]) hear(bed, 'SpO₂ 80 %');
  hear(1, 'Heart rate 30 bpm', 9);
  // Toasts can be in the document without being displayed, so only those that can be seen are
  // read.
  const shown = () =>
    [...document.querySelectorAll<HTMLElement>('.toast')]
      .filter(toast => toast.checkVisibility())
      .map(toast => toast.textContent);
  // Five patients, six alerts: the second one of bed 1 replaces its first and moves to the top.
  // Three are written out; beds 3 and 2 are counted.
  expect(shown()).toEqual([
    'Critical alert — ICU-01 · Patient 1: Heart rate 30 bpm, 08:09',
    'Critical alert — ICU-05 · Patient 5: SpO₂ 80 %, 08:05',
    'Critical alert — ICU-04 · Patient 4: SpO₂ 80 %, 08:04',
    '2 more critical alerts',
  ]);
  const opened: (string | undefined)[] = [];
  // The callback receives the id of the stay whose alert was clicked; the returned function ends
  // the offer.
  const end = offerStay(id => opened.push(id));
  await page.getByText(/Patient 5/).click();
  expect(opened).toEqual(['s5']);
  // Beds 1, 4 and 3 written out, and the count for bed 2.
  expect(shown()).toHaveLength(4);

  // A dialog may reach over the place of the alerts.
  const { unmount } = await render(
    <VeltoProvider>
      <Dialog title="Record birth" onClose={() => {}}>
        <input aria-label="Nurse" />
      </Dialog>
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // With the dialog open, just the newest alert is written out; beds 4, 3 and 2 go into the count.
  expect(shown()).toEqual([
    'Critical alert — ICU-01 · Patient 1: Heart rate 30 bpm, 08:09',
    '3 more critical alerts',
  ]);
  await page.getByText('3 more critical alerts').click();
  // A double click must dismiss one alert, not also the next one that moves up under the pointer.
  // Beds 4, 3 and 2 are still there afterwards, so pressing the count took none away.
  await page.getByRole('button', { name: 'Dismiss' }).first().dblClick();
  expect(shown()).toEqual([
    'Critical alert — ICU-04 · Patient 4: SpO₂ 80 %, 08:04',
    '2 more critical alerts',
  ]);
  await unmount();
  // Without the dialog there is room for three again, and no count is needed.
  expect(shown()).toHaveLength(3);

  // Who is asked about something typed, and stays with it, has seen none of them.
  hear(6, 'SpO₂ 80 %');
  const form = await render(
    <VeltoProvider>
      <Typed />
    </VeltoProvider>,
  );
  // Beds 6, 4 and 3 are written out and bed 2 is counted. Neither a pressed alert nor the pressed
  // count may change this while the user keeps editing.
  const alerts = shown();
  for (const pressed of [/Patient 6/, /^1 more critical alert$/]) {
    await page.getByText(pressed).click();
    await page.getByRole('button', { name: 'Keep editing' }).click();
    await expect.poll(shown).toEqual(alerts);
  }
  await form.unmount();
  // With nothing unsaved the same press goes through: the list empties, and the stay opened last
  // is that of bed 2, which was behind the count.
  await page.getByText('1 more critical alert').click();
  await expect.poll(shown).toEqual([]);
  expect(opened.at(-1)).toBe('s2');
  // The offer and the feed outlive this test, so both are ended here.
  end();
  alertFeed.forget();
  expect(shown()).toEqual([]);
});

test('the round begins with the patients who were looked at: those of the unit for whoever has none', async () => {
  const { user } = await startWork('headnurse');
  // Records where the first page wants to go. The second argument of that call is what the rounds
  // page gets as its initialOptions.
  const leave = vi.fn();
  const stand = { user, onNavigate: leave, onLogout: () => {} };
  const shown = await render(
    <VeltoProvider>
      <IcuAdmissionsPage {...stand} />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/^No patients are assigned to you yet/)).toBeVisible();
  await page.getByRole('button', { name: 'Rounds' }).click();
  await shown.unmount();
  await render(
    <VeltoProvider>
      <IcuRoundsPage {...stand} initialOptions={leave.mock.lastCall?.[1]} />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('heading', { name: 'Vitals History' })).toBeVisible();
});
