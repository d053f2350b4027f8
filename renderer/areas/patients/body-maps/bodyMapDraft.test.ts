/*
 * Pins down how drafts turn into the maps that are sent, which drafts are refused and how failures
 * are worded, then covers three neighbouring helpers: guessing the map kind from a complaint, who
 * may record, and booking labels. The small fixtures are shared between tests, and the clock is
 * passed in where the result depends on it.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import type { BodyMap, BodyMark, BurnRegion } from '../services/bodyMap';
import { classifyBodyMapKind } from '../shared/body-maps/bodyMapComplaint';
import { canRecordBodyMaps } from '../shared/body-maps/recorders';
import { burnMap, burnProblem, mapSaveError, marksMap } from './bodyMapDraft';
import { formatBookingLabel } from './theatreBookings';

const encounter = { type: 'emergency', id: 'v1' };
/**
 * Gives a complete mark, with the fields under test laid over it. Its temporary id must not be
 * sent, as the first test shows, while the id "m1" is kept in the second.
 */
const mark = (part: Partial<BodyMark>): BodyMark => ({
  id: 'tmp-1',
  view: 'front',
  regionId: 'head_front',
  x: 0.5,
  y: 0.07,
  type: 'laceration',
  ...part,
});
const base = { id: 'b1', kind: 'injury', recordedAt: '' } as BodyMap;

test('a new map belongs to the visit and leaves out what is empty', () => {
  // The length arrives as text and leaves as the number 2.5, the blank width vanishes, the note is
  // trimmed, and "gone" is dropped as it is not among the known photos.
  const marks = [mark({ lengthCm: '2.5', widthCm: '', notes: ' deep ', photoIds: ['p1', 'gone'] })];
  // The adult age group is absent from the expected map, so a band that was merely passed along is
  // not sent; notes of one space count as empty.
  const frame = { encounter, ageGroup: 'adult' as const, notes: ' ' };
  expect(marksMap('injury', marks, frame, { knownPhotoIds: new Set(['p1']) })).toEqual({
    kind: 'injury',
    marks: [
      {
        view: 'front',
        regionId: 'head_front',
        x: 0.5,
        y: 0.07,
        type: 'laceration',
        lengthCm: 2.5,
        notes: 'deep',
        photoIds: ['p1'],
      },
    ],
    encounterType: 'emergency',
    encounterId: 'v1',
  });
  // While the photos have not loaded nobody knows which are gone.
  expect(marksMap('injury', marks, frame, {}).marks?.[0]?.photoIds).toEqual(['p1', 'gone']);
});

test('a new version names the old one, keeps its marks and the age that it was made for', () => {
  // The encounter is given here too, yet the expected map has none: a new version points to the
  // old map instead. The null booking is expected outright, since toEqual would overlook undefined
  // but not null.
  const frame = { encounter, notes: '', baseMap: { ...base, ageGroup: 'age_5' as const } };
  expect(marksMap('surgical', [mark({ id: 'm1' })], frame, {})).toEqual({
    kind: 'surgical',
    marks: [expect.objectContaining({ id: 'm1' })],
    supersedesId: 'b1',
    ageGroup: 'age_5',
    theatreBookingId: null,
  });
});

const burned: BurnRegion[] = [{ regionId: 'head_back', depth: 'full', fraction: 1 }];
/**
 * Noon local time on 5 March, as months count from 0. Using local time keeps the cases below
 * independent of the machine's time zone.
 */
const now = new Date(2026, 2, 5, 12, 0).getTime();

test.each([
  [{ regions: [] }, 'Click on the body to shade at least one burned region.'],
  [{ burnTime: '2026-03-05T12:04' }, ''],
  [{ weight: '6,5' }, ''],
  [{ burnTime: '2026-03-05T12:06' }, 'The time of the burn cannot be in the future.'],
  [{ weight: '0.3' }, ''],
  [{ weight: '400' }, ''],
  [{ weight: '0.2' }, 'Enter a weight between 0.3 and 400 kg, or leave it blank.'],
  [{ weight: '400.5' }, 'Enter a weight between 0.3 and 400 kg, or leave it blank.'],
])('a burn map with %j: %j', (part, problem) => {
  // Each row is laid over a draft that is otherwise valid, so the message can come only from the
  // field it changes.
  expect(burnProblem({ regions: burned, burnTime: '', weight: '', ...part }, 'adult', now)).toBe(problem);
});

test('a burn map sends only what was entered', () => {
  const draft = { regions: burned, burnTime: '2026-03-05T11:30', weight: '' };
  // The blank weight leaves no key behind, the local time becomes an ISO string in UTC, and the
  // chosen band is sent because no other one is given.
  expect(burnMap(draft, { notes: '', chosenBand: 'infant' })).toEqual({
    kind: 'burn',
    burnRegions: burned,
    burnTime: new Date(2026, 2, 5, 11, 30).toISOString(),
    ageGroup: 'infant',
  });
});

test('why a map was not saved', () => {
  const refused = (data: Record<string, unknown>, status = 409) => new ApiError('HTTP', { status, data });
  // The order matches the expected texts below. A bare 409 is read as a newer version, but one
  // with this code keeps the server's message; a message in parts is joined with spaces, and an
  // error of unknown shape gets the fallback.
  const errors = [
    new ApiError('', { isOffline: true }),
    refused({}),
    refused({ code: 'DEPARTMENT_READ_ONLY', message: 'Read-only' }),
    refused({ message: ['Too', 'far'] }, 400),
    {},
  ];
  expect(errors.map(error => mapSaveError(error, 'Failed.'))).toEqual([
    'You are offline. Body maps can only be saved online.',
    'Someone saved a newer version of this map. Close this and open the latest one.',
    'Read-only',
    'Too far',
    'Failed.',
  ]);
});

test.each([
  ['', 'scald from kettle', 'burn'],
  ['', 'burn after a fall', 'burn'],
  ['', 'fell from a tree', 'injury'],
  ['Trauma', 'fever', 'injury'],
  ['', 'burnt toast', null],
  [undefined, 'fever, waterfall', null],
])('%j %j asks for the map %j', (category, complaint, kind) => {
  // Burn words win over a fall, and the category alone can decide. "Burnt" and "waterfall" show
  // that a word merely containing burn or fall doesn't count.
  expect(classifyBodyMapKind(category, complaint)).toBe(kind);
});

test('who may record, and how an operation is named', () => {
  // Roles may come as one text or as a list of named objects, and both the space and the hyphen
  // spelling are understood.
  const may = [{ role: 'Head Nurse' }, { roles: [{ name: 'medical-officer' }] }, { role: 'lab_technician' }];
  expect(may.map(canRecordBodyMaps)).toEqual([true, true, false]);
  // 22:00 UTC on 4 March is already 08:00 on 5 March in Port Moresby, so the label must use the
  // given zone. A start that is no date is left out, and a missing name becomes "Procedure".
  expect([
    formatBookingLabel(
      { procedureName: 'Repair', scheduledStart: '2026-03-04T22:00:00Z', status: 'in_progress' },
      'Pacific/Port_Moresby',
    ),
    formatBookingLabel({ scheduledStart: 'soon', status: 'held' }),
  ]).toEqual(['Repair · 5 Mar 2026 · In Progress', 'Procedure · held']);
});
