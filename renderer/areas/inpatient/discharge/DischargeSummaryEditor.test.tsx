import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { DischargeSummaryEditor } from './DischargeSummaryEditor';

const heading = (name: string) => page.getByRole('heading', { name });

test.each([
  ['Deceased', 'Family asked to come on Monday', true],
  ['Deceased', '', false],
  ['Improved', '', true],
])('a summary that was published as "%s" with "%s" for the time after shows that: %s', async (...row) => {
  const [conditionAtDischarge, followUpTests, isShown] = row;
  const { world } = await startWork('doctor');
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  await inpatientAdmissionsService.publishDischargeSummary(stay._id, {
    report: { patientName: 'Ada Low', conditionAtDischarge, followUpTests },
  });
  await render(
    <VeltoProvider>
      <DischargeSummaryEditor admissionId={stay._id} onClose={() => {}} />
    </VeltoProvider>,
  );
  await expect.element(heading('CONDITION AT DISCHARGE')).toBeVisible();
  expect(heading('FOLLOW-UP').elements()).toHaveLength(isShown ? 1 : 0);
});
