/*
 * Pins down the rules by which the event log shows ages, names and exported rows. Raw records go
 * through `surveillanceEventOf` first, so the rules meet events with their defaults filled in, as
 * a record with nothing but an identifier shows.
 */
import { expect, test } from 'vitest';
import { surveillanceEventOf } from '../../services/surveillanceEvent';
import {
  eventLogCsv,
  exportedEvents,
  nameOfCode,
  relativeEventAge,
  shortFacilityName,
} from './eventLogRules';

/**
 * A fixed noon in UTC keeps the ages stable: the bare date of that day is 12 hours old, and the
 * next day lies ahead and gives no text. Ages are rounded down, so 90 minutes read as 1h and 47
 * hours as 1d.
 */
const NOW = Date.parse('2026-12-31T12:00:00Z');
const names = { codes: new Map([['DENGUE', 'Dengue surveillance']]), facilities: new Map([['f1', 'Lae']]) };

test.each([
  [new Date(NOW - 59 * 60_000).toISOString(), '59m ago'],
  [new Date(NOW - 90 * 60_000).toISOString(), '1h ago'],
  [new Date(NOW - 47 * 3_600_000).toISOString(), '1d ago'],
  [new Date(NOW - 7 * 86_400_000).toISOString(), ''],
  ['2026-12-31', '12h ago'],
  ['2027-01-01', ''],
  ['', ''],
])('%s was %s', (date, age) => {
  expect(relativeEventAge(date, NOW)).toBe(age);
});

test('the file holds what was reported, and no formula of a stranger', () => {
  const events = [
    { id: '1', eventDate: '2026-12-30', programCode: 'DENGUE', facilityId: 'f1', notes: '=1+1 "x"' },
    { id: '2', countValue: 0 },
    { id: '3', countValue: 4, dedupKey: 'backend-sync:9' },
  ].map(surveillanceEventOf);
  // The third event is dropped for its key in spite of its 4 cases. The second goes once zeros are
  // hidden, while the first, which has no count at all, stays and is written as 0.
  expect(exportedEvents(events, false).map(event => event._id)).toEqual(['1', '2']);
  const kept = exportedEvents(events, true);
  expect(eventLogCsv(kept, names).split('\n')).toEqual([
    '\ufeff"Event Date","Source","Programme","Indicator","Facility","Region","District","Count","Severity","Notes","Dedup Key"',
    `"2026-12-30","EHR","Dengue surveillance","","Lae","","","0","","'=1+1 ""x""",""`,
  ]);
});

test('a facility that nobody can name shows the beginning of its identifier', () => {
  const event = surveillanceEventOf({ id: '1', facilityId: '12345678-aaaa' });
  expect(shortFacilityName(event, names)).toBe('12345678…');
  expect(shortFacilityName(surveillanceEventOf({ id: '1' }), names)).toBe('—');
});

test('a code that no list names reads as words, a known one by its name', () => {
  const codes = new Map([['TB', 'Tuberculosis']]);
  expect(['TB', 'MISSED_APPOINTMENTS', 'NCD', ''].map(code => nameOfCode(code, { codes }))).toEqual([
    'Tuberculosis',
    'Missed appointments',
    'NCD',
    '',
  ]);
});
