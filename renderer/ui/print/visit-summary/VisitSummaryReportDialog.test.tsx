/*
 * Runs the dialog in a real browser against a test world of servers, with only the desktop bridge
 * replaced by doubles. Each test opens it through `open`, above a second dialog that must stay
 * untouched. The first test follows a report from loading to printing and saving; the second goes
 * through two different failures.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge } from '#app/src/shared/bridgeTypes';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { ConfirmModal } from '../../dialogs/ConfirmModal';
import { seriousFindings } from '../../testing/accessibility';
import { VeltoProvider } from '../../theme/VeltoProvider';
import { VisitSummaryReportDialog } from './VisitSummaryReportDialog';

let world: TestWorld;
let visitId: string;
/**
 * The path in this answer is what the dialog must repeat in its status line.
 */
const saveDocument = vi.fn(async (_: object) => ({ success: true, filePath: '/home/me/report.pdf' }));
const print = { document: vi.fn(async (_: object) => ({ success: true })) };

beforeEach(async () => {
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  // The token has to be set before a dialog is mounted, because mounting starts the request.
  const { token, facilityId } = await world.signIn('doctor');
  setAuthToken(token);
  const visits = await world.records('ehr', 'encounters');
  // The visit must belong to the doctor's own facility.
  visitId = visits.find(visit => visit.facilityId === facilityId)!._id;
  window.desktopBridge = { system: { saveDocument }, print } as unknown as DesktopBridge;
});
afterEach(() => {
  window.desktopBridge = undefined;
});

const open = async (id: string) => {
  // `onCancel` belongs to the dialog beneath: a call to it would mean that Escape reached too far.
  const [onClose, onCancel] = [vi.fn(), vi.fn()];
  await render(
    <VeltoProvider>
      <ConfirmModal title="Below" message="Still here" onConfirm={vi.fn()} onCancel={onCancel} />
      <VisitSummaryReportDialog visitId={id} onClose={onClose} />
    </VeltoProvider>,
  );
  return { onClose, onCancel };
};
const button = (name: string) => page.getByRole('button', { name });

test('shows, prints and saves the report; Escape closes only this dialog', async () => {
  const { onClose, onCancel } = await open(visitId);
  await expect.element(page.getByRole('region', { name: /^Page 1 of/ })).toBeVisible();
  await expect.element(page.getByText('Reason and diagnosis')).toBeInTheDocument();
  expect(await seriousFindings()).toEqual([]);
  await button('Download').click();
  await expect.element(page.getByText('Saved to /home/me/report.pdf')).toBeVisible();
  expect(saveDocument.mock.lastCall?.[0]).toEqual({
    base64: expect.stringMatching(/^JVBER/),
    defaultFilename: expect.stringMatching(/^visit-summary-.+\.pdf$/),
  });
  await button('Print').click();
  // Printing first loads the PDF engine and draws the sheets, so the bridge is called some time
  // after the click.
  await vi.waitFor(() => expect(print.document).toHaveBeenCalledOnce());
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  expect(onCancel).not.toHaveBeenCalled();
});

test("says the server's reason or that there is no connection, and tries again", async () => {
  // The server is running here and answers with its own reason, which is shown as it is.
  await open('nobody/knows it');
  await expect.element(page.getByText('Visit not found')).toBeVisible();
  await expect.element(button('Print')).toBeDisabled();
  // Now the server is down, so the retry has no answer to show and the message must change to the
  // one about the connection.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Try again').click();
  await expect.element(page.getByText(/^Could not reach Velto to make the report/)).toBeVisible();
});
