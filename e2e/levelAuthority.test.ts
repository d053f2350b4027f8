/*
 * Acts as a ministry that decides which level and which departments its facilities have, and
 * compares the page with the stored records. The first test goes through a bulk import, its
 * scheduled change, a refused request and a department allowed until a given day. The second lets
 * a colleague change a level over HTTP while the page still shows the old one, and then tries to
 * lower a tier that is in use. Both tests follow the order of a real session, as the records read
 * after one step are the outcome of the steps before it.
 */
import { expect, test } from 'vitest';
import { governedFacilities } from '#servers/sample/authority';
import { clinic } from '#servers/sample/facilities';
import { begin } from './kit';

test('a ministry plans its classification, refuses a wish, and allows a department for a while', async () => {
  const { page, world, problems } = await begin({ page: 'admin-auth', as: 'platform' });
  // The exact name matters here: without it 'Reject' would also fit 'Reject…', and 'Apply' would
  // fit the import buttons.
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const open = (view: string) =>
    page
      .getByRole('navigation', { name: 'Level Authority' })
      .getByRole('button', { name: view, exact: true })
      .click();
  const notice = (text: string | RegExp) => page.getByRole('status').filter({ hasText: text }).waitFor();

  // The file is looked at first: one name fits two health posts, and nothing has changed by then.
  await open('Bulk import');
  // Each row stands for a case: a level given as L5 that is to change later, a level given as a
  // bare 3, a name that two facilities share, and a remark. The remark is no error, so the page
  // counts two good rows and one bad one.
  const rows = [
    'facilityName,licenseNumber,levelScheme,serviceLevel,reason',
    'Finschhafen District Hospital,,PNG_NHSS,L5,New surgical wing',
    'Tokarara Health Centre,,PNG_NHSS,3,',
    'Saint Mary Health Post,,PNG_NHSS,3,',
    '# a remark',
  ];
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'gazette.csv', mimeType: 'text/csv', buffer: Buffer.from(rows.join('\r\n')) });
  await button('Preview').click();
  await page.getByText('2 facilities have this name: add the licence number').waitFor();
  const apply = button('Apply import (2 facilities)');
  // One bad row holds up the whole import until somebody agrees to skip it.
  expect(await apply.isDisabled()).toBe(true);
  await page.getByLabel('Skip the 1 row(s) with errors and apply the rest').check();
  await page.getByLabel('Reason').fill('Ministry gazette 2027/01');
  const day = new Date();
  // The first of next month, whatever today is. Setting the day together with the month matters:
  // on 31 January the month alone would give 31 February, which rolls over into March. In December
  // the month becomes 12, which is January of the next year.
  day.setMonth(day.getMonth() + 1, 1);
  // The field is typed as bare digits, day first: 1 March 2027 becomes 01032027. Padding to two
  // leaves the four digits of the year as they are.
  const typed = [day.getDate(), day.getMonth() + 1, day.getFullYear()].map(part =>
    String(part).padStart(2, '0'),
  );
  await page.getByLabel('Effective date').fill(typed.join(''));
  await apply.click();
  await page.getByRole('dialog').getByText('1 facility changes level on').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Apply import' }).click();
  await notice('Import applied: 1 change(s) scheduled for');
  const idOf = (name: string) => governedFacilities.find(each => each.name === name)?._id;
  const levels = await world.records<{ _id: string; serviceLevel: number; provisional: boolean }>(
    'ehr',
    'facility-features',
  );
  const levelOf = (name: string) => levels.find(each => each._id === idOf(name));
  // The import is accepted, yet the level is still 4, because the change to 5 waits for its day.
  // The row without a change of level takes effect at once: its level is no longer provisional.
  expect(levelOf('Finschhafen District Hospital')).toMatchObject({ serviceLevel: 4 });
  expect(levelOf('Tokarara Health Centre')).toMatchObject({ serviceLevel: 3, provisional: false });

  // Its own list says from when it holds, by the clock of whoever decided.
  await open('Scheduled');
  const planned = page.getByRole('row').filter({ hasText: 'Finschhafen District Hospital' });
  await planned.getByText('New surgical wing').waitFor();
  const changes = await world.records<{ facilityId: string; status: string; effectiveFrom: string }>(
    'ehr',
    'level-changes',
  );
  // Both conditions are needed, as a facility may have other changes that are not waiting.
  const change = changes.find(
    each => each.facilityId === idOf('Finschhafen District Hospital') && each.status === 'scheduled',
  );
  const { effectiveFrom = '' } = change ?? {};
  // The hour is worked out inside the page, so in the browser's time zone and not in that of the
  // test process. Zero means that the level holds from midnight there.
  expect(await page.evaluate(at => new Date(at).getHours(), effectiveFrom)).toBe(0);

  await open('Requests');
  const wish = page.getByRole('row').filter({ hasText: 'Operating theatres' });
  await wish.getByRole('button', { name: 'Reject…' }).click();
  await page.getByLabel('Note to the facility').fill('Refer to Harbour General Hospital, ten minutes away.');
  await button('Reject').click();
  await notice('Request rejected.');
  // The first request of the clinic is the one looked at. Its note has to be stored word for word,
  // as that is the answer the facility is given.
  const [refused] = (
    await world.records<{ facilityId: string; status: string; decisionNote: string }>(
      'ehr',
      'feature-requests',
    )
  ).filter(each => each.facilityId === clinic._id);
  expect(refused).toMatchObject({
    status: 'rejected',
    decisionNote: 'Refer to Harbour General Hospital, ten minutes away.',
  });

  await open('Facilities');
  await page.getByPlaceholder('Search facilities').fill('waigani');
  await page.getByText('1 to 1 of 1').waitFor();
  await page.getByText('Waigani Family Clinic').click();
  const panel = page.getByRole('complementary', { name: 'Waigani Family Clinic' });
  // Exact, because the word also occurs in other texts, such as the placeholder of the search
  // below.
  await panel.getByText('Departments', { exact: true }).click();
  await panel.getByPlaceholder(/^Search all departments/).fill('paed');
  await panel.getByRole('button', { name: 'Override… Paediatrics' }).click();
  await panel.getByRole('combobox', { name: 'Override' }).click();
  await page.getByRole('option', { name: 'Force enable (exception)' }).click();
  // The last day of next year, typed as day, month and year: in 2027 this gives 31122028. Counting
  // from the current year keeps it in the future whenever the test runs.
  const until = `3112${new Date().getFullYear() + 1}`;
  await panel.getByLabel('Until (optional)').fill(until);
  await panel.getByLabel('Reason').fill('A paediatrician works here until then');
  await panel.getByRole('button', { name: 'Apply' }).click();
  await notice('Waigani Family Clinic: Paediatrics set to force enable (exception).');
  const departments = await world.records<{ facilityId: string; name: string; state: string }>(
    'ehr',
    'departments',
  );
  // The arrays have to be equally long, so this also shows that no other department of the clinic
  // got an exception.
  expect(departments.filter(each => each.facilityId === clinic._id)).toMatchObject([
    { name: 'Paediatrics', state: 'enabled' },
  ]);
  // Applied once more without a day, the exception would stay for good.
  await panel.getByRole('button', { name: 'Override… Paediatrics' }).click();
  await panel.getByText('Applied without a day, it has no end any more.').waitFor();
  expect(problems).toEqual([]);
});

test('a level that a colleague has given meanwhile is not overruled unseen, and a tier in use is not lowered', async () => {
  const { page, world, problems } = await begin({ page: 'admin-auth', as: 'platform2' });
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const choose = async (field: string, option: string | RegExp) => {
    await page.getByRole('combobox', { name: field }).click();
    await page.getByRole('option', { name: option }).click();
  };
  // Looked up by name because both the request over HTTP and the last check need its id.
  const rigo = governedFacilities.find(({ name }) => name === 'Rigo District Hospital');
  await page.getByPlaceholder('Search facilities').fill('rigo');
  await page.getByText('1 to 1 of 1').waitFor();
  await page.getByText('Rigo District Hospital').click();
  await choose('New level', 'L3 — Health centre');
  // The page has now worked out what the lower level would cost, based on the level it loaded. The
  // colleague's change has to come after this point, or there would be nothing outdated to refuse.
  await page.getByText('Loses (3)').waitFor();
  await page.getByLabel('Reason').fill('Gazette 12');

  const { token } = await world.signIn('platform');
  // Sent past the page under another account, so the page does not learn of the new level from its
  // own actions.
  await fetch(`${world.settings.apiBaseUrl}/level-authority/facilities/${rigo?._id}/level`, {
    method: 'PATCH',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ levelScheme: 'PNG_NHSS', serviceLevel: 5, reason: 'New theatre' }),
  });
  // The change is refused with an alert that names the level given meanwhile, and the record keeps
  // the colleague's 5.
  await button('Change level to L3').click();
  await page.getByRole('alert').getByText('level Provincial hospital (before: ').waitFor();
  const levels = await world.records<{ _id: string; serviceLevel: number }>('ehr', 'facility-features');
  expect(levels.find(({ _id }) => _id === rigo?._id)).toMatchObject({ serviceLevel: 5 });

  await page
    .getByRole('navigation', { name: 'Level Authority' })
    .getByRole('button', { name: 'Schemes' })
    .click();
  // The refused change is still typed.
  await button('Discard').click();
  await button('Edit Papua New Guinea service levels').click();
  await choose('Canonical tier of Regional hospital', /^4 — /);
  await button('Preview').click();
  await page.getByText(/Has live records: \d+ booked operations/).waitFor();
  // count() does not wait, so the line above has to come first: once the live records are
  // reported, the missing button is a refusal and not a preview that is still loading.
  expect(await button(/^Save scheme/).count()).toBe(0);
  // Another edit makes what was looked at void.
  await choose('Canonical tier of Regional hospital', /^6 — /);
  await button('Preview').click();
  await page.getByText('Name / status only — no level changes.').waitFor();
  // With tier 6 nothing stands in the way and saving is offered. It is not pressed, so the scheme
  // stays as it was.
  await button('Save scheme').waitFor();
  expect(problems).toEqual([]);
});
