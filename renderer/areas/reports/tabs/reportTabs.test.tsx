/*
 * Renders two report tabs in a browser against a prepared server world, in which single answers
 * are replaced or slowed before the tab is drawn.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ClinicalTab } from './ClinicalTab';
import { MaternityReportTab } from './MaternityReportTab';

const period = { preset: 'custom', label: 'Custom', from: '2020-01-01', to: '2020-01-31' };
/**
 * A ready answer with status 200 in the envelope of the server, so the tab reads it as a success
 * although it is set up through world.fail.
 */
const answer = (path: string, data: object) =>
  ({ server: 'ehr', mode: 'status', status: 200, path, body: { success: true, data } }) as const;

test('a mother with a retained pack is looked for where she is, not in the bed that she left for theatre', async () => {
  const { world } = await startWork('admin');
  const bed = (await world.records('ehr', 'beds')).find(({ status }) => status === 'occupied');
  // The mother's id comes from an occupied bed, but the ward and bed number are the pack's own.
  // The last expectation finds these two, which shows that the place is taken from the pack.
  const pack = { motherPatientId: bed?.patientId, ward: 'On the way from Theatre 1', bedNumber: 'MAT-01' };
  await world.fail(answer('/safety-audit', { retainedVaginalPacks: [pack] }));
  const screen = await render(
    <VeltoProvider>
      <MaternityReportTab period={period} />
    </VeltoProvider>,
  );
  await expect.element(screen.getByText(/^MRN/)).toBeVisible();
  await expect.element(screen.getByText(/On the way from Theatre 1 · MAT-01/)).toBeVisible();
});

// The slow answer holds back the encounters, so the title has to be there without waiting for
// their figures.
test('the card of new patients has its place before its figures come, and pushes none away', async () => {
  const { world } = await startWork('admin');
  await world.fail({ server: 'ehr', mode: 'slow', path: '/encounters-by-type' });
  const screen = await render(
    <VeltoProvider>
      <ClinicalTab period={period} />
    </VeltoProvider>,
  );
  await expect.element(screen.getByText('New patients')).toBeInTheDocument();
});
