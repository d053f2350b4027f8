/*
 * Checks the rules for listing an operation: which sides are offered, what a form must hold before
 * it is sent, how the name is put together and from which day a wait is late. All of it runs on
 * plain objects, without a server or a screen.
 */
import { expect, test } from 'vitest';
import {
  checkListing,
  EMPTY_LISTING,
  isPastTarget,
  listingBody,
  procedureText,
  sidesFor,
  surgicalWaitlistEntryOf,
} from './waitlistRecords';

/**
 * One procedure for each case of hasSides: true, false and not told.
 */
const catalogue = {
  procedures: [
    { code: 'hernia', label: 'Hernia repair', hasSides: true },
    { code: 'thyroid', label: 'Thyroidectomy', hasSides: false },
    { code: 'other', label: 'Other' },
  ],
};
/**
 * Complete but for the side, so a single complaint can be expected.
 */
const hernia = { ...EMPTY_LISTING, procedure: 'hernia', urgency: 'soon' };

test('nobody is listed without the side where there are two', () => {
  expect(checkListing(hernia, catalogue)).toHaveProperty('side');
  expect(sidesFor(catalogue.procedures[0]).map(({ value }) => value)).not.toContain('na');
  expect(sidesFor(catalogue.procedures[2]).map(({ value }) => value)).toContain('na');
  // The form still has no side. As hasSides is false, none is asked for and the body fills in
  // "na".
  const thyroid = { ...hernia, procedure: 'thyroid' };
  expect(checkListing(thyroid, catalogue)).toEqual({});
  expect(listingBody(thyroid, catalogue)).toEqual({ procedure: 'thyroid', side: 'na', urgency: 'soon' });
});

test('another operation is named, and urgency is chosen', () => {
  // Blanks alone do not count as a name, since the text is trimmed before it is checked.
  const other = { ...hernia, procedure: 'other', procedureOther: '  ', side: 'left' };
  expect(checkListing(other, catalogue)).toHaveProperty('procedureOther');
  expect(listingBody({ ...other, procedureOther: ' Biopsy ' }, catalogue)).toMatchObject({
    procedureOther: 'Biopsy',
  });
  expect(checkListing(EMPTY_LISTING, catalogue)).toHaveProperty('urgency');
});

test('the side belongs to the name of the operation', () => {
  const entry = (side: string) => surgicalWaitlistEntryOf({ procedureLabel: 'Hernia repair', side });
  expect(['left', 'na', ''].map(side => procedureText(entry(side)))).toEqual([
    ...['Hernia repair · Left', 'Hernia repair', 'Hernia repair'],
  ]);
});

test('late is one day after the target, and never without one', () => {
  // At 14 days 14 > 14 fails, at 15 it holds.
  const entry = { status: 'waiting', urgency: 'urgent', waitingDays: 14 };
  expect(isPastTarget(entry, { urgent: 14 })).toBe(false);
  expect(isPastTarget({ ...entry, waitingDays: 15 }, { urgent: 14 })).toBe(true);
  expect(isPastTarget({ ...entry, waitingDays: 500 }, {})).toBe(false);
  expect(isPastTarget({ ...entry, status: 'scheduled', waitingDays: 15 }, { urgent: 14 })).toBe(false);
});
