import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { StandingFrame } from '#ui/shell/standingFrame';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AssignedDocumentsView } from './AssignedDocumentsView';

test('a nurse opens what was shared with her, and sees whose file it is', async () => {
  const { world, user } = await startWork('nurse');
  const [file] = await world.records('ehr', 'previous-uploads');
  const whose = (await world.records('ehr', 'patients')).find(({ _id }) => _id === file?.patientId);
  await world.put('ehr', 'previous-uploads', [{ ...file!, assignments: [user.id] }]);
  const onNavigate = vi.fn();
  const view = (opensPatients: boolean) => (
    <VeltoProvider>
      <StandingFrame value={{ showPlace: () => {} }}>
        <AssignedDocumentsView
          user={user}
          onNavigate={onNavigate}
          onLogout={() => {}}
          opensPatients={opensPatients}
        />
      </StandingFrame>
    </VeltoProvider>
  );
  const { rerender } = await render(view(true));
  const files = page.getByRole('list', { name: 'Files about patients' });
  await expect.element(files).toHaveTextContent(String(file?.fileName));
  await expect.element(files).toHaveTextContent(String(whose?.lastName));
  await files.getByRole('button', { name: 'Open patient' }).click();
  expect(onNavigate).toHaveBeenCalledWith('patientDetails', expect.objectContaining({ _id: whose?._id }));
  // A dashboard without patient records offers none.
  await rerender(view(false));
  await expect.element(files).toHaveTextContent(String(whose?.lastName));
  expect(files.getByRole('button', { name: 'Open patient' }).elements()).toEqual([]);
});
