import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { MoneyInput } from './MoneyInput';
import { ScanField } from './ScanField';

test('scans arrive wherever the keyboard is, in their order, and never send the form', async () => {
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
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('LAB1{Enter}LAB2{Enter}');
  await expect.poll(() => answers).toHaveLength(1);
  answers[0]?.();
  await expect.element(page.getByText('Found LAB1')).toBeVisible();
  await expect.poll(() => answers).toHaveLength(2);
  answers[1]?.();
  await expect.element(page.getByText('Found LAB2')).toBeVisible();
  expect(scanned).toEqual(['LAB1', 'LAB2']);
  expect(submit).not.toHaveBeenCalled();
});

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
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByLabelText('Amount')).toHaveValue(shown);
});
