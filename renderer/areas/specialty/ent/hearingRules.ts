import {
  AUDIOGRAM_FREQUENCIES,
  HEARING_GRADES,
  LEAST_THRESHOLD,
  MOST_THRESHOLD,
} from '#core/clinical/hearing';
import { smallNumber } from '#ui/inputs/SmallNumber';
import {
  type AudiogramRecord,
  type EarThresholds,
  SIDES,
  type Side,
  type Thresholds,
  type TympanogramEar,
} from './entRecords';
import { HEARING_GRADE_LABELS, HEARING_LOSS_TYPE_LABELS } from './entWords';

export const CONDUCTIONS = ['air', 'bone'] as const;
export type Conduction = (typeof CONDUCTIONS)[number];

/** The sheet of the audiogram, in units of its drawing. */
export const SHEET = { left: 62, right: 594, top: 34, bottom: 374, width: 620, height: 420 } as const;
const COLUMN = (SHEET.right - SHEET.left) / AUDIOGRAM_FREQUENCIES.length;
export const AUDIOGRAM_DB_GRID = [0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110];
export const AUDIOGRAM_BANDS = HEARING_GRADES.map(({ code, from }, at) => ({
  code,
  from,
  to: HEARING_GRADES[at + 1]?.from ?? MOST_THRESHOLD,
}));

/** Each frequency has a column of its own, under which its fields stand. */
export const frequencyX = (hertz: number): number =>
  SHEET.left + COLUMN * (AUDIOGRAM_FREQUENCIES.indexOf(hertz) + 0.5);
export const levelY = (decibels: number): number =>
  SHEET.top +
  ((decibels - LEAST_THRESHOLD) / (MOST_THRESHOLD - LEAST_THRESHOLD)) * (SHEET.bottom - SHEET.top);

export interface AudiogramPoint {
  hertz: number;
  decibels: number;
  x: number;
  y: number;
}

/** What was measured, from the lowest frequency on; 0 dB is a measurement too. */
export const pointsOf = (thresholds: Thresholds): AudiogramPoint[] =>
  AUDIOGRAM_FREQUENCIES.flatMap(hertz => {
    const decibels = thresholds[hertz];
    return decibels === undefined ? [] : [{ hertz, decibels, x: frequencyX(hertz), y: levelY(decibels) }];
  });

/** Joined by a line. */
export const linePath = (points: readonly { x: number; y: number }[]): string =>
  points.map(({ x, y }, at) => `${at ? 'L' : 'M'}${x.toFixed(1)} ${y.toFixed(1)}`).join('');

/** An audiogram in one paragraph, for whoever can't see the drawing. */
export function describeAudiogram(audiogram: AudiogramRecord | undefined): string {
  if (!audiogram) return 'Audiogram';
  const { summary } = audiogram;
  const ears = SIDES.map(side => {
    const { pta, grade, type, needsMasking } = summary.ears[side];
    const ear = side === 'right' ? 'Right' : 'Left';
    if (pta === undefined) return `${ear} ear incomplete`;
    const graded = HEARING_GRADE_LABELS.has(grade) ? HEARING_GRADE_LABELS.label(grade) : 'ungraded';
    const loss = type && `, ${HEARING_LOSS_TYPE_LABELS.label(type)} loss`;
    const doubt = needsMasking ? ', type uncertain: repeat with masking' : '';
    return `${ear} ear PTA ${pta} decibels, ${graded} hearing${loss}${doubt}`;
  });
  const warning = summary.asymmetric ? ' Asymmetric hearing, referral indicated.' : '';
  return `Pure-tone audiogram. ${ears.join('. ')}.${warning}`;
}

/** The thresholds as they were typed, by ear, conduction and frequency. */
export type TypedThresholds = Readonly<
  Record<Side, Readonly<Record<Conduction, Readonly<Record<string, string>>>>>
>;
export const NO_THRESHOLDS: TypedThresholds = {
  right: { air: {}, bone: {} },
  left: { air: {}, bone: {} },
};

const readThreshold = (text = ''): number | undefined => smallNumber(text, LEAST_THRESHOLD, MOST_THRESHOLD);

const readEar = (typed: TypedThresholds[Side]): EarThresholds => {
  const read = (kind: Conduction): Thresholds =>
    Object.fromEntries(
      Object.entries(typed[kind]).flatMap(([hertz, text]) => {
        const decibels = readThreshold(text);
        return decibels === undefined ? [] : [[hertz, decibels]];
      }),
    );
  return { air: read('air'), bone: read('bone') };
};

/** For the drawing: everything that can be read so far. */
export const drawnThresholds = (typed: TypedThresholds): Readonly<Record<Side, EarThresholds>> => ({
  right: readEar(typed.right),
  left: readEar(typed.left),
});

/** For the server: without what was not measured. */
export function thresholdsBody(typed: TypedThresholds): Record<string, Record<string, Thresholds>> {
  const drawn = drawnThresholds(typed);
  const filled = (ear: EarThresholds) =>
    Object.fromEntries(
      CONDUCTIONS.flatMap(kind => (Object.keys(ear[kind]).length > 0 ? [[kind, ear[kind]]] : [])),
    );
  return Object.fromEntries(
    SIDES.flatMap(side => {
      const ear = filled(drawn[side]);
      return Object.keys(ear).length > 0 ? [[side, ear]] : [];
    }),
  );
}

/** The frame of a tympanogram: daPa from left to right, ml from the foot upwards. */
export const TYMPANOGRAM = {
  least: -400,
  most: 200,
  top: 2,
  left: 34,
  right: 292,
  foot: 128,
  head: 12,
} as const;
const SPREAD = 12_168;
const FLOOR = 0.08;
const FLAT = 0.2;

/** What is beyond the frame is drawn at its edge. */
export const pressureX = (daPa: number): number => {
  const { least, most, left, right } = TYMPANOGRAM;
  return left + ((Math.min(most, Math.max(least, daPa)) - least) / (most - least)) * (right - left);
};
export const complianceY = (ml: number): number =>
  TYMPANOGRAM.foot -
  (Math.min(ml, TYMPANOGRAM.top) / TYMPANOGRAM.top) * (TYMPANOGRAM.foot - TYMPANOGRAM.head);

export const peakOf = ({ peakPressure = 0, peakCompliance = 0.6 }: TympanogramEar) => ({
  pressure: peakPressure,
  compliance: peakCompliance,
});

export const isFlat = ({ type, flat }: TympanogramEar): boolean => type === 'B' || flat;

/** The compliance that an ear with a peak shows at a pressure. */
export function complianceAt(ear: TympanogramEar, daPa: number): number {
  const { pressure, compliance } = peakOf(ear);
  return FLOOR + (compliance - FLOOR) * Math.exp(-((daPa - pressure) ** 2) / SPREAD);
}

/** The course of one ear; none without a type, which the server gives. */
export function tympanogramCourse(ear: TympanogramEar): { daPa: number; ml: number }[] {
  if (!ear.type) return [];
  const { least, most } = TYMPANOGRAM;
  if (isFlat(ear)) return [least, most].map(daPa => ({ daPa, ml: FLAT }));
  return Array.from({ length: (most - least) / 10 + 1 }, (_, step) => {
    const daPa = least + step * 10;
    return { daPa, ml: complianceAt(ear, daPa) };
  });
}
