/*
 * Carries gum measurements from the typed form to the server and back to the screen. `chartingOf`
 * checks a grid of texts and yields either one problem or the measurements to send;
 * `periodontalOf` reads a stored charting into maps by tooth number. From these, `gumsInWords`
 * makes the cells of a table and `buccalSites` the points of a drawing. All of them find a site by
 * its place in `SITES`, so reordering that list would change the meaning of stored values.
 */
import { asNumber, asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { type RecordBy, recordReader, text } from '#core/kit/records';
import { smallNumber } from '#ui/inputs/SmallNumber';
import { DENTITIONS, isOnRight } from './teeth';

/** The six places at which a probe goes down, as records list them: three on the cheek side, three on the tongue side. */
export const SITES = ['DB', 'B', 'MB', 'DL', 'L', 'ML'] as const;
/**
 * Both the check and its message in `chartingOf` use this limit, so they can't drift apart.
 */
export const DEEPEST = 15;
export const MOST_RECESSION = 10;
/** Whose plaque and tartar tell how well somebody cleans their teeth. */
export const OHIS_TEETH: readonly number[] = [16, 11, 26, 36, 31, 46];

export const SEXTANTS: readonly (readonly [key: string, name: string, title: string])[] = [
  ['UR', 'Upper right', 'Upper right sextant (17–14)'],
  ['UA', 'Upper front', 'Upper front sextant (13–23)'],
  ['UL', 'Upper left', 'Upper left sextant (24–27)'],
  ['LR', 'Lower right', 'Lower right sextant (47–44)'],
  ['LA', 'Lower front', 'Lower front sextant (43–33)'],
  ['LL', 'Lower left', 'Lower left sextant (34–37)'],
];

/**
 * This order also fills the last four cells of `gumsInWords`, so it must match the last four of
 * `GUM_TITLES`.
 */
const GRADES = ['mobility', 'furcation', 'debris', 'calculus'] as const;
export type Grade = (typeof GRADES)[number];

/** What was measured on one tooth; what was not is left out. */
export interface GumValues {
  /**
   * Null keeps the place of a site that wasn't measured; leaving it out would shift the later
   * ones.
   */
  pd?: readonly (number | null)[];
  recession?: readonly (number | null)[];
  bop?: readonly boolean[];
  mobility?: number;
  furcation?: number;
  debris?: number;
  calculus?: number;
}

/**
 * Gives exactly six places whatever the length of the list: [3, 2] becomes 3, 2 and four nulls,
 * and a seventh value is ignored. Without a list the measurement counts as not taken.
 */
const sixOf = (value: unknown) =>
  Array.isArray(value) ? SITES.map((_, at) => asNumber(value[at]) ?? null) : undefined;

const gumsOf = (values: Fields): GumValues => ({
  pd: sixOf(values.pd),
  recession: sixOf(values.recession),
  bop: Array.isArray(values.bop) ? values.bop.map(each => each === true) : undefined,
  mobility: asNumber(values.mobility),
  furcation: asNumber(values.furcation),
  debris: asNumber(values.debris),
  calculus: asNumber(values.calculus),
});

/**
 * `from` is 0 for the cheek side and 3 for the tongue side. A depth of 0 is shown as 0, since only
 * null turns into a dash.
 */
const threeOf = (values: GumValues['pd'], from: number): string =>
  values
    ? values
        .slice(from, from + 3)
        .map(each => each ?? '–')
        .join(' · ')
    : '—';

/** All that was measured on one tooth, in the order of `GUM_TITLES`: the drawing shows the cheek side alone. */
export const gumsInWords = ({ pd, recession, bop = [], ...grades }: GumValues): string[] => [
  threeOf(pd, 0),
  threeOf(pd, 3),
  threeOf(recession, 0),
  threeOf(recession, 3),
  SITES.filter((_, at) => bop[at]).join(' ') || '—',
  ...GRADES.map(grade => String(grades[grade] ?? '—')),
];
/**
 * Nine titles for the nine cells of `gumsInWords`; a change to one list needs the same change in
 * the other.
 */
export const GUM_TITLES = [
  ...['PD DB · B · MB', 'PD DL · L · ML', 'Rec DB · B · MB', 'Rec DL · L · ML', 'Bleeds at'],
  ...['Mob', 'Furc', 'Deb', 'Calc'],
];

export const periodontalOf = recordReader('charting', {
  recordedAt: text('recordedAt', 'createdAt'),
  notes: text('notes'),
  // Keyed by number, as `buccalSites` looks teeth up by number and a text key would not be found.
  measurements: ({ measurements }) =>
    new Map(
      Object.entries(inside(measurements)).flatMap(([tooth, values]) =>
        isRecord(values) ? [[Number(tooth), gumsOf(values)] as const] : [],
      ),
    ),
  summary: ({ summary }) => {
    // `bpe` and `ohis` are nested records and are read apart from the plain figures. Missing
    // counts become 0, whereas a missing worst code, depth or percentage stays undefined, so that
    // it can't pass for a measured 0.
    const { bpe, ohis, ...figures } = inside(summary);
    const { worst, sextants } = inside(bpe);
    return {
      teeth: asNumber(figures.teeth) ?? 0,
      worst: asNumber(worst),
      sextants: new Map(
        Object.entries(inside(sextants)).flatMap(([key, value]) =>
          isRecord(value) ? [[key, { code: asNumber(value.code), label: asText(value.label) }] as const] : [],
        ),
      ),
      ohis: isRecord(ohis)
        ? {
            total: asNumber(ohis.total),
            rating: asText(ohis.rating),
            diS: asNumber(ohis.diS),
            ciS: asNumber(ohis.ciS),
          }
        : undefined,
      pockets4plus: asNumber(figures.pockets4plus) ?? 0,
      pockets6plus: asNumber(figures.pockets6plus) ?? 0,
      maxDepth: asNumber(figures.maxDepth),
      bleedingPercent: asNumber(figures.bleedingPercent),
    };
  },
});
export type PeriodontalRecord = RecordBy<typeof periodontalOf>;

/** One row of the form, as it was typed. */
export interface GumRow extends Readonly<Record<Grade, string>> {
  /**
   * Texts rather than numbers, because an empty text says "not measured" and a wrong entry must
   * survive until it is checked.
   */
  pd: readonly string[];
  rec: readonly string[];
  bop: readonly boolean[];
}
export type GumGrid = Readonly<Record<number, GumRow>>;

const six = <Value>(value: Value): Value[] => SITES.map(() => value);
/**
 * One object shared by all who start from an empty row: copy it with the changes, as its readonly
 * fields demand.
 */
export const EMPTY_ROW: GumRow = {
  pd: six(''),
  rec: six(''),
  bop: six(false),
  mobility: '',
  furcation: '',
  debris: '',
  calculus: '',
};

/** The teeth that can be probed: those that the chart doesn't call missing. */
export const teethToProbe = (isMissing: (tooth: number) => boolean): number[] =>
  [...DENTITIONS.adult.upper, ...DENTITIONS.adult.lower].filter(tooth => !isMissing(tooth));

/**
 * The text '0' counts as entered; only the empty text doesn't.
 */
const anyText = (texts: readonly string[]) => texts.some(Boolean);
const isUntouched = (row: GumRow) =>
  !anyText([...row.pd, ...row.rec, ...GRADES.map(grade => row[grade])]) && !row.bop.some(Boolean);

/**
 * Null means either that nothing was typed or that the entry was not accepted. Callers must look
 * at the typed text to tell the two apart.
 */
const numbers = (texts: readonly string[], most: number) =>
  texts.map(each => (each === '' ? null : (smallNumber(each, 0, most) ?? null)));

export type Charting = { problem: string } | { measurements: Readonly<Record<number, GumValues>> };

/** What is sent of the grid, or why nothing is. */
export function chartingOf(teeth: readonly number[], grid: GumGrid): Charting {
  const measurements: Record<number, GumValues> = {};
  for (const tooth of teeth) {
    const row = grid[tooth];
    // Rows without any entry are passed over, so they neither fail a check nor reach the server.
    if (!row || isUntouched(row)) continue;
    const hasDepth = anyText(row.pd);
    // A mobility of '0' was typed as well and needs a depth too. Recession, furcation, debris and
    // calculus may stand without one.
    if (!hasDepth && (row.bop.some(Boolean) || row.mobility))
      return {
        problem: `Tooth ${tooth}: enter at least one pocket depth before saving bleeding or mobility.`,
      };
    const depths = numbers(row.pd, DEEPEST);
    const recessions = numbers(row.rec, MOST_RECESSION);
    // Something was typed and yet no number came of it: '44' lies above 15 and gives null. The
    // first problem ends the whole charting, so no part of the grid is sent.
    if (row.pd.some((each, at) => each && depths[at] === null))
      return { problem: `Tooth ${tooth}: pocket depths are whole numbers from 0 to ${DEEPEST} mm.` };
    if (row.rec.some((each, at) => each && recessions[at] === null))
      return { problem: `Tooth ${tooth}: recessions are whole numbers from 0 to ${MOST_RECESSION} mm.` };
    // Only groups with an entry become fields, as spreading false adds nothing. A group that is
    // there keeps all six places, with nulls between.
    measurements[tooth] = {
      ...(hasDepth && { pd: depths }),
      ...(anyText(row.rec) && { recession: recessions }),
      ...(row.bop.some(Boolean) && { bop: row.bop }),
      ...Object.fromEntries(GRADES.filter(grade => row[grade]).map(grade => [grade, Number(row[grade])])),
    };
  }
  // Reached with nothing collected when every row was missing or untouched.
  return Object.keys(measurements).length === 0
    ? { problem: 'Enter at least one measurement.' }
    : { measurements };
}

export interface DrawnSite {
  x: number;
  pd: number | null;
  recession: number | null;
  bleeds: boolean;
}

/**
 * Three sites, 12 apart, with a margin of 6 on both sides: they stand at 6, 18 and 30 within a
 * tooth.
 */
export const TOOTH_WIDTH = 36;

/** The cheek side of a row of teeth from left to right; on the patient's left a tooth begins with its mesial side. */
export function buccalSites(
  teeth: readonly number[],
  measurements: ReadonlyMap<number, GumValues>,
): DrawnSite[] {
  // `at` counts the teeth without measurements too, so a gap stays in the drawing instead of the
  // next tooth moving up. The second tooth has its sites at 42, 54 and 66.
  return teeth.flatMap((tooth, at) => {
    const gums = measurements.get(tooth);
    if (!gums) return [];
    // Only places 0 to 2, the cheek side, are used. On the right they run from distal to mesial,
    // on the left the other way round, so that mesial sites face the middle.
    const order = isOnRight(tooth) ? [0, 1, 2] : [2, 1, 0];
    return order.map((site, place) => ({
      x: at * TOOTH_WIDTH + 6 + place * 12,
      pd: gums.pd?.[site] ?? null,
      recession: gums.recession?.[site] ?? null,
      bleeds: gums.bop?.[site] === true,
    }));
  });
}
