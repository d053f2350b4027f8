/*
 * Takes a national code list from an empty form to its use in a hospital. A library user creates
 * the set, imports codes and search words from sheets held in memory, reviews the crosswalk,
 * activates the set, makes it a country's default and exports a month for DHIS2. A hospital admin
 * then opens the same world and codes old records by those defaults. The order matters: the
 * hospital's part depends on the active set and the saved country defaults.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { begin, press } from './kit';

/**
 * The ranges do not overlap, so a diagnosis falls into one row at most: B50.9 goes to M1 and to no
 * other. The last range is quoted because it contains commas, which would otherwise start new
 * columns.
 */
const CODES = [
  'Code,Description,Range',
  'M1,Malaria,B50-B54',
  'C1,Chest diseases,J00-J99',
  'H1,Heart and circulation,I00-I99',
  'X1,All else that is an illness,"A00-A99, C00-H95, K00-R99"',
].join('\n');

test('a national list is imported, reviewed and made a country’s default; a hospital codes its old records by it', async () => {
  const { page, world, problems } = await begin({ page: 'admin-auth', as: 'library' });
  // A text must equal the whole name, so Import or Activate does not match a longer label. For a
  // pattern, `exact` has no effect.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const view = (name: string) => page.locator('label').filter({ hasText: name }).first();
  const choose = async (field: string, option: string | RegExp) => {
    await page.getByRole('combobox', { name: field }).click();
    await page.getByRole('option', { name: option }).click();
  };
  // Hands the page a file made from a string, so no sheet has to lie on the disk.
  const take = (name: string, content: string) =>
    page
      .locator('input[type=file]')
      .setInputFiles({ name, mimeType: 'text/csv', buffer: Buffer.from(content) });
  const told = (text: string | RegExp) =>
    page.getByRole('status').filter({ hasText: text }).first().waitFor();

  await button('Clinical Library').click();
  await view('Code sets').click();
  await button('New').click();
  await page.getByLabel('Name').fill('PNG short list');
  await page.getByLabel('Key').fill('png short-list');
  await page.getByLabel('Version').fill('2027');
  await button('Create code set').click();
  // The first attempt is refused for want of a country. The form keeps what was typed, and the
  // same button is pressed again after the choice.
  await page.getByRole('alert').filter({ hasText: 'A national code set needs a country.' }).waitFor();
  await choose('Country', 'Papua New Guinea (PG)');
  await button('Create code set').click();

  // One wrong row keeps the whole sheet out.
  await take('codes.csv', `${CODES}\nM1,Malaria again,`);
  await page.getByText('codes.csv: 1 row(s) must be fixed before anything can be imported.').waitFor();
  // Counted after the message has appeared, since `count` does not wait and would also give 0
  // before the sheet was read.
  expect(await button(/^Import \d/).count()).toBe(0);
  await take('codes.csv', CODES);
  await button('Import 4 rows').click();
  await told('Imported codes.csv: 4 added, 0 updated.');
  await button('Continue to search words').click();
  // Unlike the code sheet, this one is imported in spite of a row without a code: 2 rows are
  // offered and 1 search word is added.
  await take('words.csv', 'Term,Code\nSik malaria,M1\nNothing,');
  await button('Import 2 rows').click();
  await told('Imported words.csv: 1 search words (replacing 0).');
  await button('Continue to the crosswalk').click();
  await button('Make the crosswalk').click();
  await told('The crosswalk is made.');
  await button('Review it').click();

  await view('Crosswalk').click();
  const rows = page.getByRole('table', { name: 'Crosswalk' }).getByRole('row');
  const approve = button('Approve B54');
  await page.getByPlaceholder('Code or words').fill('malaria');
  // The approval counts as done when its button has gone from the page.
  await press(approve, async () => (await approve.count()) === 0);
  await rows.filter({ hasText: 'B50.9' }).getByRole('button', { name: 'Reject B50.9' }).click();
  await page.getByRole('dialog').getByLabel('Note').fill('Only what was tested');
  await page.getByRole('dialog').getByRole('button', { name: 'Reject' }).click();
  const reviews = async () =>
    (
      await world.records<{ fromCode: string; toCode: string; reviewStatus: string; notes?: string }>(
        'ehr',
        'code-set-crosswalks',
      )
    ).filter(({ toCode }) => toCode === 'M1' || toCode === 'C1');
  // One approval and one rejection make 2, so everything else towards M1 and C1 must still wait
  // for review. The records are polled because they are written after the clicks.
  await expect
    .poll(async () => (await reviews()).filter(each => each.reviewStatus !== 'pending_review').length)
    .toBe(2);
  expect((await reviews()).find(({ fromCode }) => fromCode === 'B50.9')).toMatchObject({
    reviewStatus: 'rejected',
    notes: 'Only what was tested',
  });

  // Whoever activates it reads first what would be counted nowhere.
  await button('Activate…').click();
  const question = page.getByRole('dialog');
  // The question names what is open but does not forbid going on, so the set becomes active with
  // reviews outstanding.
  await question.getByText(/\d+ mappings wait for review and \d+ diagnoses have no code yet/).waitFor();
  await question.getByRole('button', { name: 'Activate' }).click();
  await page.getByText('PNG short list v 2027 is active').waitFor();

  await view('Country defaults').click();
  await choose('Country', 'Papua New Guinea (PG)');
  await button('Configure').click();
  await page.getByLabel('PNG short list is the default').check();
  await page.getByLabel('PNG short list is the reporting list').check();
  await page.getByLabel('PNG short list reporting is mandatory').check();
  await button('Save').click();
  await told('Country defaults saved.');

  await view('DHIS2').click();
  await page.getByLabel('Default Org Unit ID').fill('HGH01');
  await choose('Code set', /PNG short list/);
  await page.getByLabel('ICD code').fill('M1');
  await page.getByLabel('Data element UID').fill('MALARIA01');
  await button('Add').click();
  await button('Save mappings').click();
  await told('Mappings saved.');
  // The first seven characters of 2027-03-05 are 2027-03, and without the hyphen the period reads
  // 202703. It is the current month, hence the warning waited for below.
  const month = new Date().toISOString().slice(0, 7).replace('-', '');
  await page.getByLabel('Period (YYYYMM)').fill(month);
  await page.getByText(/is not over: what is still to come is missing/).waitFor();
  await button('Download ADX').click();
  const saving = page.getByRole('dialog', { name: /^Save/ });
  const field = saving.getByLabel('File');
  // The field may hold a whole path, and the test is about the proposed file name alone.
  expect(basename(await field.inputValue())).toBe(`dhis2-adx-${month}.xml`);
  const folder = await mkdtemp(join(tmpdir(), 'adx-'));
  // Registered before anything is written, so the folder is removed also when a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  await field.fill(join(folder, 'month.xml'));
  await saving.getByRole('button', { name: 'Save' }).click();
  await told('ADX file downloaded.');
  const adx = await readFile(join(folder, 'month.xml'), 'utf8');
  // `[\s\S]*` runs across line breaks, which a dot would not, so the element may stand any number
  // of lines after the unit.
  expect(adx).toMatch(/orgUnit="HGH01"[\s\S]*dataElement="MALARIA01"/);
  expect(problems).toEqual([]);

  const hospital = await begin({ page: 'admin-auth', as: 'admin', world });
  // `button` above is bound to the library's page, so the hospital's page needs a helper of its
  // own.
  const press2 = (name: string) => hospital.page.getByRole('button', { name, exact: true }).click();
  await press2('Clinical Library');
  await hospital.page.locator('label').filter({ hasText: 'This facility' }).click();
  await hospital.page.getByText('Using the defaults for PG. National reporting').waitFor();
  await press2('Code past records');
  await hospital.page.getByRole('dialog').getByRole('button', { name: 'Code past records' }).click();
  await hospital.page.getByText(/^Done: [\d,]+ past records coded\./).waitFor();
  await hospital.page.getByText('Every past record with a code has its code-list codes.').waitFor();
  const coded = await world.records<{ codes: { codeSetKey: string; code: string }[] }>('ehr', 'record-codes');
  expect(coded.length).toBeGreaterThan(1000);
  // A record can hold codes of several sets, so M1 is searched for in each record's list.
  expect(coded.some(({ codes }) => codes.some(({ code }) => code === 'M1'))).toBe(true);
  expect(hospital.problems).toEqual([]);
});
