/*
 * Runs the editor in a real browser against a started test world, and covers saving, conflicts
 * with colleagues, approval and the settings of a question. Each test first creates its form
 * through the service and then opens it by id. Many checks then compare the screen with the record
 * that the world holds, because a text on the screen does not prove that it was saved.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { mayLeave } from '#ui/dialogs/unsaved';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { customFormsService } from '../services/customFormsService';
import type { FormDraft } from '../services/formPlaces';
import { FormEditor } from './FormEditor';

const placements = [{ touchpoint: 'ipd.nursing' }];

/** A new form, open in the editor of an administrator. */
async function edit(name: string, draft: FormDraft, isSent = false) {
  // The world has to be started before the service is called, as the form is created in it.
  const { world } = await startWork('admin');
  const meta = await customFormsService.meta();
  const { _id: formId } = await customFormsService.create({ name, draft });
  // Publishes the first revision before the editor opens, which is how a test gets a draft that
  // already waits for approval.
  if (isSent) await customFormsService.publish(formId, { draftRevision: 1 });
  const screen = await render(
    <VeltoProvider>
      <FormEditor formId={formId} meta={meta} onBack={() => {}} />
    </VeltoProvider>,
  );
  return { world, formId, screen };
}

/** A draft with one question. */
async function openDraft(isSent = false) {
  const draft = {
    sections: [{ key: 's', title: 'Now' }],
    fields: [{ code: 'pain', label: 'Pain', type: 'text', section: 's', order: 1 }],
    placements,
  };
  const { world, formId, screen } = await edit('Pain', draft, isSent);
  // Selects the question, so that its settings are open when the test begins.
  await screen.getByRole('button', { name: /^Pain Short text/ }).click();
  // Reads the record from the world and not from the screen. It is read anew at each call, which
  // lets a test poll it.
  const stored = async () =>
    (await world.records<Fields>('ehr', 'custom-forms')).find(({ _id }) => _id === formId);
  const labels = async () => {
    const draft = (await stored())?.draft as { fields: { label: string }[] };
    return draft.fields.map(({ label }) => label);
  };
  return { world, formId, stored, labels };
}

/**
 * A locator looks for its element only when it is used, so it can be made before anything is
 * drawn. The exact name keeps out boxes whose label merely contains the word.
 */
const question = page.getByRole('textbox', { name: 'Question', exact: true });

test('the editor can be used with assistive technology', async () => {
  await openDraft();
  await page.getByRole('button', { name: 'Change places' }).click();
  await page.getByText('Standard blocks').click();
  expect(await seriousFindings()).toEqual([]);
});

test('a draft saves itself before it is left, and nobody is asked', async () => {
  const { labels } = await openDraft();
  await question.fill('Pain at rest');
  // Called straight after the typing, without waiting for the draft to save by itself. The label
  // in the record shows that leaving did the saving.
  expect(await mayLeave()).toBe(true);
  expect(await labels()).toEqual(['Pain at rest']);
});

test('what a colleague saved meanwhile is never overwritten unseen', async () => {
  const { formId, labels } = await openDraft();
  const theirs = await customFormsService.get(formId);
  const [field] = theirs.draft.fields;
  // Saves past the open editor, which still holds the revision from before. Its next save is
  // therefore the one that gets refused.
  await customFormsService.saveDraft(formId, {
    ...theirs,
    draft: { ...theirs.draft, fields: [{ ...field!, label: 'Theirs' }] },
  });
  await question.fill('Mine');
  await expect.element(page.getByText(/saved this draft at/)).toBeVisible();
  await expect.element(question).toHaveValue('Mine');
  // Checked before the choice is made: both versions must still exist, one in the box and one in
  // the record.
  expect(await labels()).toEqual(['Theirs']);
  await page.getByRole('button', { name: 'Keep mine, replace theirs' }).click();
  await expect.poll(labels).toEqual(['Mine']);
});

test('a save whose answer was lost is no conflict', async () => {
  const { world, labels } = await openDraft();
  // Cuts a single draft request. The editor sees a failure, and the later saves go through.
  await world.fail({ server: 'ehr', mode: 'cut', path: '/draft', times: 1 });
  await question.fill('Once');
  await expect.poll(labels).toEqual(['Once']);
  // Also where the person has gone on typing since. "Not saved" stands there only until the line is looked at again.
  await question.fill('Twice');
  await expect.poll(labels).toEqual(['Twice']);
});

test('a draft that waits for approval is looked at until somebody wants to change it', async () => {
  await openDraft(true);
  await expect.element(page.getByText(/^This draft waits for approval/)).toBeVisible();
  // The editor holds a draft by an inert element around the settings, not by disabling the box
  // itself.
  const isHeld = () => question.element().closest('[inert]') !== null;
  expect(isHeld()).toBe(true);
  await page.getByRole('button', { name: 'Edit anyway' }).click();
  await expect.poll(isHeld).toBe(false);
});

test('what was half typed for a question never stands under the next one', async () => {
  await openDraft();
  const code = page.getByRole('textbox', { name: /^Code / });
  await code.fill('and');
  await page.getByRole('button', { name: 'Duplicate Pain' }).click();
  // The same locator finds the box of whichever question is selected, so this looks at the copy
  // once it has taken the place of the original.
  await expect.element(code).not.toHaveValue('and');
});

test('an older standard block says so, and the newer one can be taken', async () => {
  const sections = [{ key: 'std_malaria', title: 'Malaria' }];
  // The draft names version 1 of the block while the editor offers version 2.
  await edit('Fever', { sections, fields: [], placements, blocks: [{ code: 'STD_MALARIA', version: 1 }] });
  const update = page.getByRole('button', { name: 'Standard block update available' });
  await update.click();
  await page.getByRole('button', { name: 'Take version 2' }).click();
  // The offer goes away once the draft holds the newer version.
  await expect.element(update).not.toBeInTheDocument();
});
