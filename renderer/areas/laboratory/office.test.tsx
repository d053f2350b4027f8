/*
 * Opens the main dialog of five office screens in a real browser and looks for serious
 * accessibility findings while it is open. Each case names the screen, the button that opens the
 * dialog and a button that must appear inside it.
 */
import type { ComponentType } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ScreenProps } from '#ui/shell/screen';
import { seriousFindings } from '#ui/testing/accessibility';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LabInvoiceList } from './billing/LabInvoiceList';
import { LabCalendarPage } from './calendar/LabCalendarPage';
import { LabInventoryPage } from './inventory/LabInventoryPage';
import { QualityControlPage } from './quality-control/QualityControlPage';
import { LabStaffPage } from './staff/LabStaffPage';

// The calendar's button carries a count, so it is matched by its ending, such as "3 Tasks"; for
// its dialog a button with whatever name will do.
test.each<[Screen: ComponentType<ScreenProps>, opens: string | RegExp, shows: string | RegExp]>([
  [QualityControlPage, '+ New QC Run', 'Create Run'],
  [LabInventoryPage, 'Add item', 'Save and add another'],
  [LabStaffPage, 'Add staff member', 'Send invitation'],
  [LabCalendarPage, /\d Tasks$/, /./],
  [LabInvoiceList, 'New invoice', 'Create invoice'],
])('what opens on "$1" is read by everybody', async (Screen, opens, shows) => {
  const { user } = await startLabWork('laboratory');
  const screen = await render(
    <VeltoProvider>
      <main>
        <Screen user={user} onNavigate={() => {}} onLogout={() => {}} />
      </main>
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('button', { name: opens }).first()).toBeVisible();
  await page.getByRole('button', { name: opens }).first().click();
  const dialog = page.getByRole('dialog');
  // Waiting for a button inside the dialog keeps the scan from running before its content is
  // there.
  await expect.element(dialog.getByRole('button', { name: shows }).first()).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await screen.unmount();
});
