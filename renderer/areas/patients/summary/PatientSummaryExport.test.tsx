import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge } from '#app/src/shared/bridgeTypes';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientSummaryExport } from './PatientSummaryExport';

let world: TestWorld;
const saveDocument = vi.fn<DesktopBridge['system']['saveDocument']>(async () => ({ success: true }));

beforeEach(async () => {
  window.desktopBridge = { system: { saveDocument } } as unknown as DesktopBridge;
  ({ world } = await startWork('doctor', { sample: false }));
  const facilityId = sessionStore.getFacilityId();
  await world.put('ehr', 'patients', [
    { _id: 'p1', fullName: 'Ana Kila', dateOfBirth: '1990-04-02', facilityId },
  ]);
  const condition = (_id: string, icdCode: string) => ({
    _id,
    patientId: 'p1',
    condition: _id,
    icdCode,
    facilityId,
  });
  await world.put('ehr', 'conditions', [condition('Asthma', 'J45.9'), condition('Depression', 'F32.9')]);
});
afterEach(() => {
  window.desktopBridge = undefined;
  document.querySelector('.toast-container')?.remove();
});

const button = (name: string) => page.getByRole('button', { name, exact: true });

test('sensitive information goes in only when chosen; the file is issued, and can be withdrawn', async () => {
  await render(
    <VeltoProvider>
      <PatientSummaryExport patientId="p1" patientName="Ana - Kila" onClose={() => {}} />
    </VeltoProvider>,
  );
  const paper = page.getByRole('article', { name: 'Preview of the summary' });
  await expect.element(paper.getByText('Asthma')).toBeVisible();
  await expect.element(paper.getByText('Depression')).not.toBeInTheDocument();
  await expect.element(page.getByText('1 entry about mental health left out.')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await page.getByLabelText('Mental health').click();
  await expect.element(paper.getByText('Depression')).toBeVisible();

  await button('Download PDF').click();
  await expect.element(page.getByText('Patient summary PDF saved.')).toBeVisible();
  const [saved] = saveDocument.mock.calls[0]!;
  expect(saved.defaultFilename).toBe('patient-summary-Ana_Kila.pdf');
  expect(atob(saved.base64).slice(0, 5)).toBe('%PDF-');

  await button('Issued summaries').click();
  await button('Withdraw').click();
  await page.getByRole('textbox', { name: 'Reason' }).fill('  ab ');
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Confirm')).toBeDisabled();
  await page.getByRole('textbox', { name: 'Reason' }).fill('Allergy list was wrong');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText(/^Withdrawn .*: Allergy list was wrong$/)).toBeVisible();
  const [issued] = await world.records('ehr', 'patient-summaries');
  expect(issued).toMatchObject({ format: 'PDF', preset: 'minimum', revokedReason: 'Allergy list was wrong' });
});

test('without the server there is no summary, and it says why', async () => {
  await world.fail({ mode: 'down' });
  await render(
    <VeltoProvider>
      <PatientSummaryExport patientId="p1" patientName="Ana Kila" onClose={() => {}} />
    </VeltoProvider>,
  );
  await expect
    .element(page.getByText('You are offline. A patient summary needs a connection to the server.'))
    .toBeVisible();
  await expect.element(button('Download PDF')).toBeDisabled();
});
