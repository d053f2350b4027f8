/*
 * Edits an order while its record may have been changed by somebody else, and checks what is
 * asked, what is saved and whether the form closes. `opened` draws the form from `OPENED` with a
 * read function that the test chooses, and hands back the spies for saving and closing. What that
 * read gives or fails with decides whether the save goes through, leads to a question or is
 * refused. The last test does without the form and compares the three states directly.
 */
import { TextInput } from '@mantine/core';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ApiError } from '#core/http/ApiError';
import { VeltoProvider } from '../theme/VeltoProvider';
import { FormDialog } from './FormDialog';
import { differencesSince } from './meanwhileRules';
import { useDraft } from './useDraft';

const OPENED = { dose: '5', unit: 'mg', route: 'oral', note: '' };
type Order = typeof OPENED;

const button = (name: string) => page.getByRole('button', { name });
const part = (name: string) => page.getByRole('radiogroup', { name });

async function opened(read: () => Promise<Order>) {
  const save = vi.fn(async (_order: Order) => {});
  const onClose = vi.fn();
  function EditOrder() {
    // Dose and unit are chosen as one, while route and note are named in no part and so stand
    // alone. `onClose` serves for a finished save as well as for closing by hand.
    const draft = useDraft({
      first: OPENED,
      save,
      meanwhile: { read, parts: [{ label: 'Dose', fields: ['dose', 'unit'] }] },
      onDone: onClose,
    });
    return (
      <FormDialog title="Edit order" draft={draft} submit="Save order" onClose={onClose}>
        <TextInput label="Dose" {...draft.field('dose')} />
        <TextInput label="Note" {...draft.field('note')} />
      </FormDialog>
    );
  }
  await render(
    <VeltoProvider>
      <EditOrder />
    </VeltoProvider>,
  );
  return { save, onClose };
}

test('what a colleague has changed is never overwritten unseen, and the person chooses part by part', async () => {
  const theirs = { ...OPENED, dose: '250', unit: 'micrograms', route: 'rectal' };
  const { save, onClose } = await opened(async () => theirs);
  await page.getByRole('textbox', { name: 'Dose' }).fill('10');
  await page.getByRole('textbox', { name: 'Note' }).fill('With food');
  await button('Save order').click();

  // The part reads as both its fields joined: the typed 10 and the unit that was left at mg.
  await expect.element(part('Dose').getByText('10 mg')).toBeVisible();
  // Going back gives no choice, so the save fails with a message and the form keeps what was
  // typed.
  await button('Back to the form').click();
  await expect.element(page.getByText(/Not saved yet/)).toBeVisible();
  await expect.element(page.getByRole('textbox', { name: 'Dose' })).toHaveValue('10');

  await button('Save order').click();
  // Both have changed the dose: it has to be chosen, the route need not be.
  await button('Save what is chosen').click();
  await expect.element(page.getByText('Please choose one.')).toBeVisible();
  expect(save).not.toHaveBeenCalled();
  await part('Dose').getByRole('radio', { name: "Your colleague's: 250 micrograms" }).click();
  await button('Save what is chosen').click();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // Dose and unit come over together, so 10 micrograms can't arise. The route is taken from the
  // colleague without a press, as only they changed it, and the note stays the person's own. The
  // second argument is the whole record as read, since this form does not ask for clashes only.
  expect(save.mock.calls).toEqual([[{ ...theirs, note: 'With food' }, theirs]]);
});

// Three reads that end without a question. An unchanged record leaves no differences, a missing
// connection lets the typed form through as it is, and any other failure is thrown on before the
// save.
test.each([
  ['is the same it is saved', async () => OPENED, true],
  ['can not be asked for offline it is saved', () => Promise.reject(offline()), true],
  ['can not be read nothing is saved unseen', () => Promise.reject(new Error('The server failed.')), false],
] as const)('where the record %s', async (_, read, saved) => {
  const { save, onClose } = await opened(read);
  await page.getByRole('textbox', { name: 'Dose' }).fill('10');
  await button('Save order').click();
  if (saved) await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  else await expect.element(page.getByText('The server failed.')).toBeVisible();
  expect(save).toHaveBeenCalledTimes(saved ? 1 : 0);
});

/**
 * Stands below the table that uses it, which works because the table calls it only when its test
 * runs.
 */
const offline = () => new ApiError('Network error', { isOffline: true });

test('a form that sends only its changes asks only where both have changed the same', () => {
  // From 5, the dose went to 10 on one side and to 7 on the other: a clash. The route was changed
  // by the colleague alone, so it is listed only when more than clashes are wanted.
  const change = { yours: { ...OPENED, dose: '10' }, theirs: { ...OPENED, dose: '7', route: 'rectal' } };
  const names = (onlyClashes: boolean) =>
    differencesSince(OPENED, change, { onlyClashes }).map(({ label, yours, theirs }) => [
      label,
      yours,
      theirs,
    ]);
  expect(names(true)).toEqual([['Dose', '10', '7']]);
  expect(names(false)).toEqual([
    ['Dose', '10', '7'],
    ['Route', 'oral', 'rectal'],
  ]);
});
