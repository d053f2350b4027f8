import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DocumentUploadPage } from './DocumentUploadPage';

let world: TestWorld;

beforeEach(async () => {
  await page.viewport(1440, 900);
  ({ world } = await startWork('frontdesk', { sample: false }));
  const { facilityId } = await world.signIn('frontdesk');
  const here = { facilityId, currentFacilityIds: [facilityId], isActive: true };
  await world.put('ehr', 'patients', [
    { _id: 'p1', fullName: 'Ada Low', name: 'Ada Low', veltoId: 'VEL-1', dateOfBirth: '1990-05-01', ...here },
    { _id: 'p2', fullName: 'Ada low', name: 'Ada low', veltoId: 'VEL-2', isDeceased: true, ...here },
  ]);
  await render(
    <VeltoProvider>
      <DocumentUploadPage user={getCurrentUser()!} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const documents = () => world.records<Record<string, unknown>>('ehr', 'document-ocr');
const choose = (name: string) =>
  userEvent.upload(
    document.querySelector('input[type="file"]')!,
    new File([new Uint8Array(400)], name, { type: 'application/pdf' }),
  );

test('a patient’s paper waits for review under the patient who was chosen', async () => {
  await expect.element(page.getByText('No documents wait for review')).toBeVisible();
  await choose('Letter.pdf');
  await page.getByText('About a patient').click();
  await page.getByText('Yes — find the patient').click();
  await page.getByLabelText('Find the patient').fill('ada');
  await expect.element(page.getByText('Same name — check the details').first()).toBeVisible();
  await button(/VEL-2.*Deceased/).click({ force: true });
  await button(/VEL-1/).click();
  expect(await seriousFindings()).toEqual([]);

  // A refusal at the last moment loses nothing.
  await world.put('ehr', 'document-ocr-settings', [
    { _id: 'uploads', allowed: false, message: 'Quota used up' },
  ]);
  await button(/^Upload$/).click();
  await expect.element(page.getByText('Quota used up')).toBeVisible();
  expect(await documents()).toEqual([]);
  await world.put('ehr', 'document-ocr-settings', [{ _id: 'uploads', allowed: true }]);
  await button(/^Upload$/).click();
  await expect.element(page.getByText(/^Uploaded for Ada Low \(VEL-1\)/)).toBeVisible();
  await expect.element(button('Review Letter.pdf')).toBeVisible();
  expect(await documents()).toMatchObject([{ patientId: 'p1', status: 'in_review' }]);

  // A queue that cannot be loaded takes nobody's review away.
  await button('Review Letter.pdf').click();
  await expect.element(button('Save draft')).toBeEnabled();
  await world.fail({ mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(button('Save draft')).toBeDisabled();
  await world.failOnly({ mode: 'status', status: 500, path: '/document-ocr/reviews' });
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(button('Save draft')).toBeEnabled();
  await expect.element(page.getByText('Could not load documents ready for review.')).toBeInTheDocument();
  await expect.element(button('Save draft')).toBeInTheDocument();
});

test('a general document becomes a table that colleagues may be given', async () => {
  await choose('Stock.pdf');
  await page.getByText('General document').click();
  await button(/^Upload$/).click();
  await expect.element(page.getByText('Document uploaded and converted to CSV.')).toBeVisible();
  await button('View Stock.pdf').click();
  await expect.element(page.getByText('Gauze, 10 cm')).toBeVisible();
  await button('Close').last().click();

  await button('Manage staff (0)').click();
  await button(/Anna Wari/).click();
  await expect.element(button(/Anna Wari/)).toHaveAttribute('aria-pressed', 'true');
  const nurse = await world.signIn('nurse');
  expect(await documents()).toMatchObject([{ assignments: [{ userId: nurse.user.id }] }]);
});
