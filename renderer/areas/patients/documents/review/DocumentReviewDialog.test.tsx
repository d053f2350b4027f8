import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { fetchReview, saveReviewDraft } from '../../services/documentReviewService';
import { followOtherWindow, forgetReviewCopies, readDraft } from '../drafts/deviceDrafts';
import { savePayload, writeField } from '../drafts/draftRules';
import { refreshReviewQueue } from '../drafts/reviewQueue';
import { DocumentReviewDialog } from './DocumentReviewDialog';

let world: TestWorld;

beforeEach(async () => {
  forgetReviewCopies();
  await page.viewport(1440, 900);
  ({ world } = await startWork('admin'));
});
afterEach(async () => {
  await world.close();
  await NetworkAvailabilityMonitor.forceCheck();
});

const onAssigned = vi.fn();

async function open(name: string) {
  const { items, kept } = await refreshReviewQueue(getCurrentUser());
  await kept;
  const { documentId } = items.find(item => item.fileName?.startsWith(name))!;
  await render(
    <VeltoProvider>
      <DocumentReviewDialog documentId={documentId} onClose={() => {}} onAssigned={onAssigned} />
    </VeltoProvider>,
  );
  await expect
    .element(page.getByText('Ready to assign').or(page.getByText(/^\d+ to fix$/).last()))
    .toBeVisible();
  return documentId;
}
const button = (name: string | RegExp) => page.getByRole('button', { name });
const field = (name: string) => page.getByLabelText(name, { exact: true });
const activeBox = () => document.querySelector('.rv-box[data-active]');
const rows = (table: string) => world.records<Record<string, unknown>>('ehr', table);

test('the keyboard leads from one doubt to the next, with its place on the paper, and the rest is written', async () => {
  const documentId = await open('Discharge');
  await expect.element(page.getByRole('img', { name: 'Page 1' })).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  await userEvent.keyboard('{F8}');
  await expect.element(field('Discharged on *')).toHaveFocus();
  expect(activeBox()).not.toBeNull();
  await userEvent.keyboard('13/12/2025{F8}124{Enter}');
  await expect.element(field('Diastolic pressure')).toHaveFocus();
  await userEvent.keyboard('{F8}');
  await expect.element(page.getByText('Page 2 of 2')).toBeVisible();
  await userEvent.selectOptions(field('Kind'), 'medication');
  await userEvent.keyboard('{F8}05/03/2019');
  await expect.element(page.getByText('Ready to assign')).toBeVisible();

  await world.fail({ mode: 'slow', path: '/assign', times: 1 });
  await button('Assign to the selected patient').click();
  // Nothing can be typed that would no longer come into the record.
  await expect.element(button('Assigning…')).toBeVisible();
  expect(document.querySelector<HTMLElement>('.rv-body')?.inert).toBe(true);
  await world.heal();
  await expect.element(page.getByText('Added to the existing patient', { exact: false })).toBeVisible();
  expect(onAssigned).toHaveBeenCalledWith(expect.objectContaining({ complete: true }));
  const written = async (table: string) =>
    (await rows(table)).filter(row => row.sourceDocumentId === documentId).length;
  expect(await written('patient-vitals')).toBe(5);
  expect(await written('allergies')).toBe(1);
  expect(await written('previous-uploads')).toBe(2);
  expect(localStorage.getItem(`velto_review_draft_${documentId}`)).toBeNull();
});

test('a paper of somebody else is only assigned by a person’s decision', async () => {
  const documentId = await open('Clinic');
  await expect.element(page.getByText('The paper does not match this patient:')).toBeVisible();
  await page.getByLabelText(/^Same cancer/).click();
  await userEvent.selectOptions(field('Stage'), 'ii');
  await button('Assign to the selected patient').click();
  await expect
    .element(page.getByRole('dialog', { name: 'The paper does not match the patient' }))
    .toBeVisible();
  expect((await rows('cancer-registrations')).some(row => row.sourceDocumentId)).toBe(false);
  await button('Same person — assign').click();
  await expect.element(button('Done')).toBeVisible();
  const [noted] = (await rows('activity-log')).filter(row => row.resourceId === documentId);
  expect(noted).toMatchObject({
    user: { name: 'Grace Kila' },
    reason: expect.stringContaining('the same person'),
  });
});

test('a document that is open in two windows is one draft', async () => {
  const documentId = await open('Referral');
  window.addEventListener('storage', followOtherWindow);
  const { draft } = readDraft(documentId)!;
  const other = writeField(draft.instances[0]!.instanceId, 'village', 'Kerema town')(draft);
  const key = Object.keys(localStorage).find(each => each.endsWith(documentId))!;
  const newValue = JSON.stringify({ ...readDraft(documentId), dirty: true, draft: other });
  window.dispatchEvent(new StorageEvent('storage', { key, newValue }));
  await expect.element(field('Village')).toHaveValue('Kerema town');
});

test('the question whose version counts opens while somebody types, and is answered on purpose only', async () => {
  const documentId = await open('Referral');
  const { draft, revision = 0 } = await fetchReview(documentId);
  await saveReviewDraft(documentId, savePayload({ ...draft, documentCategory: 'other' }, revision));
  const category = async () => (await fetchReview(documentId)).draft.documentCategory;
  await field('Village').fill('Kerema town');
  const question = page.getByRole('dialog', { name: 'Someone else changed this draft' });
  await expect.element(question).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(question).toBeVisible();
  expect(await category()).toBe('other');
  await button('Keep mine').click();
  await expect.element(page.getByText('Saved', { exact: true })).toBeVisible();
  expect(await category()).toBe(draft.documentCategory);
});

test('what is typed while the server is away is kept and sent when it is back', async () => {
  const documentId = await open('Referral');
  await world.fail({ server: 'ehr', mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
  await field('Village').fill('Kerema town');
  await expect.element(page.getByText('Offline — kept on this device')).toBeVisible();
  await expect.element(button('Save draft')).toBeDisabled();
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(page.getByText('Saved', { exact: true })).toBeVisible();
  const [stored] = (await rows('document-ocr')).filter(row => row._id === documentId);
  expect(JSON.stringify(stored?.review)).toContain('Kerema town');
});
