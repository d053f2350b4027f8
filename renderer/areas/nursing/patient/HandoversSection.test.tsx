/*
 * Follows one patient's handovers on the page, first as the server has them and then with one more
 * that is written while the server is down. The new one must appear by itself, on top and marked
 * as waiting, without the section being drawn anew by the test.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { handoverService } from '../services/handoverService';
import { HandoversSection } from './HandoversSection';

test('what was handed over is read on the patient’s page, the newest first, also what still waits here', async () => {
  const { world } = await startWork('nurse');
  const [first, other] = (await world.records('ehr', 'handover')) as Record<string, string>[];
  const screen = await render(
    <VeltoProvider>
      <HandoversSection patientId={first!.patientId!} />
    </VeltoProvider>,
  );
  await expect.element(screen.getByText(first!.recommendations!)).toBeVisible();
  // Asked only after the first text is visible: before the list has loaded, this would hold for
  // the wrong reason.
  expect(screen.getByText(other!.situation!).elements()).toEqual([]);

  // From here on the server does not answer, so the note created next can only wait on the device.
  await world.fail({ server: 'ehr', mode: 'down' });
  const note = {
    patientId: first!.patientId!,
    handoverTo: 'n2',
    summary: 'Sleeps badly',
    actionItems: 'Ask about pain',
    handoverDate: new Date().toISOString(),
  };
  // The note knows the incoming nurse only as 'n2'; the names expected below come from this second
  // argument.
  await handoverService.create(note, { handoverFromName: 'Anna Wari', handoverToName: 'Helen Sios' });
  const newest = screen.getByRole('listitem').first();
  await expect.element(newest).toHaveTextContent('Anna Wari to Helen Sios');
  await expect.element(newest).toHaveTextContent('On this device, not sent yet');
  await expect.element(newest).toHaveTextContent('Sleeps badly');
});
