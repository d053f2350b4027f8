/*
 * Checks the reading of typed percentages, the clock of another time zone, and the wording and
 * choices around waiting prescriptions.
 */
import { expect, test } from 'vitest';
import { waitingOutside } from '../services/facilitySettingsService';
import { formatZoneNow, percentOf, returnedText } from './settingsRules';

test('a share is read with its sign and a comma, and nothing else passes for one', () => {
  // A blank entry gives `null`, for nothing typed, while a lone "%" gives undefined, for something
  // that is no share. Both limits, 0 and 100, count as valid.
  const typed = ['100', '100.01', '7.5%', '7,5', ' ', '%', 'ten', '12 x', '-1', '0'];
  expect(typed.map(percentOf)).toEqual([
    ...[100, undefined, 7.5, 7.5, null],
    ...[undefined, undefined, undefined, undefined, 0],
  ]);
});

test('the clock of another place is that of its day, also over midnight', () => {
  const moment = new Date('2026-12-30T22:42:00Z');
  // Port Moresby is ten hours ahead of UTC, so 22:42 on the 30th is already 08:42 on the 31st.
  expect(formatZoneNow('Pacific/Port_Moresby', moment)).toBe('Thu 31 Dec, 08:42');
  expect(formatZoneNow('UTC', new Date('2026-12-31T00:05:00Z'))).toBe('Thu 31 Dec, 00:05');
  expect(formatZoneNow('Nowhere/Town', moment)).toBe('');
});

test('prescriptions outside the linked pharmacy are offered only where some wait', () => {
  const elsewhere = [{ pharmacyId: 'p2', pharmacyName: 'Waterfront', movable: 0 }];
  // The pharmacy with 0 waiting is dropped; the 3 unrouted ones get an entry of their own.
  expect(waitingOutside({ linked: undefined, elsewhere, unrouted: 3 })).toEqual([
    { pharmacyId: '__unrouted__', pharmacyName: '', movable: 3 },
  ]);
});

test('an answer without counts says that none went back', () => {
  expect(returnedText({}, 14)).toBe(' — 0 of 14 waiting prescription(s) returned to their prescribers');
});
