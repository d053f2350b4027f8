import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PreviousUploadsPanel } from './PreviousUploadsPanel';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('doctor', { sample: false }));
  const facilityId = sessionStore.getFacilityId();
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ana', facilityId }]);
  const uploadedAt = '2026-03-05T10:00:00.000Z';
  await world.put('ehr', 'previous-uploads', [
    {
      _id: 'u1',
      patientId: 'p1',
      facilityId,
      fileName: 'Letter.pdf',
      category: 'referral_letter',
      source: 'staff',
      uploadedBy: 'somebody',
      uploadedAt,
      mimeType: 'application/pdf',
      assignments: [],
    },
  ]);
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const stored = () => world.records('ehr', 'previous-uploads');

test('a document is uploaded, corrected and removed; a failed upload keeps what was chosen', async () => {
  await render(
    <VeltoProvider>
      <main>
        <PreviousUploadsPanel patientId="p1" patientName="Ana Kila" />
      </main>
    </VeltoProvider>,
  );
  await expect.element(button('Letter.pdf')).toBeVisible();
  // Somebody else's file.
  await expect.element(button('Delete Letter.pdf')).not.toBeInTheDocument();

  await button('Upload file').click();
  const file = new File(['%PDF-1.4'], 'Count.pdf', { type: 'application/pdf' });
  await userEvent.upload(document.querySelector<HTMLInputElement>('input[type=file]')!, file);
  await page
    .getByRole('textbox', { name: 'Category' })
    .or(page.getByRole('combobox', { name: 'Category' }))
    .click();
  await page.getByRole('option', { name: 'Lab Reports' }).click();
  await page.getByLabelText('Note (optional)').fill('  ');
  await world.fail({ mode: 'status', status: 500, path: '/previous-uploads', method: 'POST', times: 1 });
  await button('Upload').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await button('Upload').click();
  await expect.element(page.getByText('File uploaded.')).toBeVisible();
  expect((await stored()).find(each => each.fileName === 'Count.pdf')).toMatchObject({ caption: null });

  await page.getByText('Lab Reports (1)').click();
  await expect.element(button('Letter.pdf')).not.toBeInTheDocument();
  await button('Edit Count.pdf').click();
  await page.getByRole('dialog').getByLabelText('Note').fill('Before admission');
  await button('Save').click();
  await expect.element(page.getByText('Before admission')).toBeVisible();

  await button('Delete Count.pdf').click();
  await expect.element(button('Remove')).toBeDisabled();
  await page.getByLabelText('Reason').fill('Wrong patient');
  await button('Remove').click();
  // The chosen category is empty now: all files show again.
  await expect.element(button('Letter.pdf')).toBeVisible();
  expect((await stored()).find(each => each.fileName === 'Count.pdf')?.removed).toMatchObject({
    reason: 'Wrong patient',
  });
});

test('what stands under the files is seen once they have come, and is not pushed away by them', async () => {
  await world.fail({ mode: 'slow', path: '/previous-uploads' });
  await render(
    <VeltoProvider>
      <PreviousUploadsPanel patientId="p1">
        <button type="button">Issue summary</button>
      </PreviousUploadsPanel>
    </VeltoProvider>,
  );
  const below = page.getByText('Issue summary');
  await expect.element(below).toBeInTheDocument();
  await expect.element(below).not.toBeVisible();
  await world.heal();
  await expect.element(below).toBeVisible();
});
