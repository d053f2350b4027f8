/*
 * Pins the numbers and rules that stored body maps rest on. The first tests run burned regions
 * through area, referral and fluid rules with worked figures. The next ones fix the age band, the
 * geometry and the transfer of marks between figures, since a mark is stored as fractions of a
 * figure and would move if its shapes did. The last ones cover the printed page, the comparison of
 * versions and the error texts. `burn`, `mark` and `map` build small records in which a test names
 * just what matters to it.
 */
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { bodyFigureGeometry, normalisedPoint, shapeCentroid } from '../../services/bodyFigureGeometry';
import type { BodyMap, BodyMark, BurnRegion } from '../../services/bodyMap';
import {
  AGE_BANDS,
  ageBandFromDob,
  ageBandOfMap,
  BODY_REGIONS,
  figureForAgeBand,
  markTypesForKind,
} from '../../services/bodyRegions';
import { burnReferralFlags, computeTbsa, parklandPlan, regionPercent } from '../../services/burnRules';
import { bodyMapErrorMessage, compareBodyMaps, previousBodyMap } from './bodyMapChanges';
import { marksOnFigure } from './marksOnFigure';
import { PrintableBodyMaps } from './PrintableBodyMaps';

const burn = (regionId: string, depth = 'deep_partial', fraction = 1) =>
  ({ regionId, depth, fraction }) as BurnRegion;

test('at every age the regions make up the whole body', () => {
  expect(BODY_REGIONS).toHaveLength(33);
  for (const { value } of AGE_BANDS) {
    const whole = BODY_REGIONS.reduce((sum, region) => sum + regionPercent(region.id, value), 0);
    // The percentages are added as floating-point numbers, so the sum is compared to nine decimals
    // and not exactly.
    expect(whole).toBeCloseTo(100, 9);
  }
});

// The four numbers are total, partial, full and superficial percent. Superficial burns stay out of
// the total: sunburn gives 14.3 superficial and 0 burned, and the hand in it raises no
// special_area flag. The back at 13 passes the 10 percent limit for partial thickness, an infant's
// back of the head at 9.5 does not.
test.each<[string, BurnRegion[], string | null, number[], string[]]>([
  ['a thigh', [burn('left_thigh_front')], 'adult', [4.8, 4.8, 0, 0], []],
  ['of an infant', [burn('left_thigh_front')], 'infant', [2.8, 2.8, 0, 0], []],
  [
    'half the face',
    [burn('head_front', 'full', 0.5)],
    null,
    [1.8, 0, 1.8, 0],
    ['full_thickness', 'special_area'],
  ],
  [
    'sunburn',
    [burn('anterior_trunk', 'superficial'), burn('left_hand_back', 'superficial')],
    'adult',
    [0, 0, 0, 14.3],
    [],
  ],
  ['the back', [burn('posterior_trunk')], 'adult', [13, 13, 0, 0], ['partial_thickness_over_10']],
  ['the back of the head', [burn('head_back')], 'infant', [9.5, 9.5, 0, 0], []],
])('burned: %s', (_, regions, band, [tbsa, partial, full, superficial], codes) => {
  const totals = computeTbsa(regions, band);
  expect(totals).toEqual({
    tbsaPercent: tbsa,
    partialThicknessPercent: partial,
    fullThicknessPercent: full,
    superficialPercent: superficial,
  });
  expect(burnReferralFlags(regions, totals).map(flag => flag.code)).toEqual(codes);
});

test('fluids for the first day', () => {
  const burned = '2026-03-05T06:00:00.000Z';
  const after = (hours: number) => Date.parse(burned) + hours * 3_600_000;
  // 4 ml × 70 kg × 20 % is 5600 ml, half of it due within 8 hours of the burn: 2800 / 8 = 350 ml
  // an hour, then 2800 / 16 = 175. Three hours have already passed, so the first half has to run
  // in the remaining five: 2800 / 5 = 560.
  expect(parklandPlan(20, 70, burned, 'adult', after(3))).toEqual({
    indicated: true,
    totalMl: 5600,
    first8hMl: 2800,
    next16hMl: 2800,
    first8hRateMlPerHour: 350,
    next16hRateMlPerHour: 175,
    first8hEndsAt: '2026-03-05T14:00:00.000Z',
    hoursSinceBurn: 3,
    catchUpRateMlPerHour: 560,
    child: false,
  });
  // A catch-up rate needs time that is lost and time that is left. At 0 hours nothing is lost, at
  // 8 the divisor would be zero, and a burn dated in the future counts as 0 hours ago.
  const rates = [-1, 0, 8].map(hours => parklandPlan(20, 70, burned, null, after(hours))!);
  expect(rates.map(plan => [plan.hoursSinceBurn, plan.catchUpRateMlPerHour])).toEqual([
    [0, null],
    [0, null],
    [8, null],
  ]);
  // 19.9 percent stays below the adult threshold, while 10 percent is enough for the band age_15.
  expect(parklandPlan(19.9, 70, burned, 'adult')?.indicated).toBe(false);
  expect(parklandPlan(10, 40, burned, 'age_15')?.indicated).toBe(true);
  // No burned area, no weight or an unreadable time of burning gives no plan at all.
  expect([
    parklandPlan(0, 70, burned, null),
    parklandPlan(9, null, burned, null),
    parklandPlan(9, 70, 'soon', null),
  ]).toEqual([null, null, null]);
});

test('a birthday counts from its calendar day, also west of Greenwich', () => {
  vi.stubEnv('TZ', 'America/New_York');
  // At 22:00 on 4 March in New York it is already 5 March in UTC, and the stored birth at UTC
  // midnight falls on 4 March in local time. Reading both dates in UTC, or both in local time,
  // would therefore make the patient an adult a day early.
  const on = (day: number) => new Date(2026, 2, day, 22);
  const born = '2008-03-05T00:00:00.000Z';
  expect([ageBandFromDob(born, on(4)), ageBandFromDob(born, on(5)), ageBandFromDob('soon')]).toEqual([
    'age_15',
    'adult',
    null,
  ]);
  vi.unstubAllEnvs();
});

test('an old map keeps the figure on which it was marked', () => {
  // Born in 2010 and marked in 2015, the patient was five, so the child's figure is kept. A stored
  // age group outranks the birth date, and with neither the band is null.
  const map = { recordedAt: '2015-06-01T10:00:00Z' };
  expect(figureForAgeBand(ageBandOfMap(map, '2010-01-01'))).toBe('child');
  expect(figureForAgeBand(ageBandOfMap({ ...map, ageGroup: 'adult' }, '2010-01-01'))).toBe('adult');
  expect(ageBandOfMap(map)).toBeNull();
});

test('the figures hold every region once, where stored marks expect it', () => {
  for (const figure of ['adult', 'child'] as const) {
    const [front, back] = [bodyFigureGeometry(figure, 'front'), bodyFigureGeometry(figure, 'back')];
    const ids = [...front.shapes, ...back.shapes].map(shape => shape.regionId);
    // The back has one region more: two buttocks stand against the single front region without a
    // counterpart.
    expect([front.shapes.length, back.shapes.length]).toEqual([16, 17]);
    expect(ids.toSorted()).toEqual(BODY_REGIONS.map(region => region.id).toSorted());
  }
  const adult = bodyFigureGeometry('adult', 'front');
  expect([adult.height, bodyFigureGeometry('child', 'back').height]).toEqual([434, 342]);
  // Seen from the front, the patient's left is on the right of the picture, hence the larger x.
  expect([adult.sideLabels.left.x, adult.sideLabels.right.x].map(x => x.toFixed(2))).toEqual([
    '185.16',
    '14.84',
  ]);
  expect(normalisedPoint(adult, shapeCentroid(adult.shapes.at(-1)!))).toEqual({ x: 0.5, y: 0.069 });
  // Points outside the picture are pulled to its edge, so fractions stay between 0 and 1.
  expect(normalisedPoint(adult, { x: -3, y: 900 })).toEqual({ x: 0, y: 1 });
});

const mark = (part: Partial<BodyMark>): BodyMark => ({
  id: 'm1',
  view: 'front',
  regionId: 'head_front',
  x: 0.5,
  y: 0.1,
  type: 'laceration',
  ...part,
});
const map = (part: Partial<BodyMap>): BodyMap => ({
  id: 'b1',
  kind: 'injury',
  recordedAt: '2026-03-01T08:00:00Z',
  ...part,
});

test('marks of a child stay on their places when the patient has grown up', () => {
  const [child, adult] = [bodyFigureGeometry('child', 'front'), bodyFigureGeometry('adult', 'front')];
  // The marks are made in the order of the child's shapes and checked below by index against the
  // adult's, so both figures must list their regions in the same order.
  const marks = child.shapes.map(({ regionId }, at) =>
    mark({ regionId, ...normalisedPoint(child, shapeCentroid(child.shapes[at]!)) }),
  );
  for (const [at, { x, y }] of marksOnFigure(marks, 'child', 'adult').entries()) {
    const centre = shapeCentroid(adult.shapes[at]!);
    // Marks are carried over by the box around a region, whose proportions differ from those of
    // its centroid; a few units of drift are accepted.
    expect(Math.hypot(x * adult.width - centre.x, y * adult.height - centre.y)).toBeLessThan(3);
  }
  expect(marksOnFigure(marks, 'adult', 'adult')).toEqual(marks);
});

test('a paper says that maps could not be loaded, and nothing where there are none', () => {
  const paper = (maps: BodyMap[] | null) => renderToStaticMarkup(createElement(PrintableBodyMaps, { maps }));
  expect(paper([])).toBe('');
  expect(paper(null)).toContain('could not be loaded');
  expect(paper([map({ marks: [mark({})] })])).toContain('1. Laceration');
});

test('what changed between two versions', () => {
  const before = map({ marks: [mark({ lengthCm: 5 }), mark({ id: 'm2' })] });
  // A number stored as text, an empty note and a null note count as unchanged, so saving a form
  // again reports nothing.
  const same = map({ marks: [mark({ lengthCm: '5', notes: '' }), mark({ id: 'm2', notes: null })] });
  expect(compareBodyMaps(before, same).marks).toEqual({ added: [], removed: [], changed: [] });

  const after = map({ marks: [mark({ lengthCm: 4, photoIds: ['p'], x: 0.6 }), mark({ id: 'm3' })] });
  const { marks } = compareBodyMaps(before, after);
  expect([marks.added[0]?.id, marks.removed[0]?.id, marks.changed[0]?.fields]).toEqual([
    'm3',
    'm2',
    ['length', 'photos', 'position'],
  ]);

  const burned = (tbsaPercent: number, ...burnRegions: BurnRegion[]) => map({ tbsaPercent, burnRegions });
  const changes = compareBodyMaps(
    burned(9.3, burn('left_hand_front'), burn('head_back')),
    burned(7.1, burn('left_hand_front', 'full'), burn('neck_back')),
  );
  // In floating point 7.1 - 9.3 is not exactly -2.2, so this exact check also requires the
  // difference to be rounded.
  expect(changes.tbsaChange).toBe(-2.2);
  // The expected order is that of the keys: added, removed, changed.
  expect(Object.values(changes.burn).map(each => each[0]?.regionId)).toEqual([
    'neck_back',
    'head_back',
    'left_hand_front',
  ]);
});

test('the version before', () => {
  const first = map({ id: 'a', recordedAt: '2026-01-01T08:00:00Z' });
  const second = map({ id: 'b', recordedAt: '2026-02-01T08:00:00Z' });
  const other = map({ id: 'c', kind: 'burn', recordedAt: '2026-02-10T08:00:00Z' });
  const all = [first, second, other];
  expect(previousBodyMap(map({ id: 'd', supersedesId: 'a' }), all)?.id).toBe('a');
  // With its named predecessor not in the list, the map falls back to the latest earlier one of
  // its own kind: 'b', although the burn map 'c' is newer.
  expect(previousBodyMap(map({ id: 'd', supersedesId: 'gone' }), all)?.id).toBe('b');
  expect([previousBodyMap(first, all), previousBodyMap(null, all)]).toEqual([null, null]);
});

test('the server’s words, whatever their shape', () => {
  // Lists are joined with spaces and objects written as JSON; without a server message the error's
  // own text is used.
  const said = (message: unknown) => bodyMapErrorMessage({ data: { message }, message: 'HTTP 400' });
  expect([
    said(['Too far', { at: 3 }]),
    said({ why: 'x' }),
    said(undefined),
    bodyMapErrorMessage(null),
  ]).toEqual(['Too far {"at":3}', '{"why":"x"}', 'HTTP 400', '']);
  expect(markTypesForKind('surgical').map(type => type.value)).toEqual([
    'incision',
    'drain',
    'stoma',
    'planned_site',
    'other',
  ]);
});
