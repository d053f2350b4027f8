import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { queryClient } from '../theme/queryClient';
import { VeltoProvider } from '../theme/VeltoProvider';
import { BelowHead } from './BelowHead';
import { PATIENT_ALLERGIES, PATIENT_RECORD } from './patientWarnings';

test('a checklist waits for late allergies, which would move its boxes under the pointer', async () => {
  const come = (name: string) => queryClient.setQueryData([name, ['p1'], []], { value: [] });
  await render(
    <VeltoProvider>
      <BelowHead patientId="p1" untilKnown>
        <p>Consent signed</p>
      </BelowHead>
      <BelowHead patientId="p1">
        <p>Messages</p>
      </BelowHead>
    </VeltoProvider>,
  );
  come(PATIENT_RECORD);
  await expect.element(page.getByText('Messages')).toBeVisible();
  await expect.element(page.getByText('Consent signed')).not.toBeVisible();
  come(PATIENT_ALLERGIES);
  await expect.element(page.getByText('Consent signed')).toBeVisible();
});
