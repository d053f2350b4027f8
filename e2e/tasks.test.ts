/*
 * Lets a head nurse and a nurse work at the same time, each on a page of their own over one shared
 * `world`. The head nurse hands out three overdue tasks, and the nurse's open list has to show
 * them without being loaded again. She then takes the first task through start, hold and late
 * completion, with the stored record checked after the main steps. At the end it has to be gone
 * from the head nurse's overdue list too.
 */
import { expect, test } from 'vitest';
import { begin, button } from './kit';

test('overdue work is given to a nurse, who sees it at once, begins it, holds it and does it late', async () => {
  const head = await begin({ page: 'admin', as: 'headnurse' });
  // Taken from the first page and handed to the second, so that both see the same records.
  const { world } = head;
  const { user, facilityId } = await world.signIn('nurse');
  const titles = ['Dress the left foot', 'Raise the left foot', 'Wash the left foot'];
  // After two hours it would count as missed.
  const dueAt = new Date(Date.now() - 3_600_000).toISOString();
  // The title serves as the id as well, so one string finds the record in the store and the button
  // on the page. The tasks fell due 3,600,000 ms ago, which is one hour: late, but within the two.
  const task = (title: string) => ({ _id: title, title, status: 'pending', dueAt, facilityId });
  await world.put('ehr', 'clinical-tasks', titles.map(task));
  const held = async (title: string) =>
    (await world.records('ehr', 'clinical-tasks')).find(each => each._id === title);

  // Her list stays open from here on: nobody loads it anew.
  const nurse = await begin({ page: 'nurse', as: 'nurse', world });
  await button(nurse.page, /^Tasks/).click();
  await nurse.page.getByRole('heading', { name: 'Shift Progress' }).waitFor();

  await button(head.page, /^Task Management/).click();
  await head.page.getByPlaceholder('Search tasks').fill('left foot');
  const overdue = head.page.getByRole('region', { name: /^Overdue/ });
  for (const title of titles) await overdue.getByRole('checkbox', { name: `Select ${title}` }).check();
  await button(head.page.getByRole('region', { name: 'Chosen rows' }), 'Reassign').click();
  const dialog = head.page.getByRole('dialog', { name: 'Reassign 3 tasks' });
  await dialog.getByPlaceholder('Search staff…').fill(user.firstName);
  await head.page.getByRole('option', { name: `${user.firstName} ${user.lastName}` }).click();
  await button(dialog, 'Apply').click();
  await head.page.getByText('Reassigned 3 tasks.').waitFor();
  // This wait is the proof that the tasks arrive by themselves, as nothing touches the nurse's
  // page between the reassignment and here.
  for (const title of titles) await button(nurse.page, title).waitFor({ timeout: 10_000 });
  // Giving a task to somebody must leave its status alone.
  expect(await held(titles[1]!)).toMatchObject({ assigneeId: user.id, status: 'pending' });

  await button(nurse.page, titles[0]!).click();
  // Looked up by the title at each use, so the same locator serves again when the task is opened a
  // second time.
  const panel = nurse.page.getByRole('complementary', { name: titles[0]! });
  await button(panel, 'Start').click();
  await button(panel, 'Hold').click();
  const why = nurse.page.getByRole('dialog', { name: 'Hold Task' });
  await why.getByRole('textbox').fill('No dressing set on the ward');
  await button(why, 'Submit').click();
  await panel.getByText('No dressing set on the ward').waitFor();
  expect(await held(titles[0]!)).toMatchObject({ status: 'on_hold', startedBy: 'Anna Wari' });

  // The server's clock gives it up; she did it all the same.
  await world.put('ehr', 'clinical-tasks', [{ _id: titles[0]!, status: 'missed' }]);
  // Going to another task and back opens the panel anew, after the status has changed in the
  // store.
  await button(nurse.page, titles[1]!).click();
  await button(nurse.page, titles[0]!).click();
  await button(panel, 'Record as done late').click();
  const late = nurse.page.getByRole('dialog', { name: 'Record as done late' });
  await late.getByLabel('Why was it done late?').fill('The set came from the theatre');
  await button(late, 'Submit').click();
  await late.waitFor({ state: 'detached' });
  expect(await held(titles[0]!)).toMatchObject({
    status: 'completed',
    completedLate: true,
    lateCompletionReason: 'The set came from the theatre',
  });
  await button(overdue, titles[0]!).waitFor({ state: 'detached' });
  expect([...head.problems, ...nurse.problems]).toEqual([]);
});
