import { useForm } from '@mantine/form';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { addDays, formatDateTime, today } from '#core/kit/dates';
import { noteQueuedWrite } from '#core/offline/queuedWrites';
import { ActionError } from '../data/ActionError';
import { RecordFall } from '../examples/Form.example';
import { DateInput } from '../inputs/DateInput';
import { VeltoProvider } from '../theme/VeltoProvider';
import { FormDialog } from './FormDialog';
import { hasUnsaved, mayLeave } from './unsaved';
import { useDraft } from './useDraft';

const button = (name: string) => page.getByRole('button', { name });
const box = (name: string) => page.getByRole('textbox', { name });

test('a form sends what was typed, shows refusals at their fields and says what only waits', async () => {
  const save = vi.fn(async (_form: object): Promise<unknown> => noteQueuedWrite());
  const onClose = vi.fn();
  await render(
    <VeltoProvider>
      <RecordFall patient="Mary Kila" save={save} onClose={onClose} />
    </VeltoProvider>,
  );
  await button('Save fall').click();
  await expect.element(box('Place')).toHaveFocus();
  await expect.element(page.getByText('When did it happen?')).toBeVisible();
  const yesterday = addDays(today(), -1);
  const typed = yesterday.split('-').reverse().join('');
  await userEvent.keyboard(`Bathroom{Tab}${typed}0905{Tab}{Tab}905`);
  await box('Review on').fill('12');
  // The half date would be gone once this had saved.
  await button('Save fall').click();
  await expect.element(page.getByText('Enter the full date as DD/MM/YYYY.')).toBeVisible();
  await button('Save fall').click();
  expect(save).not.toHaveBeenCalled();
  await box('Review on').fill('');

  save.mockRejectedValueOnce(
    new ApiError('Bad Request', { status: 400, data: { message: ['place must be a known room'] } }),
  );
  await button('Save fall').click();
  await expect.element(page.getByText('Must be a known room')).toBeVisible();
  await expect.element(box('Place')).toHaveFocus();
  await expect.element(box('When')).toHaveValue(formatDateTime(`${yesterday}T09:05`, 'short'));

  await userEvent.keyboard('{Escape}');
  await button('Keep editing').click();
  await button('Save fall').click();
  await expect.element(page.getByText(/Fall recorded on this device only/)).toBeVisible();
  expect(save.mock.lastCall).toEqual([
    expect.objectContaining({
      place: 'Bathroom',
      at: `${yesterday}T09:05`,
      nextCheck: '09:05',
      reviewOn: '',
    }),
  ]);
  expect(onClose).toHaveBeenCalledOnce();
  expect(await mayLeave()).toBe(true);
});

test("a date fits the library's own forms too", async () => {
  let values: unknown;
  function Form() {
    const form = useForm({ initialValues: { born: '' } });
    values = form.values;
    return <DateInput label="Born" {...form.getInputProps('born')} />;
  }
  await render(
    <VeltoProvider>
      <Form />
    </VeltoProvider>,
  );
  await box('Born').fill('03051984');
  await vi.waitFor(() => expect(values).toEqual({ born: '1984-05-03' }));
});

test('what counts as one with an entry of before the form was opened says so until somebody has read it', async () => {
  const before = Date.now() - 60_000;
  const told = page.getByRole('alert').filter({ hasText: 'both count as one' });
  let savedAt = Date.now() + 60_000;
  const save = async () => raise('velto:write-repeated', { savedAt });
  function Form() {
    const draft = useDraft({ first: { amount: '5' }, save });
    return (
      <button type="button" onClick={() => draft.submit()}>
        {draft.busy ? 'Sending' : 'Refund'}
      </button>
    );
  }
  const { unmount } = await render(
    <VeltoProvider>
      <Form />
    </VeltoProvider>,
  );
  await button('Refund').click();
  await expect.element(button('Refund')).toBeVisible();
  expect(told.elements()).toHaveLength(0);
  savedAt = before;
  await button('Refund').click();
  await unmount();
  await expect.element(told).toBeVisible();
  await told.click();
  await expect.element(told).not.toBeInTheDocument();
});

test('what is wrong comes into view, also where it is no field that could take the focus', async () => {
  function Receipt() {
    const draft = useDraft({
      first: { lines: [] as string[] },
      check: () => ({ lines: 'Nothing was entered' }),
      save: async () => {},
    });
    return (
      <FormDialog title="Receive goods" draft={draft} submit="Record" onClose={() => {}}>
        {draft.field('lines').error && <p data-problem>{draft.field('lines').error}</p>}
        <div style={{ height: 3000 }} />
        <input aria-label="Notes" />
      </FormDialog>
    );
  }
  await render(
    <VeltoProvider>
      <Receipt />
    </VeltoProvider>,
  );
  await box('Notes').click();
  await button('Record').click();
  await expect.element(page.getByText('Nothing was entered')).toBeInViewport();
});

test('at the foot of a long form one reads why it is not sent, also where no field is marked', async () => {
  function Examination() {
    const draft = useDraft({
      first: { notes: '' },
      check: () => ({ notes: 'Nothing was entered' }),
      wrong: 'Enter what was found.',
      save: async () => {},
    });
    return (
      <form onSubmit={draft.submit} noValidate>
        <ActionError of={draft} />
        <div style={{ height: 3000 }} />
        <button type="submit">Save</button>
      </form>
    );
  }
  await render(
    <VeltoProvider>
      <Examination />
    </VeltoProvider>,
  );
  await button('Save').click();
  await expect.element(page.getByText('Enter what was found.')).toBeInViewport();
});

test('what is typed while a save runs is not taken for saved', async () => {
  let answer = () => {};
  const save = vi.fn((_form: object) => new Promise<void>(resolve => (answer = resolve)));
  const asksBeforeLeaving: boolean[] = [];
  const onDone = () => void asksBeforeLeaving.push(hasUnsaved());
  function Note() {
    const draft = useDraft({ first: { text: '' }, save, onDone });
    return (
      <form onSubmit={draft.submit}>
        <input aria-label="Note" {...draft.field('text')} />
        <button type="submit">{draft.busy ? 'Saving' : 'Save'}</button>
        {draft.unsaved && 'Not saved'}
      </form>
    );
  }
  await render(
    <VeltoProvider>
      <Note />
    </VeltoProvider>,
  );
  await box('Note').fill('Fever');
  await button('Save').click();
  await expect.element(button('Saving')).toBeVisible();
  await box('Note').fill('Fever and rash');
  answer();
  await expect.element(button('Save')).toBeVisible();
  await expect.element(page.getByText('Not saved')).toBeVisible();
  await button('Save').click();
  await vi.waitFor(() => expect(save).toHaveBeenCalledTimes(2));
  expect(save).toHaveBeenLastCalledWith({ text: 'Fever and rash' });
  answer();
  await expect.element(page.getByText('Not saved')).not.toBeInTheDocument();
  expect(asksBeforeLeaving).toEqual([true, false]);
});
