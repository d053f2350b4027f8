/*
 * Renders the attendance section in a browser, with a hospital whose calendar day differs from
 * that of the computer, and checks which day it shows.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { wallTimeOf } from '#core/display/facilityTime';
import { formatDay, today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ShiftAttendanceSection } from './ShiftAttendanceSection';

test('who is at work today goes by the day that the hospital has, not by that of this computer', async () => {
  const { world, facilityId } = await startWork('admin', { sample: false });
  // These zones lie at UTC−12 and UTC+14, so their days always differ and at least one is not the
  // computer's. At 11:00 UTC on the 10th it is 23:00 on the 9th in one and 01:00 on the 11th in
  // the other.
  const timezone = ['Etc/GMT+12', 'Pacific/Kiritimati'].find(
    zone => wallTimeOf(new Date(), zone)?.day !== today(),
  )!;
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  await render(
    <VeltoProvider>
      <ShiftAttendanceSection onNavigate={() => {}} />
    </VeltoProvider>,
  );
  const there = formatDay(wallTimeOf(new Date(), timezone)?.day);
  await expect.element(page.getByText(there)).toBeVisible();
  // Going away and back shows that the Today button also uses the hospital's day.
  await page.getByRole('button', { name: 'Earlier' }).click();
  await page.getByRole('button', { name: 'Today' }).click();
  await expect.element(page.getByText(there)).toBeVisible();
});
