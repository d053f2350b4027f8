/*
 * Runs the doctor's home page, its patient flags and the identify dialog in a browser against a
 * test world. Before each test startWork supplies the world and the signed-in user; a test then
 * stores records or makes requests fail, acts through the page as a user would, and often reads
 * the records back. That way several tests prove what the server holds and not only what the
 * screen shows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { forgetFormularies } from '#areas/pharmacy/services/facilityFormularyCache';
import { localCache } from '#core/cache/localCache';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientFlags } from '../flags/PatientFlags';
import { usePatientFlagQueue } from '../flags/usePatientFlagQueue';
import type { DoctorPatient } from '../services/worklistRow';
import { DoctorHomePage } from './DoctorHomePage';
import { IdentifyPatientDialog } from './IdentifyPatientDialog';

let world: TestWorld;
let user: StoredSessionUser;
const onNavigate = vi.fn();

beforeEach(async () => {
  const work = await startWork('doctor');
  ({ world, user } = work);
  // The mock is shared by all tests, so calls from an earlier one would break the check that
  // nobody navigated.
  onNavigate.mockClear();
  forgetFormularies();
});

/**
 * Reads user at the time of the call, so it works with the one beforeEach has just set. Failures
 * meant for the first requests have to be in place before it.
 */
const open = () =>
  render(
    <VeltoProvider>
      <PatientFlags user={user} onNavigate={onNavigate} />
      <DoctorHomePage user={user} onNavigate={onNavigate} onLogout={() => {}} />
    </VeltoProvider>,
  );

const region = (name: string) => page.getByRole('region', { name });
const dialog = (name: string) => page.getByRole('dialog', { name });
/**
 * Looks the items up anew at each call, so a count follows the page. The region keeps list items
 * of other cards out.
 */
const results = () => region('Critical results').getByRole('listitem');

test('a critical result stays until the server has its answer, also where one source is silent', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/external-diagnostics' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/notifications' });
  await open();
  await expect.element(page.getByText(/^Patients whom nurses flag for you do not arrive/)).toBeVisible();
  await expect.element(page.getByRole('grid', { name: 'Worklist' })).toBeVisible();
  const failed = page.getByText('Critical results of outside providers could not be loaded.');
  await expect.element(failed).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  // Two of the three results that the other tests count remain, since the source of outside
  // providers is silent.
  await expect.poll(() => results().elements().length).toBe(2);

  // With times: 1 only the first signing is refused; the same button succeeds on the second click.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/acknowledge', times: 1 });
  await results().first().getByRole('button', { name: 'Acknowledge' }).click();
  const sign = dialog('Acknowledge this critical result?');
  await sign.getByRole('textbox').fill('Told the ward, repeat in one hour');
  await sign.getByRole('button', { name: 'Acknowledge & Sign' }).click();
  await expect.element(sign.getByRole('alert')).toBeVisible();
  // No polling is needed, because the alert already shows that the refusal has arrived. The result
  // must not have left the list by then.
  expect(results().elements()).toHaveLength(2);

  await sign.getByRole('button', { name: 'Acknowledge & Sign' }).click();
  await expect.poll(() => results().elements().length).toBe(1);
  // Exactly one record may be acknowledged. The note was typed only once, before the refusal, so
  // finding it here also proves that the dialog kept the text.
  const held = (await world.records('ehr', 'critical-results')).filter(row => row.acknowledgedAt);
  expect(held).toMatchObject([{ note: 'Told the ward, repeat in one hour', acknowledgedBy: user.id }]);
});

test('a critical picture of the own department stays until the doctor has seen it', async () => {
  // Borrows the patient and the facility of an existing request, so the new picture points at
  // records that the world knows.
  const [sample] = await world.records('ehr', 'imaging-requests');
  const image = {
    _id: 'img-1',
    patientId: sample!.patientId,
    facilityId: sample!.facilityId,
    doctorId: user.id,
  };
  const report = { status: 'reported', resultStatus: 'critical', reportedAt: new Date().toISOString() };
  await world.put('ehr', 'imaging-requests', [
    {
      ...image,
      ...report,
      studyDescription: 'Chest X-ray',
      findings: 'Air beside the lung',
      impression: 'Pneumothorax',
    },
  ]);
  const { unmount } = await open();
  const picture = results().filter({ hasText: 'Pneumothorax' });
  await expect.element(picture).toHaveTextContent('IMG');
  await picture.getByRole('button', { name: 'Seen' }).click();
  await expect.element(picture).not.toBeInTheDocument();
  // Opening the page a second time proves that "Seen" outlasts the mounted page. The three results
  // left are the ones that were there without the picture.
  await unmount();
  await open();
  await expect.poll(() => results().elements().length).toBe(3);
});

test('without the server the day shows as it was known last, and says of when', async () => {
  const { unmount } = await open();
  await expect.element(page.getByRole('grid', { name: 'Worklist' })).toBeVisible();
  await expect.poll(() => results().elements().length).toBe(3);
  // The first row of the grid is its header, hence slice(1). The name found here is looked for
  // again once the server is gone.
  const [first] = page.getByRole('grid', { name: 'Worklist' }).getByRole('row').elements().slice(1);
  const name = first?.querySelector('.ui-person-name')?.textContent ?? '';
  // By then medicines can be prescribed without a connection.
  await expect.poll(() => localCache.getCollection('facility-formulary').length).toBeGreaterThan(100);
  await unmount();

  // Without a path or a number of times, the failure covers the ehr server as a whole for the rest
  // of the test. What the second opening shows has to come from the device.
  await world.fail({ server: 'ehr', mode: 'status', status: 502 });
  await open();
  await expect.element(page.getByRole('grid', { name: 'Worklist' }).getByText(name)).toBeVisible();
  await expect.poll(() => results().elements().length).toBe(3);
  await expect.element(region('Worklist').getByText(/this is the copy on this device as of/)).toBeVisible();
});

test('a flagged patient stands before everything until the answer is on the server', async () => {
  const data = { kind: 'patient_flag', patientId: 'p1', patientName: 'Mary Kila', reason: 'Pressure 84/50' };
  // Both flags start unread. The one created at 08:00 is expected before the one from 07:00, so
  // the newest comes first.
  const flag = { recipientUserId: user.id, title: 'Flag', message: '', isRead: false, data };
  await world.put('ehr', 'notifications', [
    { ...flag, _id: 'f1', createdAt: '2026-01-02T08:00:00Z' },
    { ...flag, _id: 'f2', createdAt: '2026-01-02T07:00:00Z', data: { ...data, patientName: 'Tom Aihi' } },
  ]);
  await open();
  const alert = page.getByRole('alertdialog');
  await expect.element(alert.getByText('Mary Kila')).toBeVisible();
  await expect.element(alert.getByText('1 of 2')).toBeVisible();

  // The first attempt to mark the flag as read is refused, and the alert must stay on the same
  // patient. Only the second click, which the server accepts, moves on to the next one.
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/read', times: 1 });
  await alert.getByRole('button', { name: 'Mark reviewed' }).click();
  await expect.element(alert.getByRole('alert')).toBeVisible();
  await expect.element(alert.getByText('Mary Kila')).toBeVisible();
  await alert.getByRole('button', { name: 'Mark reviewed' }).click();
  await expect.element(alert.getByText('Tom Aihi')).toBeVisible();
  await alert.getByRole('button', { name: 'Later' }).click();
  await expect.element(alert).not.toBeInTheDocument();

  const held = await world.records('ehr', 'notifications');
  const isRead = (id: string) => held.find(({ _id }) => _id === id)?.isRead;
  // "Later" closes the alert without answering, so the second flag is still unread on the server.
  expect([isRead('f1'), isRead('f2')]).toEqual([true, false]);
});

test('whoever is flagged meanwhile waits behind the patient who is being read about', async () => {
  const flag = (_id: string, hour: number) => ({
    _id,
    recipientUserId: user.id,
    createdAt: `2026-01-02T0${hour}:00:00Z`,
    data: { kind: 'patient_flag', patientName: _id },
  });
  // Prints the state of the hook as text, so the test can follow it without the alert. Polling
  // every 100 ms lets a new flag turn up while the test waits.
  function Queue() {
    const { current, index, total } = usePatientFlagQueue(String(user.id), { pollMs: 100 });
    return <p>{`${current?.patientName}, ${index + 1} of ${total}`}</p>;
  }
  await world.put('ehr', 'notifications', [flag('Mary', 7)]);
  await render(
    <VeltoProvider>
      <Queue />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('Mary, 1 of 1')).toBeVisible();
  await world.put('ehr', 'notifications', [flag('Tom', 8)]);
  // Tom's flag is an hour newer and goes in front, so Mary moves from place 1 to 2. She must
  // remain the current patient all the same.
  await expect.element(page.getByText('Mary, 2 of 2')).toBeVisible();
});

test('a referral is read where it stands, and taken without leaving', async () => {
  await open();
  const inbox = region('Referral inbox');
  await expect.element(inbox.getByText('Ruptured spleen after a fall, needs theatre')).toBeVisible();
  await inbox.getByRole('button', { name: 'Accept' }).first().click();
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // Accepting opens a dialog on this page. Cancelling it leaves the referral in the inbox for the
  // second half of the test.
  expect(onNavigate).not.toHaveBeenCalled();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  const sent = (await world.records('ehr', 'referrals')).find(each => each.referralNumber === 'REF-400');
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === sent?.patientId);
  await inbox.getByRole('button', { name: String(patient?.fullName) }).click({ timeout: 10_000 });
  // Navigation carries the _id of the referral, not the number by which the test found it.
  expect(onNavigate).toHaveBeenCalledWith('referrals', { referralId: sent?._id });
});

test('whoever gets a name that has a record already is not treated without its allergies', async () => {
  // The patient needs allergies for the question to show, and a first name and birth date to type
  // into the form.
  const [known] = (await world.records('ehr', 'patients')).filter(
    each => (each.allergies as string[] | undefined)?.length && each.dateOfBirth && each.firstName,
  );
  const { firstName, lastName, allergies } = known as unknown as Record<string, string> & {
    allergies: string[];
  };
  // The record starts with an estimated birth date, so the last check can tell that a real date
  // clears the mark.
  const guessed = { dateOfBirth: '2020-01-01', dateOfBirthEstimated: true };
  await world.put('ehr', 'patients', [
    { _id: 'unknown', fullName: 'Unknown 7', isUnknownPatient: true, ...guessed },
  ]);
  // Holds only what this test needs of a row, hence the cast. patientUUID equals the _id of the
  // record stored above.
  const row = { patientUUID: 'unknown', name: 'Unknown 7' } as DoctorPatient;
  await render(
    <VeltoProvider>
      <IdentifyPatientDialog row={row} onClose={vi.fn()} />
    </VeltoProvider>,
  );
  await page.getByRole('textbox', { name: 'First name' }).fill(firstName!);
  await page.getByRole('textbox', { name: 'Last name' }).fill(lastName!);
  // The field is typed as day, month and year without separators: 1990-04-12 becomes "12041990".
  const [year, month, day] = String(known!.dateOfBirth).slice(0, 10).split('-');
  await page.getByRole('textbox', { name: 'Date of birth' }).fill(`${day}${month}${year}`);
  const save = page.getByRole('button', { name: 'Save identity' });
  await save.click();
  const question = dialog('Is this the same person?');
  await expect.element(question).toHaveTextContent(`Allergies: ${allergies.join(', ')}`);
  const stored = async () => (await world.records('ehr', 'patients')).find(({ _id }) => _id === 'unknown');
  const named = async () => (await stored())?.lastName;
  // While the question is open, nothing may have been written yet.
  expect(await named()).toBeUndefined();
  // The form behind has a button of the same name, so the search is limited to the question.
  await question.getByRole('button', { name: 'Save identity' }).click();
  await expect.poll(named).toBe(lastName);
  expect((await stored())?.dateOfBirthEstimated).toBe(false);
});
