/*
 * Checks the set-up's rules as plain functions, without drawing a screen. The facility cases start
 * from one complete clinic and change single values, so a failure points at the value changed. The
 * others cover the account's checks, the carousel's places and sizes, the department preview and
 * the lines of the success card.
 */
import { expect, test } from 'vitest';
import { emptyAccount, validateAdminAccount } from './accountRules';
import { summariseDepartmentPreview } from './departmentPreview';
import { emptyFacility, type FacilityInfoValues, validateFacilityInfo } from './facilityRules';
import { carouselPlaces, carouselSize } from './organizationTypes';
import { departmentLines } from './successRules';

/**
 * Complete enough to pass both pages. The spaces around the name show the trimming, and the
 * coordinates are a number and a text because both forms are accepted.
 */
const clinic: FacilityInfoValues = {
  ...emptyFacility('clinic'),
  hospitalName: ' Hill Clinic ',
  emailAddress: 'office@hill.example',
  address: 'Hill Road',
  country: 'Fiji',
  latitude: -18.1,
  longitude: '178.4',
};
const at = (page: 1 | 2, values: Partial<FacilityInfoValues> = {}, pages: 1 | 2 = 2) =>
  validateFacilityInfo({ ...clinic, ...values }, { label: 'Clinic', page, pages });

// In the Kenyan row the leading 0 is stripped and "+254" put before the rest. The last row expects
// the wording for typed coordinates, so settings.mapScriptUrl has to be empty here.
test.each([
  [{ hospitalName: ' ' }, 'Clinic name is required.'],
  [{ emailAddress: '' }, 'Email address is required.'],
  [{ emailAddress: 'office@hill' }, 'Please enter a valid email address.'],
  [{ address: '' }, 'Address is required.'],
  [
    { phoneNumber: '0572 020 801', country: 'Kenya' },
    "Begin with the country's code, such as +254 572 020 801.",
  ],
  [{ country: '' }, "Please select the facility's country."],
  [{ latitude: '' }, 'Please enter the latitude and longitude of the facility.'],
])('with %j the first page stays, also when it comes up on the second', (values, text) => {
  // The details are checked again on the second page, so a problem there leads back to page 1.
  for (const page of [1, 2] as const) expect(at(page, values)).toMatchObject({ page: 1, problem: { text } });
});

test('a complete first page leads to the services, and these need a level for their scheme', () => {
  expect(at(1)).toEqual({ page: 2 });
  expect(at(2, { levelScheme: 'PNG' })).toMatchObject({ page: 2, problem: { field: 'serviceLevel' } });
  // With a single page there is no second one to go to, so the trimmed values come back at once.
  expect(at(1, {}, 1)).toMatchObject({ values: { hospitalName: 'Hill Clinic' } });
});

test.each([
  ['679 331', '+679 331'],
  ['+679 331', '+679 331'],
  [' ', ''],
])('the phone number "%s" is sent as "%s"', (phoneNumber, sent) => {
  expect(at(2, { phoneNumber })).toMatchObject({ values: { phoneNumber: sent } });
});

test('an account names its first problem in the order of its fields', () => {
  const account = { ...emptyAccount, adminFirstName: 'Ana', adminLastName: 'Vula' };
  const problem = (values: object) => validateAdminAccount({ ...account, ...values }, 'Administrator')?.text;
  // The user name "A" is there as a second candidate; the first name has to be reported before it.
  expect(problem({ adminFirstName: ' ', adminUsername: 'A' })).toBe('Administrator first name is required.');
  expect(problem({ adminUsername: 'Ana V' })).toMatch(/^Only lowercase/);
  expect(problem({ password: 'short' })).toMatch(/^Password must have: At least 8 characters, One uppercase/);
  expect(problem({ password: 'Suva-2026!', confirmPassword: 'Suva-2027!' })).toBe('Passwords do not match.');
  expect(problem({ password: 'Suva-2026!', confirmPassword: 'Suva-2026!' })).toBeUndefined();
});

test('four types fill five places, round and round', () => {
  const names = (selected: number) => carouselPlaces(selected).map(({ type }) => type.label);
  // From 0, the offset -2 gives (-2 + 4) % 4 = 2, the pharmacy, and +2 gives 2 as well.
  expect(names(0)).toEqual(['Pharmacy', 'Laboratory', 'Hospital', 'Clinic', 'Pharmacy']);
  // Each upper bound belongs to its own size: 480 still takes the smallest, 481 the next, and 901
  // falls to the unbounded one.
  expect([480, 481, 901].map(width => carouselSize(width).items[0])).toEqual([74, 86, 100]);
});

test('a main department that the preview does not list keeps its code', () => {
  const departments = [{ code: 'OPD', name: 'Outpatients', provisionAs: 'enabled' as const }];
  // EYE is missing from the departments, so its code serves as its name.
  expect(summariseDepartmentPreview({ departments, primaryCandidates: ['OPD', 'EYE'] })).toMatchObject({
    enabled: ['Outpatients'],
    primaryOptions: [{ name: 'Outpatients' }, { name: 'EYE' }],
  });
});

// In the first row three states count as created, which leaves two for the second line. The last
// row creates none, so no line appears at all.
test.each([
  [['enabled', 'read_only', 'locked_on', 'disabled', 'locked_off'], 3, '2 more are'],
  [['enabled', 'disabled'], 1, '1 more is'],
  [['enabled'], 1, undefined],
  [['disabled'], 0, undefined],
] as const)('departments in the states %j', (states, created, more) => {
  const lines = departmentLines(states.map((state, index) => ({ name: `D${index}`, state })));
  // The names hold no comma, so the number of pieces equals the number of created departments.
  expect(lines[0]?.split(', ').length ?? 0).toBe(created);
  // Where no second line is expected, slice would return a whole one, so an unwanted line still
  // fails.
  expect(lines[1]?.slice(0, more?.length)).toBe(more);
});
