/*
 * Drives the picker through a small form that starts without flag_for_doctor, and checks that this
 * action is on and stays on, that one explanation replaces another, and that the page has no
 * serious accessibility findings.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NurseChartActionsPicker } from './NurseChartActionsPicker';

/**
 * Plays the parent that owns the value. The output element has the role "status", which is how the
 * test reads what onChange delivered.
 */
function Editor({ disabled }: { disabled?: boolean }) {
  const [value, setValue] = useState<string[]>(['record_vitals']);
  return (
    <VeltoProvider>
      <NurseChartActionsPicker value={value} onChange={setValue} disabled={disabled} />
      <output>{value.join()}</output>
    </VeltoProvider>
  );
}

test('a nurse can always tell a doctor that she is worried', async () => {
  const screen = await render(<Editor />);
  // The option is marked aria-disabled, so an ordinary click would wait for it to become enabled;
  // force presses it anyway.
  await screen.getByRole('checkbox', { name: 'Flag for Doctor' }).click({ force: true });
  await expect.element(screen.getByRole('checkbox', { name: 'Flag for Doctor' })).toBeChecked();
  await screen.getByRole('checkbox', { name: 'Record vitals' }).click();
  await expect.element(screen.getByRole('status')).toHaveTextContent('flag_for_doctor');

  await screen.getByRole('button', { name: 'What does Write note do?' }).click();
  await screen.getByRole('button', { name: 'What does Flag for Doctor do?' }).click();
  await expect.element(screen.getByText(/This one cannot be turned off/)).toBeVisible();
  await expect.element(screen.getByText(/Adds a note to the chart/)).not.toBeInTheDocument();
  // Opening explanations must leave the value as it was.
  await expect.element(screen.getByRole('status')).toHaveTextContent('flag_for_doctor');
  expect(await seriousFindings()).toEqual([]);
});
