import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SidePanel } from '#ui/page/SidePanel';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PeriodontalCapture } from './dental/PeriodontalCapture';
import { ClosePregnancyForm } from './maternity/ClosePregnancyForm';

const CLINIC = { departmentId: 'clinic-1', enrolmentId: 'enrolment-1', onSaved: () => {} };

test.each([
  [
    'the end of a pregnancy',
    'What happened',
    (leave: () => void) => <ClosePregnancyForm {...CLINIC} pregnancyId="1" name="Ada" onClose={leave} />,
  ],
  [
    'the gums',
    'Periodontal notes',
    (leave: () => void) => <PeriodontalCapture {...CLINIC} teeth={[11]} reload={[]} onClose={leave} />,
  ],
])('whoever discards what they wrote about %s still has the patient open', async (_, field, form) => {
  const closePatient = vi.fn();
  function Patient() {
    const [isOpen, setOpen] = useState(true);
    return (
      <SidePanel title="Ada" onClose={closePatient}>
        {isOpen && form(() => setOpen(false))}
      </SidePanel>
    );
  }
  await render(<Patient />, { wrapper: VeltoProvider });
  const typed = page.getByRole('textbox', { name: field, exact: true });
  await typed.fill('Moved away');
  await userEvent.keyboard('{Escape}');
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect.element(typed).not.toBeInTheDocument();
  expect(closePatient).not.toHaveBeenCalled();
  // The keyboard is still with the patient.
  await userEvent.keyboard('{Escape}');
  expect(closePatient).toHaveBeenCalledOnce();
});
