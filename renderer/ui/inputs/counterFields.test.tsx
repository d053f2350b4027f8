/*
 * Drives the scan, money, number and count fields with real keys and clicks in a browser. Apart
 * from the scan test, each mounts a small component that holds the value in state, since these
 * fields show what their parent gives back. The tests then compare what was reported with what the
 * box shows, and check whether the form was sent or held.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { CountField } from './CountField';
import { MoneyInput } from './MoneyInput';
import { NumberField } from './NumberField';
import { ScanField } from './ScanField';
import { holdsRefusedEntry } from './typedEntry';

test('scans arrive wherever the keyboard is, in their order, and never send the form', async () => {
  // Keeps the resolver of each running scan, so that the test decides when a scan is answered.
  const answers: (() => void)[] = [];
  const scanned: string[] = [];
  const submit = vi.fn();
  await render(
    <VeltoProvider>
      <form onSubmit={submit}>
        <ScanField
          label="Sample"
          everywhere
          onScan={async code => {
            scanned.push(code);
            await new Promise<void>(resolve => answers.push(resolve));
            return { text: `Found ${code}` };
          }}
        />
        <button type="submit">Save</button>
      </form>
    </VeltoProvider>,
  );
  // With no field focused the keys reach only the page, which is the case `everywhere` is for.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('LAB1{Enter}LAB2{Enter}');
  // Both codes have been typed by now, but the second handler may not start before the first is
  // answered; run side by side, they would leave two resolvers here.
  await expect.poll(() => answers).toHaveLength(1);
  answers[0]?.();
  await expect.element(page.getByText('Found LAB1')).toBeVisible();
  await expect.poll(() => answers).toHaveLength(2);
  answers[1]?.();
  await expect.element(page.getByText('Found LAB2')).toBeVisible();
  expect(scanned).toEqual(['LAB1', 'LAB2']);
  // Each code ended with Enter inside a form that has a submit button.
  expect(submit).not.toHaveBeenCalled();
});

// Each row holds the keys, the amount reported and the text after leaving the box. A comma before
// two digits is a decimal sign, so "12,50" is 12.5. A third decimal is cut off, not rounded:
// "0.999" gives 0.99, where rounding would give 1. An emptied box reports an empty string, not 0.
test.each([
  ['12,50', 12.5, '12.50'],
  ['1250', 1250, '1,250.00'],
  ['12.05', 12.05, '12.05'],
  ['0.999', 0.99, '0.99'],
  ['5{Backspace}', '', ''],
])('an amount typed as %s is %s', async (typed, amount, shown) => {
  let value: number | string = '';
  function Paying() {
    const [paid, setPaid] = useState<number | string>('');
    // Copied out on each render, so that the test can read the state from outside.
    value = paid;
    return (
      <VeltoProvider>
        <MoneyInput label="Amount" value={paid} onChange={setPaid} />
      </VeltoProvider>
    );
  }
  await render(<Paying />);
  await page.getByLabelText('Amount').click();
  await userEvent.keyboard(typed);
  await expect.poll(() => value).toBe(amount);
  // The grouped form with two decimals is expected only once the box has been left.
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByLabelText('Amount')).toHaveValue(shown);
});

test('what is typed takes the place of the amount that stands there, however somebody comes to the field', async () => {
  let change: (amount: number) => void = () => {};
  const typed = vi.fn();
  function Paying() {
    const [paid, setPaid] = useState<number | ''>(1567.5);
    // Lets the test change the amount from outside, past `enter`, so that `typed` records only
    // what the field itself reports.
    change = setPaid;
    const enter = (amount: number | '') => {
      typed(amount);
      setPaid(amount);
    };
    return (
      <VeltoProvider>
        <button type="button">Cash</button>
        <MoneyInput label="Amount" value={paid} onChange={enter} />
        <output>{paid}</output>
      </VeltoProvider>
    );
  }
  await render(<Paying />);
  const amount = page.getByLabelText('Amount');
  // The marked part of the box's text; where it equals the whole text, the next key replaces
  // everything.
  const selected = () => {
    const { value, selectionStart, selectionEnd } = amount.element() as HTMLInputElement;
    return value.slice(selectionStart ?? 0, selectionEnd ?? 0);
  };
  // An `output` element has the role "status", so this reads the amount held in state rather than
  // the text in the box.
  const counts = () => expect.poll(() => page.getByRole('status').element().textContent);
  await page.getByRole('button').click();
  await userEvent.keyboard('{Tab}');
  // In the focused box the amount stands without a thousands separator; it comes back as
  // "1,567.50" on leaving.
  await expect.poll(selected).toBe('1567.50');
  // Who only passes by has entered nothing.
  await userEvent.keyboard('{Tab}');
  await expect.element(amount).toHaveValue('1,567.50');
  expect(typed).not.toHaveBeenCalled();
  await amount.click();
  // What is owed has changed meanwhile.
  change(2000.25);
  // The new amount arrives while the box has the focus and has to be selected again, or the 50
  // typed next would be added to it instead of replacing it.
  await expect.poll(selected).toBe('2000.25');
  await userEvent.keyboard('50');
  await counts().toBe('50');
  await page.getByRole('button').click();
  await amount.click();
  await expect.poll(selected).toBe('50.00');
  await userEvent.keyboard('7.5');
  await counts().toBe('7.5');
});

test('what can be read in two ways is asked back, and the form waits for the answer', async () => {
  const save = vi.fn();
  function Weighing() {
    const [dose, setDose] = useState<number | ''>('');
    return (
      <VeltoProvider>
        <form
          onSubmit={event => {
            event.preventDefault();
            // The form itself has to ask whether an entry in it is still unsettled; the field does
            // not stop the submit event.
            if (!holdsRefusedEntry(event.currentTarget)) save(dose);
          }}
        >
          <NumberField label="Dose" unit="mg" value={dose} onChange={setDose} />
          <button type="submit">Save</button>
        </form>
      </VeltoProvider>
    );
  }
  await render(<Weighing />);
  const dose = page.getByLabelText('Dose');
  // The comma may group thousands or mark decimals, so the text stays as typed and no dose is
  // saved until one reading is chosen.
  await dose.fill('1,500');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('1500 or 1.5?');
  await expect.element(dose).toHaveValue('1,500');
  expect(save).not.toHaveBeenCalled();
  // The readings are offered as buttons; picking one settles the entry, and the next Save passes
  // 1.5 as a number.
  await page.getByRole('button', { name: '1.5' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  expect(save).toHaveBeenCalledWith(1.5);
});

test('a form waits while a number in it is beyond its limits, or no whole one', async () => {
  function Packing() {
    const [boxes, setBoxes] = useState<number | ''>('');
    return (
      <VeltoProvider>
        <form aria-label="Packing">
          <NumberField label="Boxes" min={1} max={20} decimals={0} value={boxes} onChange={setBoxes} />
        </form>
      </VeltoProvider>
    );
  }
  await render(<Packing />);
  const form = page.getByRole('form').element() as HTMLElement;
  // With limits of 1 and 20 and no decimals, 21 is too high, 0 too low, and 2.5 is not whole with
  // either decimal sign. The valid 2 comes last to show that the form is let go again.
  for (const [typed, isHeld] of [
    ['21', true],
    ['0', true],
    ['2,5', true],
    ['2.5', true],
    ['2', false],
  ] as const) {
    await page.getByLabelText('Boxes').fill(typed);
    // The typed text is compared along with the result so that a failure names the entry it
    // belongs to.
    await expect.poll(() => [typed, holdsRefusedEntry(form)]).toEqual([typed, isHeld]);
  }
});

test('Enter leads from one count to the next, and sends no half tally', async () => {
  // Keeps the browser from really sending the form and leaving the test page.
  const submit = vi.fn(event => event.preventDefault());
  function Tally() {
    const [counts, setCounts] = useState<Record<string, string>>({});
    return (
      <form onSubmit={submit}>
        {['Dengue', 'Malaria'].map(name => (
          <CountField
            key={name}
            label={name}
            value={counts[name] ?? ''}
            onChange={text => setCounts(before => ({ ...before, [name]: text }))}
          />
        ))}
        <button type="submit">Send</button>
      </form>
    );
  }
  await render(
    <VeltoProvider>
      <Tally />
    </VeltoProvider>,
  );
  await page.getByRole('textbox', { name: 'Dengue' }).click();
  // The first Enter moves on to Malaria, which is why the 3 lands there; the second leaves the
  // last count without sending.
  await userEvent.keyboard('7{Enter}3{Enter}');
  await expect.element(page.getByRole('textbox', { name: 'Dengue' })).toHaveValue('7');
  await expect.element(page.getByRole('textbox', { name: 'Malaria' })).toHaveValue('3');
  expect(submit).not.toHaveBeenCalled();
  // Only this further Enter, after both counts are in, sends the form.
  await userEvent.keyboard('{Enter}');
  expect(submit).toHaveBeenCalledOnce();
});
