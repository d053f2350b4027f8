/*
 * Makes the quality control runs of the sample laboratory: one for each controlled test on each of
 * eleven days, from today back to ten days ago. The target comes from the reference range of the
 * test's first value, the measurements are scattered around it, and judgeControl decides on flags
 * and status. Days listed in TROUBLE use fixed distances instead of drawn ones, so their outcome
 * does not hang on the dice.
 */
import { type Sample, sampleId } from '../kit/sample';
import { judgeControl } from '../shared/laboratoryControls';
import { LABORATORY_ID } from './facilities';
import { instrumentId, masterTestId } from './laboratory';
import { TESTS } from './laboratoryTests';
import { soFar } from './soFar';

/** Which tests are controlled on which instrument, each day. */
const CONTROLLED: [instrument: string, codes: string[]][] = [
  ['CHEM0', ['GLU', 'K', 'NA', 'CREA', 'ALT']],
  ['HAEM0', ['HB', 'HCT']],
  ['HAEM1', ['INR']],
];
/**
 * The factor multiplies the middle of the reference range. For potassium, 3.5 to 5, the targets
 * are about 2.98, 4.25 and 6.8.
 */
const LEVELS = [
  ['low', 0.7],
  ['normal', 1],
  ['high', 1.6],
] as const;
/**
 * The number is the hour at which the shift's run begins.
 */
const SHIFTS = [
  ['morning', 6],
  ['afternoon', 14],
  ['night', 22],
] as const;

/** Where something went wrong: by test and days ago, the distances of the values in standard deviations. */
const TROUBLE: Record<string, { off: number[]; overridden?: true }> = {
  'GLU 0': { off: [0.4, 1.1, 2.3, 2.6] },
  'CREA 2': { off: [-0.2, 0.9, 3.4], overridden: true },
  'HB 0': { off: [] },
  'NA 1': { off: [-0.6, 0.3, 2.2, 0.8, -1.1] },
};

/**
 * Keeps two decimals, for targets and measured values alike.
 */
const rounded = (value: number) => Math.round(value * 100) / 100;

/** The controls of the last two weeks: one of glucose has failed this morning. */
export function controlRuns(sample: Sample): object[] {
  const dice = sample.dice('laboratory controls');
  return CONTROLLED.flatMap(([instrument, codes]) =>
    codes.flatMap((code, place) =>
      Array.from({ length: 11 }, (_, daysAgo) => {
        // The key is the test code, a space and the days ago, with 0 for today, so the entries
        // move along with the calendar.
        const trouble = TROUBLE[`${code} ${daysAgo}`];
        // Each controlled code must exist in TESTS and have at least one value; a test with
        // several would be controlled on its first only.
        const { label, referenceRange = {} } = TESTS.get(code)!.fields[0]!;
        const { low = 0, high = 10 } = referenceRange;
        // Days with trouble always use the normal level. Otherwise the level rotates with day and
        // place: sodium, at place 2, is at the high level two days ago, since (2 + 2) % 3 is 1
        // gives normal and one day ago gives 0, low.
        const [level, factor] = LEVELS[trouble ? 1 : (daysAgo + place) % 3]!;
        const targetMean = rounded(((low + high) / 2) * factor);
        // A spread that rounds to zero becomes 0.01, so judgeControl is never handed a standard
        // deviation of zero here.
        const targetSd = rounded(targetMean * 0.03) || 0.01;
        // An empty list in TROUBLE is kept, because only a missing one is replaced by drawn
        // values; today's haemoglobin run therefore has no results. A draw between 0 and 1 lands
        // within 1.5 standard deviations of the target.
        const off = trouble?.off ?? Array.from({ length: dice.int(6, 14) }, () => 3 * dice.next() - 1.5);
        // For today's glucose the target is 5.85 with a deviation of 0.18, so a distance of 2.6
        // becomes 6.32.
        const values = off.map(each => rounded(targetMean + each * targetSd));
        const { flags, status } = judgeControl(values, targetMean, targetSd);
        // The instrument is not part of the key, so a test code may stand under one instrument
        // only, or two runs would share an id.
        const _id = sampleId('laboratory control', `${code} ${daysAgo}`);
        // Those of today are done before anybody looks.
        const [shift, hour] = SHIFTS[daysAgo && (daysAgo + place) % 3]!;
        const createdAt = soFar(sample.time(-daysAgo, hour, 5 * place));
        return {
          _id,
          id: _id,
          facilityId: LABORATORY_ID,
          laboratoryId: LABORATORY_ID,
          equipmentId: instrumentId(instrument),
          testId: masterTestId(code),
          testName: TESTS.get(code)!.name ?? label,
          lotNumber: `QC-${level.slice(0, 1).toUpperCase()}${2600 + place}`,
          level,
          runDate: sample.day(-daysAgo),
          shift,
          targetMean,
          targetSd,
          performedByName: 'Linda Vele',
          notes: '',
          status: trouble?.overridden ? 'overridden' : status,
          overridden: trouble?.overridden === true,
          results: values.map((value, at) => ({
            value,
            flagged: flags[at],
            measuredAt: soFar(sample.time(-daysAgo, hour, 5 * place + at)),
          })),
          createdAt,
        };
      }),
    ),
  );
}
