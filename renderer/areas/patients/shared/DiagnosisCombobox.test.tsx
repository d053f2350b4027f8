/*
 * Mounts the field in a browser with a parent that holds its text, types something with spaces
 * around it, and takes the row that keeps it as written.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DiagnosisCombobox } from './DiagnosisCombobox';

test('a diagnosis that the list lacks is taken as it was written, without a code', async () => {
  await startWork('doctor', { sample: false });
  const changed = vi.fn();
  // The field shows only what its parent hands back, so the text has to live in state; the spy
  // sees the same calls.
  function Field() {
    const [text, setText] = useState('');
    return (
      <DiagnosisCombobox
        label="Cause"
        value={text}
        onChange={(next, item) => {
          setText(next);
          changed(next, item);
        }}
      />
    );
  }
  await render(<Field />, { wrapper: VeltoProvider });
  await page.getByRole('combobox', { name: 'Cause' }).fill(' Struck by a coconut ');
  const asWritten = page.getByRole('option', { name: 'Use “Struck by a coconut” as written (no ICD code)' });
  await asWritten.click();
  // Typing has already reported the text with its spaces; the last call, from the pick, brings it
  // trimmed.
  expect(changed).toHaveBeenLastCalledWith('Struck by a coconut', null);
  await expect.element(asWritten).not.toBeInTheDocument();
});
