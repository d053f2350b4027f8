import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin } from './kit';

test('an officer keeps twins apart, merges a patient who counts twice, and the weekly reports go out', {
  timeout: 300_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'surveillance', as: 'surveillance' });
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: typeof name === 'string' });
  const dialog = page.getByRole('dialog');
  const pairOf = async (name: string) =>
    (await world.records<Fields>('surveillance', 'pmi-reviews')).find(
      pair => (pair.patientA as Fields).name === name,
    );

  await button('MPI Deduplication').click();
  await page.getByText('12 pending reviews').waitFor();

  // The index finds twins 87 % alike. Nothing is chosen for the officer, and the letters that differ are marked.
  await button('Review Joseph Wari').click();
  expect(await dialog.locator('mark').allInnerTexts()).toContain('ine');
  expect(await button('Confirm Resolution').isEnabled()).toBe(false);
  await dialog.getByText('Reject Match').click();
  await button('Confirm Resolution').click();
  await page.getByText('Match rejected. Record updated.').waitFor();
  expect(await pairOf('Joseph Wari')).toMatchObject({ status: 'rejected', resolvedByName: 'Esther Lavo' });

  // One person with two records: their days are counted anew.
  await button('Review Elizabeth Tuilagi-Namaliu').click();
  await dialog.getByText('Accept Match').click();
  await dialog.getByText('become one patient. Nothing here undoes it.').waitFor();
  await dialog.getByText('Trigger aggregate reprocessing after resolution').click();
  const merged = await pairOf('Elizabeth Tuilagi-Namaliu');
  const eventOf = async () =>
    (await world.records<Fields>('surveillance', 'events')).find(
      event => event._id === merged?.candidateEventId,
    );
  const [year, month, day] = String((await eventOf())?.eventDate).split('-');
  await dialog.getByPlaceholder('From').fill(`${day}${month}${year}`);
  await dialog.getByPlaceholder('To', { exact: true }).fill(`${day}${month}${year}`);
  await button('Confirm Resolution').click();
  await page.getByText('Match accepted. Record updated.').waitFor();
  await page.getByText('10 pending reviews').waitFor();
  expect(await eventOf()).toMatchObject({ countValue: 0, duplicateOf: merged?.sourceEventId });

  // The reports of the week are made with these figures, and only chosen people get them.
  await button('Report Center').click();
  await button('Generate reports').click();
  await dialog.getByRole('button', { name: 'Generate' }).click();
  await page.getByText('3 reports generated').waitFor();
  await button('Send Dengue').click();
  await dialog.getByRole('cell', { name: 'Morobe' }).waitFor();
  await button('Send 3 reports to 0 recipients').click();
  await dialog.getByText('Select at least one recipient').waitFor();
  await dialog.getByRole('checkbox', { name: 'Dr Paul Hiri' }).check();
  await button('Send 3 reports to 1 recipient').click();
  await page.getByText('Distribution queued for 1 recipient(s)').waitFor();
  expect(await world.records<Fields>('surveillance', 'report-distributions')).toMatchObject([
    { frequency: 'weekly', channels: ['email'], recipients: ['director@publichealth.example'] },
  ]);

  // What was done stands in the audit log.
  await button('Audit Logging').click();
  await page.getByRole('cell', { name: 'Reports sent to 1 recipient(s)' }).first().waitFor();
  expect(problems).toEqual([]);
});
