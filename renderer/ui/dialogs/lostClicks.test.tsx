/*
 * Double-clicks buttons and rows whose first press closes a question, opens one or moves the
 * layout, and checks that the second press sets off nothing further. Each test draws a small
 * component of its own within VeltoProvider and counts the calls of its spies. The layouts are
 * built so that something else that can be pressed comes to lie under the pointer between the two
 * presses.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Dialog } from './Dialog';
import { usePrompt } from './usePrompt';

test('a double click on a question’s button does not press what stands behind it', async () => {
  // The button that calls this fills the window from 40px down. Wherever the question's own button
  // stood, the pointer is over this one as soon as the question has closed.
  const behind = vi.fn();
  const answered = vi.fn();
  function Ward() {
    const prompt = usePrompt();
    const ask = async () => answered(await prompt.confirm({ title: 'Issue unit?', confirmLabel: 'Issue' }));
    return (
      <>
        <button type="button" onClick={ask}>
          Ask
        </button>
        <button type="button" onClick={behind} style={{ position: 'fixed', inset: '40px 0 0' }}>
          Another patient
        </button>
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Ward />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Ask' }).click();
  await userEvent.dblClick(page.getByRole('button', { name: 'Issue' }));
  await vi.waitFor(() => expect(answered).toHaveBeenCalledWith(true));
  expect(behind).not.toHaveBeenCalled();
  // A single click has a detail of 1 and is let through, so the button behind still works after
  // the lost press.
  await page.getByRole('button', { name: 'Another patient' }).click();
  expect(behind).toHaveBeenCalledOnce();
});

test('a form that asks something first asks and saves once, however often its button is pressed', async () => {
  const save = vi.fn();
  function Discharge() {
    const prompt = usePrompt();
    // `save` can't run before the question is answered, and both presses of Send are over by then.
    // Something that only noticed a finished save would come too late to hold back the second
    // press.
    const submit = async () => {
      if (await prompt.confirm({ title: 'With a fever?', confirmLabel: 'All the same' })) save();
    };
    return (
      <Dialog
        title="Discharge"
        onClose={vi.fn()}
        onSubmit={submit}
        foot={<button type="submit">Send</button>}
      >
        Home
      </Dialog>
    );
  }
  await render(
    <VeltoProvider>
      <Discharge />
    </VeltoProvider>,
  );
  await userEvent.dblClick(page.getByRole('button', { name: 'Send' }));
  await page.getByRole('button', { name: 'All the same' }).click();
  await expect.element(page.getByText('With a fever?')).not.toBeInTheDocument();
  expect(save).toHaveBeenCalledOnce();
});

test('when the first press moves the rows, the second one reaches no other row', async () => {
  const started = vi.fn();
  function Worklist() {
    // The notice is 40px high, as each button is. Dorothy's button covers 40 to 80px of the list
    // until the first press clears the notice; then Ana's covers that stretch, right under the
    // pointer.
    const [problem, setProblem] = useState('Refused');
    const start = (name: string) => {
      setProblem('');
      started(name);
    };
    return (
      <>
        {problem && <p style={{ height: 40, margin: 0 }}>{problem}</p>}
        {['Dorothy', 'Ana'].map(name => (
          <button
            key={name}
            type="button"
            onClick={() => start(name)}
            style={{ display: 'block', height: 40 }}
          >
            {`Start ${name}`}
          </button>
        ))}
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Worklist />
    </VeltoProvider>,
  );
  await userEvent.dblClick(page.getByRole('button', { name: 'Start Dorothy' }));
  expect(started.mock.calls).toEqual([['Dorothy']]);
});

test('nor does it open another row of a table', async () => {
  const opened = vi.fn();
  function Patients() {
    const [notice, setNotice] = useState('Old list');
    const open = (name: string) => {
      setNotice('');
      opened(name);
    };
    // The panel has a role, so it matches the selector for pressed elements as well. A click on a
    // cell finds its row first, which tells Dorothy from Ana; were rows not in that selector, both
    // presses would lead to the panel, count as the same element and open Ana too.
    return (
      <div role="tabpanel">
        {notice && <p style={{ height: 40, margin: 0 }}>{notice}</p>}
        <table>
          <tbody>
            {['Dorothy', 'Ana'].map(name => (
              <tr key={name} style={{ height: 40 }} onClick={() => open(name)}>
                <td>{name}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    );
  }
  await render(
    <VeltoProvider>
      <Patients />
    </VeltoProvider>,
  );
  await userEvent.dblClick(page.getByRole('cell', { name: 'Dorothy' }));
  expect(opened.mock.calls).toEqual([['Dorothy']]);
});
