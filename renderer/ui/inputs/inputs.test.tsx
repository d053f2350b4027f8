/*
 * Drives the inputs in a real browser by mouse and keyboard, to check what pure rules cannot show:
 * focus, selection, late answers of searches and the roles that assistive tools see. Many tests
 * wrap an input in a small component that keeps its value in state and prints it in an output
 * element, whose implicit role is status, so what was reported can be told from what stands in the
 * box. Searches are answered by hand or by fakes, which fixes the order in which answers arrive.
 * Checks that wait come before those that read the page at once.
 */
import { Select } from '@mantine/core';
import { useState } from 'react';
import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { seriousFindings } from '../testing/accessibility';
import { VeltoProvider } from '../theme/VeltoProvider';
import { DateInput } from './DateInput';
import { DateTimeInput } from './DateTimeInput';
import { PasswordInput } from './PasswordInput';
import { StaffCombobox } from './StaffCombobox';
import { StaffUserPicker } from './StaffUserPicker';
import { SuggestInput } from './SuggestInput';
import { TimeInput } from './TimeInput';

/**
 * A locator is looked up anew at each use, so it can be made before the option exists and serves
 * to check its absence, too.
 */
const option = (name: string | RegExp) => page.getByRole('option', { name });

describe('a date', () => {
  // The state is what DateInput has reported. An entry that is incomplete or wrong shows in the
  // box while the output keeps the former date.
  function Field({ start }: { start: string }) {
    const [value, setValue] = useState(start);
    return (
      <VeltoProvider>
        <DateInput label="Born" value={value} onChange={event => setValue(event.target.value)} />
        <output>{value}</output>
      </VeltoProvider>
    );
  }

  test('is reported when it is whole; a wrong entry says so and keeps the last one', async () => {
    await render(<Field start="2024-05-03" />);
    const field = page.getByRole('textbox', { name: 'Born' });
    const value = page.getByRole('status');
    await expect.element(field).toHaveValue('03 / 05 / 2024');
    // Three digits: day 12 and half a month. Leaving the box turns this incomplete entry into a
    // message, and the box goes back to the reported date.
    await userEvent.fill(field, '120');
    await userEvent.tab();
    const message = 'Enter the full date as DD/MM/YYYY. Kept 03/05/2024.';
    await expect.element(page.getByRole('alert')).toHaveTextContent(message);
    expect(await seriousFindings()).toEqual([]);
    await expect.element(field).toHaveValue('03 / 05 / 2024');

    // Clearing is a report of its own: it empties the value, so the next entry has no former date
    // to fall back on.
    await userEvent.clear(field);
    // Without a former date nothing could be saved in its place: it stays until it is mended.
    await userEvent.fill(field, '12 Oct 2024');
    await userEvent.tab();
    await expect.element(field).toHaveValue('12 Oct 2024');
    await expect.element(field).toHaveAttribute('data-unread', 'true');
    await userEvent.clear(field);
    // Typed key by key, unlike the fills above, so the mask works on each unfinished stage. 2020
    // is a leap year, which makes 29 February a real date.
    await userEvent.type(field, '29022020');
    await expect.element(value).toHaveTextContent('2020-02-29');
    await userEvent.clear(field);
    // A pattern is needed here: a plain string is searched for within the text, and an empty one
    // is found in any text.
    await expect.element(value).toHaveTextContent(/^$/);
  });
});

test('whoever clicks into a filled time or date and types replaces it', async () => {
  function Form() {
    const [day, setDay] = useState('2020-01-03');
    const [time, setTime] = useState('14:32');
    return (
      <VeltoProvider>
        <DateInput label="Day" value={day} onChange={event => setDay(event.target.value)} />
        <TimeInput label="Time" value={time} onChange={event => setTime(event.target.value)} />
        <output>{`${day} ${time}`}</output>
      </VeltoProvider>
    );
  }
  await render(<Form />);
  // One click must be enough to select the whole content. If the cursor were merely set, the
  // digits would mix with those of the old date.
  await page.getByRole('textbox', { name: 'Day' }).click();
  await userEvent.keyboard('02012020');
  await page.getByRole('textbox', { name: 'Time' }).click();
  await userEvent.keyboard('0800');
  await expect.element(page.getByRole('status')).toHaveTextContent('2020-01-02 08:00');
});

// Each row gives the box, the cursor position, the keys and the printed values of all three boxes,
// so a change in a neighbour would show as well. In "03 / 01 / 2020" position 12 lies before the
// last two digits, and "19" makes 2019 of it. In the moment, position 16 is the start of the hour,
// behind the comma and the space. Behind the end of a full time there is nothing to type over, so
// "0800" starts afresh.
test.each([
  ['the day', 'Day', 0, '09', '2020-01-09 14:32 2020-01-03T14:32'],
  ['the year', 'Day', 12, '19', '2019-01-03 14:32 2020-01-03T14:32'],
  ['the minutes', 'Time', 3, '05', '2020-01-03 14:05 2020-01-03T14:32'],
  ['an hour of one digit', 'Time', 0, '905', '2020-01-03 09:05 2020-01-03T14:32'],
  ['the same digit again', 'Time', 0, '15', '2020-01-03 15:32 2020-01-03T14:32'],
  ['a time with its colon', 'Time', 0, '08:15', '2020-01-03 08:15 2020-01-03T14:32'],
  ['what is behind the end', 'Time', 5, '0800', '2020-01-03 08:00 2020-01-03T14:32'],
  ['the month of a moment', 'Seen', 5, '02', '2020-01-03 14:32 2020-02-03T14:32'],
  ['the hour of a moment', 'Seen', 16, '08', '2020-01-03 14:32 2020-01-03T08:32'],
])('in a filled box %s is typed over where the cursor was put', async (_, label, at, digits, now) => {
  function Form() {
    const [day, setDay] = useState('2020-01-03');
    const [time, setTime] = useState('14:32');
    const [seen, setSeen] = useState('2020-01-03T14:32');
    return (
      <VeltoProvider>
        <DateInput label="Day" value={day} onChange={event => setDay(event.target.value)} />
        <TimeInput label="Time" value={time} onChange={event => setTime(event.target.value)} />
        <DateTimeInput label="Seen" value={seen} onChange={event => setSeen(event.target.value)} />
        <output>{`${day} ${time} ${seen}`}</output>
      </VeltoProvider>
    );
  }
  await render(<Form />);
  const box = page.getByRole('textbox', { name: label });
  await box.click();
  const element = box.element() as HTMLInputElement;
  // The first click selects everything, perhaps a moment later. Without waiting for it, that
  // selection could undo the cursor position set below.
  await expect.poll(() => element.selectionEnd! - element.selectionStart!).toBe(element.value.length);
  await box.click();
  // The position is set by script because where a click lands in the text depends on font and
  // width.
  element.setSelectionRange(at, at);
  await userEvent.keyboard(digits);
  await expect.element(page.getByRole('status')).toHaveTextContent(now);

  element.setSelectionRange(at, at);
  // A paste replaces the whole entry even with the cursor inside it. The event carries no text, so
  // only the selection made before the insertion is checked, and it must be there as soon as
  // dispatchEvent returns.
  element.dispatchEvent(new ClipboardEvent('paste', { bubbles: true }));
  expect(element.selectionEnd! - element.selectionStart!).toBe(element.value.length);
});

describe('suggestions', () => {
  /** A field whose searches are answered when the test says so. */
  async function openField() {
    // Holds the resolver of each search under its text, in the order of asking. A search stays
    // open until the test calls its resolver; the same text asked again would replace the earlier
    // one.
    const answers = new Map<string, (items: string[]) => void>();
    const search = (text: string) => new Promise<string[]>(resolve => answers.set(text, resolve));
    const onPick = vi.fn();
    function Field() {
      const [text, setText] = useState('');
      return (
        <VeltoProvider>
          <SuggestInput
            ariaLabel="Laboratory"
            value={text}
            onChange={setText}
            onPick={onPick}
            search={search}
            itemKey={name => name}
            itemName={name => name}
          />
        </VeltoProvider>
      );
    }
    await render(<Field />);
    return { answers, onPick, field: page.getByRole('combobox', { name: 'Laboratory' }) };
  }

  test('only the latest search counts, and picking ends those under way', async () => {
    const { answers, onPick, field } = await openField();
    await field.click();
    await field.fill('har');
    // Both searches must be under way before either is answered: the one for the empty text from
    // opening the field, then the one for "har".
    await vi.waitFor(() => expect([...answers.keys()]).toEqual(['', 'har']));
    answers.get('har')?.(['Harbour Laboratory', 'Harvest Clinic']);
    // The older search answers last. Its result must be dropped, or it would push out the options
    // that fit the text.
    answers.get('')?.(['Central Laboratory']);
    await expect.element(option('Harbour Laboratory')).toBeVisible();
    await expect.element(option('Central Laboratory')).not.toBeInTheDocument();
    expect(await seriousFindings()).toEqual([]);
    // The keys end on the second of two options, so a pick that simply took the first would be
    // noticed.
    await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{Enter}');
    expect(onPick.mock.calls).toEqual([['Harvest Clinic']]);
    await expect.element(page.getByRole('option')).not.toBeInTheDocument();
    // The field's owner does nothing with a pick here, so the typed text stays: replacing it is up
    // to the caller.
    await expect.element(field).toHaveValue('har');
  });

  test('of a former text only what still fits can be chosen until the new answer is there', async () => {
    const { answers, onPick, field } = await openField();
    // Reads the options at this instant, without waiting, because the tests below are about the
    // time before the new answer.
    const names = () =>
      page
        .getByRole('option')
        .elements()
        .map(each => each.textContent);
    await field.fill('mary');
    await vi.waitFor(() => expect(answers.has('mary')).toBe(true));
    answers.get('mary')?.(['Mary Aba', 'Mary Kila']);
    await expect.element(option('Mary Aba')).toBeVisible();

    await field.fill('mary ki');
    // The new search is still open: of the two former names only the one containing "mary ki" is
    // left.
    expect(names()).toEqual(['Mary Kila']);
    await field.fill('mary koi');
    // No former name fits now. The notice takes the role of an option, so the keys below must
    // prove that it cannot be picked.
    expect(names()).toEqual(['Searching…']);
    await userEvent.keyboard('{ArrowDown}{Enter}');
    expect(onPick).not.toHaveBeenCalled();

    await vi.waitFor(() => expect(answers.has('mary koi')).toBe(true));
    answers.get('mary koi')?.(['Mary Koi']);
    await option('Mary Koi').click();
    expect(onPick.mock.calls).toEqual([['Mary Koi']]);
  });
});

describe('the staff list', () => {
  // Staff records come in two shapes: id with first and last name, or _id with a single name. Both
  // must be found and chosen alike.
  const people = [
    { id: '1', firstName: 'Alice', lastName: 'Namaliu' },
    { _id: '2', name: 'Peter Kaupa' },
  ];

  test('shows who is chosen, finds by name and chooses by keyboard', async () => {
    const onChange = vi.fn();
    await render(
      <VeltoProvider>
        <StaffCombobox label="Nurse" value="1" options={people} onChange={onChange} />
      </VeltoProvider>,
    );
    const field = page.getByRole('combobox', { name: 'Nurse' });
    await expect.element(page.getByText('Alice Namaliu')).toBeVisible();
    await field.click();
    await expect.element(option('Alice Namaliu')).toHaveAttribute('aria-selected', 'true');
    await field.fill('zzz');
    await expect.element(option('No matches')).toBeVisible();
    expect(await seriousFindings()).toEqual([]);
    await field.fill('kau');
    await userEvent.keyboard('{ArrowDown}{Enter}');
    // The second person has no id, so the reported "2" comes from _id; the record goes along as
    // second argument.
    expect(onChange.mock.calls).toEqual([['2', people[1]]]);
  });

  test('fetched once it opens, says when that failed', async () => {
    // The empty text asked on opening succeeds and any other fails, so one render shows both
    // outcomes.
    const fetchOptions = vi.fn(async (text: string) => {
      if (text) throw new Error('The roster is closed.');
      return people;
    });
    await render(
      <VeltoProvider>
        <StaffCombobox label="Nurse" value="9" fetchOptions={fetchOptions} onChange={() => {}} />
      </VeltoProvider>,
    );
    expect(fetchOptions).not.toHaveBeenCalled();
    const field = page.getByRole('combobox', { name: 'Nurse' });
    await field.click();
    await expect.element(option('Peter Kaupa')).toBeVisible();
    await field.fill(' ali ');
    await expect.element(option('The roster is closed.')).toBeVisible();
    // Two calls in all: none before the opening, and the typed text went out without its
    // surrounding spaces.
    expect(fetchOptions.mock.calls).toEqual([[''], ['ali']]);
  });
});

test('the directory offers only people with an account who are not members yet', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  // All three share the last name that is searched for, so whoever is missing from the list was
  // left out by the picker's own conditions and not by the text.
  const base = {
    facilityIds: [facilityId],
    lastName: 'Zuma',
    role: 'Nurse',
    department: 'ICU',
    isActive: true,
  };
  // Ann remains: Ben's account is excluded by the caller, and Cal has no userId.
  await world.put('ehr', 'staff', [
    { ...base, _id: 's1', userId: 'u1', firstName: 'Ann' },
    { ...base, _id: 's2', userId: 'u2', firstName: 'Ben' },
    { ...base, _id: 's3', firstName: 'Cal' },
  ]);
  const onPick = vi.fn();
  await render(
    <VeltoProvider>
      <StaffUserPicker excludeUserIds={['u2']} onPick={onPick} />
    </VeltoProvider>,
  );
  const field = page.getByRole('combobox', { name: 'Search staff' });
  await field.fill('zuma');
  await expect.element(option(/Ann Zuma/)).toBeVisible();
  // Counted at once, which is sound only because the line before has waited for the answer.
  expect(page.getByRole('option').elements()).toHaveLength(1);
  expect(await seriousFindings()).toEqual([]);
  await option(/Ann Zuma/).click();
  expect(onPick.mock.calls).toEqual([[{ userId: 'u1', name: 'Ann Zuma', role: 'Nurse' }]]);
  await expect.element(field).toHaveValue('');

  // The failure starts after a successful search, and the text differs from the former one, so
  // that a new request is needed. The reason appears as an option in the list.
  await world.fail({ server: 'ehr', mode: 'down' });
  await field.fill('zum');
  await expect.element(option(/connection/)).toBeVisible();
});

test('a password is shown on demand', async () => {
  await render(
    <VeltoProvider>
      <PasswordInput placeholder="New password" defaultValue="secret" style={{ paddingRight: 12 }} />
    </VeltoProvider>,
  );
  const field = page.getByPlaceholder('New password');
  await expect.element(field).toHaveAttribute('type', 'password');
  await page.getByRole('button', { name: 'Show New password' }).click();
  await expect.element(field).toHaveAttribute('type', 'text');
  await expect.element(page.getByRole('button', { name: 'Hide New password' })).toBeVisible();
  // The caller's 12 pixels are raised to the 40 that the button needs.
  await expect.element(field).toHaveStyle({ paddingRight: '40px' });
});

test('what is typed into a filled list takes the place of the former choice, and pressing that one keeps it', async () => {
  function Field() {
    const [value, setValue] = useState<string | null>('Daniel Okuk');
    return (
      <VeltoProvider>
        <Select
          label="Doctor"
          searchable
          data={['Daniel Okuk', 'Mary Low']}
          value={value}
          onChange={setValue}
        />
        <output>{value}</output>
      </VeltoProvider>
    );
  }
  await render(<Field />);
  const field = page.getByRole('combobox', { name: 'Doctor' });
  await field.click();
  // Pressing the option already chosen must not deselect it; the status would be empty then.
  await option('Daniel Okuk').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Daniel Okuk');
  // Leaving the field first makes the next click a fresh entry into a filled box.
  await userEvent.tab();
  await field.click();
  // Nothing is cleared before. Added to the old name, these letters would match no option, and
  // Mary Low could not be pressed.
  await userEvent.keyboard('Mary');
  await option('Mary Low').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Mary Low');
});

test('a list that was not in the page yet is chosen from with the first keys', async () => {
  const onChange = vi.fn();
  await render(
    <VeltoProvider>
      <Select
        label="Doctor"
        data={['Daniel Okuk', 'Mary Low']}
        defaultValue="Daniel Okuk"
        onChange={onChange}
      />
    </VeltoProvider>,
  );
  // Makes sure of the starting point: the list is not in the document until it is opened, so the
  // keys below have to work on options that are only just being added.
  expect(document.querySelector('[role=listbox]')).toBeNull();
  await userEvent.tab();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(page.getByRole('combobox', { name: 'Doctor' })).toHaveValue('Mary Low');
  // Moving through the list reports nothing; only Enter does.
  expect(onChange).toHaveBeenCalledOnce();
});
