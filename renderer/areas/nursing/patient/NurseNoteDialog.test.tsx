/*
 * Checks that a half-written note outlives the end of a session: it must come back for the same
 * patient, and must not turn up for another.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NurseNoteDialog } from './NurseNoteDialog';

test('a free note that was being written as the session ended is there again, and in sight', async () => {
  await startWork('nurse');
  const open = (patientId: string) =>
    render(
      <VeltoProvider>
        <NurseNoteDialog patientId={patientId} whom="Anna Vagi" onClose={() => {}} />
      </VeltoProvider>,
    );
  const note = page.getByRole('textbox', { name: 'Note' });
  const first = await open('p1');
  await page.getByText('Free', { exact: true }).click();
  await note.fill('Walks to the window.');
  // Raised while the dialog still stands, as the typing is gone from the screen once it is
  // unmounted.
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();

  const other = await open('p2');
  // The field of the four-part form is there and empty: neither the text nor the choice of a free
  // note leaked from p1 to p2.
  await expect.element(page.getByLabelText('Subjective')).toHaveValue('');
  await other.unmount();
  await open('p1');
  // This field is drawn only for a free note, so finding it proves that the kind of note was
  // restored too.
  await expect.element(note).toHaveValue('Walks to the window.');
});
