/*
 * Draws the handover dialog in a browser, as a nurse at work in a test world, to check how it
 * treats the suggested summary. The suggestion arrives after the fields are there, so the tests
 * watch that it leaves them in place and adds to typed text. A failed load must read differently
 * from a record that suggests nothing.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { HandoverNoteDialog } from './HandoverNoteDialog';

test('the suggested summary moves no field as it comes or is used, and takes nothing away that was typed', async () => {
  const { world, user } = await startWork('nurse');
  const [former] = await world.records('ehr', 'handover');
  await render(
    <VeltoProvider>
      <HandoverNoteDialog
        patientId={String(former!.patientId)}
        whom="Anna Vagi"
        user={user}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  const summary = page.getByRole('textbox', { name: 'Summary' });
  await expect.element(summary).toBeVisible();
  // Fonts that arrive later could change the height of lines, and the move would be blamed on the
  // suggestion.
  await document.fonts.ready;
  const place = () => summary.element().getBoundingClientRect().top;
  // Measured before the test waits for the suggestion's button; the same place is then expected
  // after it has come and after typing.
  const before = place();
  const use = page.getByRole('button', { name: 'Use this and go on writing' });
  await expect.element(use).toBeVisible();
  expect(place()).toBe(before);
  await summary.fill('Slept well.');
  expect(place()).toBe(before);
  await use.click();
  // The typed words stay in front, then one line break, then at least one character of the
  // suggestion.
  await expect.element(summary).toHaveValue(expect.stringMatching(/^Slept well\.\n./));
  await expect.element(use).toBeDisabled();
});

test('a suggestion that could not be loaded is not taken for none', async () => {
  const { world, user } = await startWork('nurse');
  // Set before the dialog is drawn, because it asks for the summary on its own as soon as it is
  // there.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: 'auto-summary' });
  await render(
    <VeltoProvider>
      <HandoverNoteDialog patientId="p1" whom="Anna Vagi" user={user} onClose={() => {}} />
    </VeltoProvider>,
  );
  await expect
    .element(page.getByText('The summary that the record suggests could not be loaded.'))
    .toBeVisible();
});
