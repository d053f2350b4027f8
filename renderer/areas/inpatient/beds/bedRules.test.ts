/*
 * Pins down the rules for beds, wards, transfers, cleaning and wall tones with small hand-made
 * records. Beds and wards pass through `bedOf` and `wardOf` first, so the expectations cover how
 * raw fields are read as well as the rule itself. Durations are reckoned from one fixed `NOW`,
 * handed to the rules that measure them, so the results do not depend on the clock.
 */
import { expect, test } from 'vitest';
import { bedOf } from '../services/bed';
import { transferOf, wardOf } from '../services/bedRecords';
import { bedLabel, bedToneOf, equipmentOf, isHeld, stayLength } from '../shared/bedFacts';
import { cleaningPriority } from './cleaningRules';
import {
  agoText,
  bedRequirementMatch,
  fitsFilter,
  missingAt,
  readNotes,
  transferPriority,
  viewTransfer,
  writeNotes,
} from './transferRules';
import { wallToneOf } from './wallTones';
import { bedFigures, wardGroups } from './wardRules';

const NOW = Date.parse('2026-03-05T12:00:00Z');
/**
 * Counts back from `NOW`: `ago(90)` is 10:30 UTC on the same day.
 */
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

// Statuses arrive in several spellings, such as 'Pending-Discharge' and 'OCCUPIED', and must still
// find their tone. `isOnTheWay` changes the tone of an occupied bed but not its label, and a bed
// without a status counts as available although it reads 'Unknown'.
test.each([
  [{ status: 'Pending-Discharge' }, 'stable', 'Pending Discharge'],
  [{ status: 'isolation' }, 'available', 'Isolation'],
  [{ status: 'OCCUPIED', patientCondition: 'Critical', patient: { name: 'Ada Low' } }, 'critical', 'Ada Low'],
  [{ status: 'occupied' }, 'stable', 'Unknown Patient'],
  [{ status: 'occupied', isOnTheWay: true }, 'in_theatre', 'Unknown Patient'],
  [{ status: 'reserved' }, 'reserved', 'Reserved'],
  [{ status: 'patient_departed' }, 'cleaning', 'Patient Departed'],
  [{}, 'available', 'Unknown'],
])('a bed %j is %s and reads "%s"', (fields, tone, label) => {
  const bed = bedOf({ _id: 'b', ...fields });
  expect([bedToneOf(bed), bedLabel(bed)]).toEqual([tone, label]);
});

test('whoever waits for their discharge still lies in the bed', () => {
  const held = ['occupied', 'pendingDischarge', 'patient_departed', 'cleaning'].map(status =>
    isHeld(bedOf({ status })),
  );
  // The hold ends when the patient departs, before any cleaning starts.
  expect(held).toEqual([true, true, false, false]);
  // The text 'yes' does not count as a monitor; oxygen is listed first although the ventilator is
  // given first.
  expect(equipmentOf(bedOf({ hasVentilator: true, hasOxygen: true, hasMonitor: 'yes' }))).toEqual([
    'O₂',
    'Vent',
  ]);
  // Stays are cut down to whole units, not rounded: 1439 minutes are still 23 h, and 4000 minutes,
  // nearly 2.8 days, read 2 d.
  expect([5, 59, 60, 1439, 1440, 4000].map(minutes => stayLength(ago(minutes), NOW))).toEqual([
    '5 min',
    '59 min',
    '1 h',
    '23 h',
    '1 d',
    '2 d',
  ]);
  expect(stayLength(undefined, NOW)).toBe('');
});

test('figures: what is not counted apart stands together, and never below zero', () => {
  const figures = (...wards: object[]) => bedFigures(wards.map(ward => wardOf({ _id: 'w', ...ward })));
  const labels = (...wards: object[]) => figures(...wards).map(({ label, value }) => `${label} ${value}`);
  // The last figure is what remains: 20 - 13 - 4 - 1 = 2. No ward here counts its reserved beds,
  // so they stand together with the blocked and other ones. The share is 13 of 20, or 65%.
  expect(labels({ totalBeds: 20, occupiedBeds: 13, availableBeds: 4, cleaningBeds: 1 })).toEqual([
    'Total Beds 20',
    'Occupied · 65% 13',
    'Available Now 4',
    'Cleaning in Progress 1',
    'Under Maintenance 0',
    'Reserved / Blocked / Other 2',
  ]);
  // With every bed occupied and one reserved as well, the remainder would be 3 - 3 - 1 = -1, so it
  // is left out and the reserved figure stands alone after the first five.
  expect(labels({ totalBeds: 3, occupiedBeds: 3, reservedBeds: 1 }).slice(5)).toEqual(['Reserved 1']);
  const groups = wardGroups(
    [
      { name: 'Eye', type: 'eye_care' },
      { name: 'ICU', type: 'ICU' },
      { name: 'A', type: '' },
      { name: 'B', type: 'surgical' },
    ].map(wardOf),
  );
  // A and B share the General group. The groups keep an order of their own: Eye care was given
  // first and comes last.
  expect(groups.map(({ label, wards }) => [label, wards.length])).toEqual([
    ['General', 2],
    ['Intensive care', 1],
    ['Eye care', 1],
  ]);
});

// Notes are read only where there is no reason, so 'Operation' stays low although its notes say
// urgent. What was chosen is searched together with the reason. Otherwise waiting decides: 30
// minutes are low, 90 are over one hour and medium, 300 are over four hours and high; without a
// time the answer is low.
test.each([
  [{ reason: 'Patient is deteriorating', at: ago(1) }, 'high'],
  [{ reason: 'Operation', notes: 'urgent', at: ago(1) }, 'low'],
  [{ notes: 'urgent' }, 'high'],
  [{ reason: 'Snake bite', chosen: 'urgent stable', at: ago(1) }, 'high'],
  [{ reason: 'Operation', at: ago(30) }, 'low'],
  [{ reason: 'Operation', at: ago(90) }, 'medium'],
  [{ reason: 'Operation', at: ago(300) }, 'high'],
  [{}, 'low'],
])('a transfer %j has priority %s', (transfer, priority) => {
  expect(transferPriority(transfer, NOW)).toBe(priority);
});

test('what a bed must have travels in the notes and comes out again', () => {
  expect(writeNotes('', ['Oxygen', 'Suction'])).toBe('Bed requirements: Oxygen, Suction');
  expect(writeNotes(' Needs rest ', ['Oxygen'])).toBe('Needs rest\nBed requirements: Oxygen');
  expect(writeNotes('  ', [])).toBeUndefined();
  // The label is found in any letter case, and the blank entry between the two commas is dropped.
  expect(readNotes('Needs rest\nbed requirements: Oxygen, , Cardiac monitor')).toEqual({
    requirements: ['Oxygen', 'Cardiac monitor'],
    text: 'Needs rest',
  });
  const view = viewTransfer(
    transferOf({ _id: 't', notes: 'Needs rest\nBed requirements: Oxygen', toWard: 'w1', fromBed: 'b' }),
    [wardOf({ _id: 'w1', name: 'Ward 1' })],
    NOW,
  );
  // Without a reason of its own the transfer takes the text of the notes, and `notes` is emptied
  // so that the card does not say it twice. A `fromBed` alone names no ward, hence the dash.
  expect(view).toMatchObject({
    reason: 'Needs rest',
    notes: '',
    to: { ward: 'Ward 1' },
    from: { ward: '—' },
    requirements: ['Oxygen'],
  });
  // An isolation on the transfer becomes a wish for such a room, unless a wish in the notes
  // already mentions isolation.
  const isolated = (notes?: string) =>
    viewTransfer(transferOf({ _id: 't', notes, isolation: 'Contact precautions' }), []).requirements;
  expect(isolated()).toEqual(['Isolation room: contact precautions']);
  expect(isolated('Bed requirements: Isolation room')).toEqual(['Isolation room']);
});

test('beds are ranked by the wishes that they can meet', () => {
  const bed = bedOf({ hasOxygen: true, hasMonitor: true, bedType: 'isolation' });
  const wishes = ['Oxygen', 'Cardiac monitoring', 'Infusion pump', 'ICU bed', 'Isolation room'];
  // Oxygen, monitoring and the isolation room are met. The pump fits no known need, so it counts
  // neither as met nor, below, as lacking.
  expect(bedRequirementMatch(bed, wishes)).toBe(3);
  // Whether there is a pump, no bed can tell.
  expect(missingAt(bed, wishes)).toEqual(['ICU bed']);
});

test('lists of transfers by their state; times in short', () => {
  const requested = transferOf({ status: 'REQUESTED' });
  const direct = transferOf({ status: 'pending', isRequest: false });
  const approved = transferOf({ status: 'Approved' });
  const fits = (filter: Parameters<typeof fitsFilter>[1]) =>
    [requested, direct, approved].map(each => fitsFilter(each, filter));
  // A direct move is kept off the pending list although its status is pending, and an approved one
  // is listed under completed too.
  expect([fits('pending'), fits('completed'), fits('approved'), fits('all')]).toEqual([
    [true, false, false],
    [false, false, true],
    [false, false, true],
    [true, true, true],
  ]);
  // 0.4 minutes are 24 seconds, under the one minute from which numbers are given; 3000 minutes
  // are a little over two days.
  expect([0.4, 25, 100, 60 * 50].map(minutes => agoText(ago(minutes), NOW))).toEqual([
    'just now',
    '25m ago',
    '1h 40m ago',
    '2d ago',
  ]);
});

// The limits belong to the lower step: exactly 15 minutes are low and exactly 30 are medium. A
// terminal clean is high however short the wait.
test.each([
  [15, false, 'low'],
  [16, false, 'medium'],
  [30, false, 'medium'],
  [31, false, 'high'],
  [2, true, 'high'],
])(
  '%i minutes after the patient left (terminal clean: %s) cleaning is %s',
  (minutes, terminalClean, priority) => {
    expect(cleaningPriority(bedOf({ departedAt: ago(minutes), terminalClean }), NOW)).toBe(priority);
  },
);

test('on the wall only whom somebody has judged reads as stable', () => {
  const labelOf = (fields: object) => wallToneOf(bedOf({ _id: 'b', status: 'occupied', ...fields })).label;
  const found = { criticalFindings: ['Potassium 6.8 mmol/L'] };
  expect([{}, { patientCondition: 'stable' }, found, { inTheatre: true }].map(labelOf)).toEqual([
    'Not assessed',
    'Stable',
    'Critical',
    'In Theatre',
  ]);
  // Triage alone can make a bed critical at level 2, while level 3 does not count as a judgement.
  expect([{ triage: 'level_3' }, { triage: 'level_2' }].map(labelOf)).toEqual(['Not assessed', 'Critical']);
});
