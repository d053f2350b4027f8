/*
 * Runs one test over a table of screens and opens each of them twice. With a working server, a
 * button that belongs to the screen has to appear and the accessibility check must find nothing
 * serious. Then the server answers nonsense, and the reopened screen has to say so instead of
 * claiming that there is nothing.
 */
import type { ComponentType } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ScreenProps } from '#ui/shell/screen';
import { seriousFindings } from '#ui/testing/accessibility';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LabAnalyticsView } from './analytics/LabAnalyticsView';
import { LabInvoiceList } from './billing/LabInvoiceList';
import { LabCalendarPage } from './calendar/LabCalendarPage';
import { SampleCollectionsView } from './collection/SampleCollectionsView';
import { ResultsDispatchView } from './dispatch/ResultsDispatchView';
import { EquipmentAndTestsView } from './equipment/EquipmentAndTestsView';
import { LabHome } from './home/LabHome';
import { IncomingRequestsInbox } from './incoming/IncomingRequestsInbox';
import { LabInventoryPage } from './inventory/LabInventoryPage';
import { LabPatientHistory } from './patients/LabPatientHistory';
import { QualityControlPage } from './quality-control/QualityControlPage';
import { LaboratorySettingsPage } from './settings/LaboratorySettingsPage';
import { LabStaffPage } from './staff/LabStaffPage';

/**
 * Each row holds the screen, the name of a button it shows when all is well, and a text it must
 * not show when the server fails. For the settings that text is a message of success, not one of
 * an empty list.
 */
const screens: [Screen: ComponentType<ScreenProps>, shows: string | RegExp, empty: string][] = [
  [LabHome, /^Accept /, 'No test requests yet'],
  [IncomingRequestsInbox, /^Accept /, 'No requests here'],
  [SampleCollectionsView, /^Collect /, 'No samples'],
  [ResultsDispatchView, /^Dispatch Now /, 'No result waits'],
  [LabPatientHistory, 'New order', 'Nobody in this period'],
  [EquipmentAndTestsView, 'Edit Status', 'No equipment'],
  [QualityControlPage, /^View Chart/, 'No QC Runs'],
  [LabInventoryPage, /^Edit/, 'Nothing in stock'],
  [LabStaffPage, /^Edit/, 'Nobody works here'],
  [LabCalendarPage, /\d Tasks$/, 'No Tasks'],
  [LabAnalyticsView, 'Test volume: show as table', 'No figures'],
  [LabInvoiceList, /^Record payment/, 'No invoices yet'],
  [LaboratorySettingsPage, 'Upload photo', 'Profile saved'],
];

/**
 * Covers both honest outcomes: a failure that is named, or an older copy that is marked as one.
 */
const TOLD = /could not be|Failed to load|copy on this device|Copy of/;

test.each(screens)(
  '%o: read by everybody, and a server that answers nonsense has no "none"',
  async (Screen, shows, empty) => {
    const { world, user } = await startLabWork('laboratory');
    const open = () =>
      render(
        <VeltoProvider>
          <main>
            <Screen user={user} onNavigate={() => {}} onLogout={() => {}} />
          </main>
        </VeltoProvider>,
      );
    const screen = await open();
    // The accessibility check looks at the page once, so the content has to be there before it
    // runs.
    await expect.element(page.getByRole('button', { name: shows }).first()).toBeVisible();
    expect(await seriousFindings()).toEqual([]);
    // Queries go through the whole page; a first rendering left in place could answer for the
    // second.
    await screen.unmount();

    await world.fail({ server: 'lis', mode: 'nonsense' });
    const failing = await open();
    // Failed, or the copy of before with its age: either way nobody takes it for "there is none".
    const told = page.getByRole('status').or(page.getByRole('alert')).filter({ hasText: TOLD });
    // Has to come before the look for the empty text, which is not repeated: a page that is still
    // loading would pass it without having proved anything.
    await expect.element(told.first()).toBeVisible();
    expect(document.body.textContent).not.toContain(empty);
    await failing.unmount();
  },
);
