/*
 * Drives the anaesthesia section in a real browser against a world that `startWork` fills for a
 * doctor. Both tests pick a booking without an anaesthesia record, so that the section starts from
 * "Add Anaesthesia Record", then type and click as a person would. What comes of it is read from
 * the page or, for saved doses, from the service.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { AnaesthesiaRecordSection } from './AnaesthesiaRecordSection';

test('doses that were typed before the session ended stand there again, beside those of a colleague', async () => {
  const { world } = await startWork('doctor');
  const records = await world.records('ehr', 'theatre-anaesthesia');
  const bookings = await world.records('ehr', 'theatre-bookings');
  // The assertion needs at least one booking without a record in the started world; with a record
  // the section would not begin at "Add Anaesthesia Record".
  const { _id } = bookings.find(each => records.every(({ bookingId }) => bookingId !== each._id))!;
  const booking = await operatingTheatresService.getBookingById(_id);
  const section = (
    <VeltoProvider>
      <AnaesthesiaRecordSection bookingId={_id} booking={booking} canManage />
    </VeltoProvider>
  );
  const before = await render(section);
  await page.getByRole('button', { name: 'Add Anaesthesia Record' }).click();
  await page.getByRole('textbox', { name: 'Agent name' }).fill('Ketamine');
  await userEvent.keyboard('{Enter}');
  // The emptied field shows that Enter moved Ketamine into the list, before the session ends.
  await expect.element(page.getByRole('textbox', { name: 'Agent name' })).toHaveValue('');
  // The event comes while the section is still mounted with the unsaved dose; unmounting
  // afterwards drops its component state, so the second render cannot simply remember it.
  raise('velto:session-expired', { message: 'Session expired' });
  await before.unmount();
  await operatingTheatresService.createAnaesthesiaRecord(_id, {
    theatreBookingId: _id,
    agents: [{ drug: 'Propofol', dose: '100 mg', route: 'IV', time: '10:05' }],
  });

  await render(section);
  await page.getByRole('button', { name: 'Update' }).click();
  await expect.element(page.getByRole('button', { name: 'Edit Record' })).toBeVisible();
  const saved = await operatingTheatresService.getAnaesthesiaByBooking(_id);
  // The colleague's saved dose comes first and the restored one after it: neither replaces the
  // other.
  expect(saved?.agents.map(({ drug }) => drug)).toEqual(['Propofol', 'Ketamine']);
});

test('suxamethonium is asked about where the potassium is dangerously high, typed and kept, until the operation is over, and is saved all the same', async () => {
  const { world } = await startWork('doctor');
  const records = await world.records('ehr', 'theatre-anaesthesia');
  const bookings = await world.records('ehr', 'theatre-bookings');
  const { _id, patientId, facilityId } = bookings.find(each =>
    records.every(({ bookingId }) => bookingId !== each._id),
  )!;
  const resultedAt = new Date().toISOString();
  // The result belongs to the patient and facility of the booking and is dated now. It is stored
  // before the section renders.
  await world.put('ehr', 'critical-results', [
    { _id: 'k', patientId, facilityId, testName: 'Potassium', value: '6.8 mmol/L', resultedAt },
  ]);
  const booking = await operatingTheatresService.getBookingById(_id);
  // Only the status differs between the renders, so a warning that goes away goes because of it.
  const sectionOf = (status: string) => (
    <VeltoProvider>
      <AnaesthesiaRecordSection bookingId={_id} booking={{ ...booking, status }} canManage />
    </VeltoProvider>
  );
  const { rerender } = await render(sectionOf('in_progress'));
  await page.getByRole('button', { name: 'Add Anaesthesia Record' }).click();
  const agent = page.getByRole('textbox', { name: 'Agent name' });
  // One pattern covers the warning with and without the agent's name in front, and `\s` also
  // accepts a non-breaking space before the unit.
  const warning = page.getByText(/^(Sux – )?Potassium 6\.8\smmol\/L.*: Sux raises it further/);
  // The same potassium says nothing against Rocuronium: the agent decides.
  await agent.fill('Rocuronium');
  await expect.element(warning).not.toBeInTheDocument();
  await agent.fill('Sux');
  await expect.element(warning).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(agent).toHaveValue('');
  // The field is empty by now, so this warning comes from the dose in the list.
  await expect.element(warning).toBeVisible();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByRole('button', { name: 'Edit Record' })).toBeVisible();
  await expect.element(warning).toBeVisible();
  // What is found weeks later says nothing about what was given then.
  await rerender(sectionOf('completed'));
  await expect.element(warning).not.toBeInTheDocument();
  await page.getByRole('button', { name: 'Edit Record' }).click();
  // Neither the kept dose nor a newly typed one is asked about once the operation is completed.
  await agent.fill('Sux');
  await expect.element(warning).not.toBeInTheDocument();
});
