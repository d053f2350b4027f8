/*
 * Follows one referred patient through a department workspace: accepted, enrolled, judged high
 * risk, given a follow-up, called after not coming, and marked as missed. The name read off the
 * referral row later finds the side panel, the entry among the defaulters and the closing
 * question. The enrolment id, read from the server, picks out the follow-up and the contact that
 * belong to it. Time passes by rewriting the due date on the server, not by waiting.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
/**
 * The option is looked for on the whole page and not within `place`, so it is found even where the
 * list opens outside the panel.
 */
const choose = async (place: Locator, page: Page, field: string, option: string) => {
  await place.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option, exact: true }).click();
};

test('a referred patient is enrolled, judged and planned; who does not come is called, and nobody is forgotten', {
  timeout: 120_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'doctor', as: 'doctor' });
  await button(page, 'My Department').click();
  await button(page, 'Department workspace of Internal Medicine').click();

  // The urgent one first: whoever accepts it has the patient before them at once.
  await tab(page, 'Source & Follow-up');
  const referral = page.getByRole('row', { name: /Urgent.*New/ });
  const name = String(await referral.locator('b').first().textContent());
  await button(referral, /^Accept/).click();
  await button(page.getByRole('dialog'), 'Accept').click();
  const panel = page.getByRole('complementary', { name });
  await panel.getByText('MED-', { exact: false }).first().waitFor();
  const enrolments = () => world.records<Fields>('ehr', 'department-enrolments');
  const mine = (await enrolments()).filter(each => each.sourceRecordType === 'referral' && each.referralId);
  expect(mine).toHaveLength(1);
  const enrolmentId = mine[0]!._id;

  await tab(page, 'Details & Risk');
  await choose(panel, page, 'Blood pressure not under control', 'Yes');
  await button(panel, 'Save 1 change').click();
  await panel.getByText('High risk').waitFor();

  await tab(page, 'Source & Follow-up');
  await button(panel, '+ Schedule follow-up').click();
  // The Swedish locale writes the local date as 2025-03-07, which is taken apart here and typed as
  // 07032025.
  const [year, month, day] = new Date().toLocaleDateString('sv-SE').split('-');
  await panel.getByLabel('Due date').fill(`${day}${month}${year}`);
  await button(panel, 'Schedule').click();
  await button(panel, 'Missed').waitFor();

  // Three weeks go by.
  const [planned] = (await world.records<Fields>('ehr', 'enrolment-follow-ups')).filter(
    each => each.enrolmentId === enrolmentId,
  );
  const dueAt = new Date(Date.now() - 21 * 86_400_000).toISOString();
  // The whole record is written back with a new `dueAt`, 21 times 86,400,000 ms before now, which
  // the panel later shows as "21 days late". The page knows nothing of this change, so the panel
  // is closed and the tab left and opened again.
  await world.put('ehr', 'enrolment-follow-ups', [{ ...planned, _id: String(planned!._id), dueAt }]);
  await button(panel, 'Close').click();
  await tab(page, 'NCD register');
  await tab(page, 'Source & Follow-up');
  const defaulters = page.getByRole('region', { name: 'Defaulters' });
  const next = button(defaulters, 'Next page');
  // `count()` does not wait. Without this line the loop below could find nothing in a list that is
  // still loading and turn the page too early.
  await defaulters.getByRole('listitem').first().waitFor();
  while (!(await button(defaulters, name).count())) await next.click();
  await button(defaulters, name).click();

  // Nothing says "reached" before somebody has said so.
  await panel.getByText('21 days late').waitFor();
  await button(panel, 'Log contact').click();
  await panel.getByText('Call', { exact: true }).click();
  await choose(panel, page, 'Outcome', 'No answer');
  await button(panel, 'Log contact').click();
  await panel.getByText('Call · No answer').waitFor();
  const calls = (await world.records<Fields>('ehr', 'enrolment-contacts')).filter(
    each => each.enrolmentId === enrolmentId,
  );
  expect(calls.map(({ channel, outcome }) => [channel, outcome])).toEqual([['call', 'no_answer']]);

  await button(panel, 'Missed').click();
  const question = page.getByRole('dialog');
  await question.getByText(`${name} did not come`, { exact: false }).waitFor();
  await button(question, 'Missed').click();
  await panel.getByText('Missed', { exact: true }).waitFor();
  // Whoever writes that down is asked at once for the day on which they are expected instead.
  await panel.getByLabel('Due date').waitFor();
  expect(problems).toEqual([]);
});
