/*
 * Checks in a real browser what the discharge summary editor shows for a stay that has ended and
 * for one that goes on. Each test starts a fresh world as a doctor and takes an active inpatient
 * stay with a bed from its records. The first publishes a summary and ends the stay before
 * rendering, so the editor opens on the printed view. The second renders at once and finds the
 * fields for writing.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { DischargeSummaryEditor } from './DischargeSummaryEditor';

const heading = (name: string) => page.getByRole('heading', { name });

test.each([
  ['died', 'Family asked to come on Monday', true],
  ['died', '', false],
  ['discharged', '', true],
])(
  'the published summary of a stay that ended as "%s", with "%s" for later, shows that: %s',
  async (...row) => {
    const [dischargeOutcome, followUpTests, isShown] = row;
    const { world } = await startWork('doctor');
    // The first match will do: the tests need somebody who lies in a bed now, not a certain
    // patient.
    const stay = (await world.records('ehr', 'encounters')).find(
      each => each.type === 'IPD' && each.status === 'active' && each.bedId,
    )!;
    // Filled in for every row, so that its heading can be waited for whatever the outcome is.
    const conditionAtDischarge = 'Heart stopped at 04:10';
    await inpatientAdmissionsService.publishDischargeSummary(stay._id, {
      report: { patientName: 'Ada Low', conditionAtDischarge, followUpTests },
    });
    // The stay ends only after the summary was published, and before the editor loads it, so the
    // outcome is there when the sheet is drawn.
    const endedAt = new Date().toISOString();
    await world.put('ehr', 'encounters', [
      { _id: stay._id, status: 'discharged', dischargeOutcome, endedAt },
    ]);
    await render(
      <VeltoProvider>
        <DischargeSummaryEditor admissionId={stay._id} onClose={() => {}} />
      </VeltoProvider>,
    );
    await expect.element(heading('CONDITION AT DISCHARGE')).toBeVisible();
    // This count is taken at once, without waiting. It must follow the wait for the other heading,
    // or the row that expects none would pass before anything was drawn. After a death the heading
    // needs a text; after a discharge it stands even without one.
    expect(heading('FOLLOW-UP').elements()).toHaveLength(isShown ? 1 : 0);
  },
);

test('whoever writes the summary of somebody who is still in the ward reads that its discharge is not known', async () => {
  const { world } = await startWork('doctor');
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  await render(
    <VeltoProvider>
      <DischargeSummaryEditor admissionId={stay._id} onClose={() => {}} />
    </VeltoProvider>,
  );
  // The note under the field is tied to it as its description, so a screen reader hears it as
  // well.
  await expect
    .element(page.getByRole('textbox', { name: 'Discharged' }))
    .toHaveAccessibleDescription(/^Not discharged yet/);
});
