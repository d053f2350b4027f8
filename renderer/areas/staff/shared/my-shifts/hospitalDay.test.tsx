/*
 * Renders three dialogs with the facility in a time zone whose day differs from that of the
 * computer, and expects both date fields to begin with the day of the facility.
 */
import type { ReactElement } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { wallTimeOf } from '#core/display/facilityTime';
import { today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { RecordLeaveDialog } from '../RecordLeaveDialog';
import { RequestLeaveDialog } from './RequestLeaveDialog';
import { UnavailableDialog } from './UnavailableDialog';

const none = async () => {};

test.each<[string, ReactElement]>([
  ['leave that is asked for', <RequestLeaveDialog key="" types={[]} onDone={none} onClose={none} />],
  ['an absence', <UnavailableDialog key="" reload={none} onClose={none} />],
  ['leave that is recorded', <RecordLeaveDialog key="" onClose={none} />],
])('%s begins with the day that the hospital has, not with that of this computer', async (_, dialog) => {
  const { world, facilityId } = await startWork('admin', { sample: false });
  // The two zones lie 26 hours apart and so are never on the same day, which means that at least
  // one differs from today here and the search finds a zone at any hour.
  const timezone = ['Etc/GMT+12', 'Pacific/Kiritimati'].find(
    zone => wallTimeOf(new Date(), zone)?.day !== today(),
  )!;
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  await render(<VeltoProvider>{dialog}</VeltoProvider>);
  // Turns the day around into the form the field shows: 2026-03-02 becomes "02 / 03 / 2026".
  const there = wallTimeOf(new Date(), timezone)!.day.split('-').reverse().join(' / ');
  await expect.element(page.getByRole('textbox', { name: /^(From|Start Date)/ })).toHaveValue(there);
  await expect.element(page.getByRole('textbox', { name: /^(To|End Date)/ })).toHaveValue(there);
});
