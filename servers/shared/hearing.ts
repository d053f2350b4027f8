import { ASYMMETRY, hearingGradeOf, PTA_FREQUENCIES_HZ } from '#core/clinical/hearing';
import type { Fields } from '../kit/table';

type Thresholds = Readonly<Record<string, number>>;
export interface EarThresholds {
  air?: Thresholds;
  bone?: Thresholds;
}
export type EarsThresholds = Readonly<Partial<Record<'right' | 'left', EarThresholds>>>;

const mean = (values: readonly number[]) => values.reduce((sum, each) => sum + each, 0) / values.length;
/** Above it bone conduction is not normal any more, and so is a gap of this size. */
const NORMAL_BONE = 20;
const GAP = 15;

/** From such a difference on, the better ear hears what the worse one is given. */
const CROSSES = 40;

const isHeardByOther = (air: Thresholds, { air: otherAir = {}, bone: otherBone = {} }: EarThresholds) =>
  PTA_FREQUENCIES_HZ.some(
    hertz => air[hertz]! - (otherBone[hertz] ?? otherAir[hertz] ?? air[hertz]!) >= CROSSES,
  );

/** How an ear hears: the average of four frequencies, and where the loss sits once bone was tested too. */
function earOf(
  { air = {}, bone = {} }: EarThresholds = {},
  other: EarThresholds = {},
  masked = false,
): Fields {
  const heard = PTA_FREQUENCIES_HZ.flatMap(hertz => air[hertz] ?? []);
  const both = PTA_FREQUENCIES_HZ.filter(hertz => air[hertz] !== undefined && bone[hertz] !== undefined);
  const airBoneGap =
    both.length > 0 ? Math.round(mean(both.map(hertz => air[hertz]! - bone[hertz]!))) : undefined;
  if (heard.length < PTA_FREQUENCIES_HZ.length) return { airBoneGap };
  const pta = Math.round(mean(heard));
  const grade = hearingGradeOf(pta);
  if (airBoneGap === undefined) return { pta, grade };
  // A dead ear looks like this, too: its bone conduction is that of the other one.
  if (airBoneGap >= GAP && !masked && isHeardByOther(air, other))
    return { pta, grade, type: '', airBoneGap, needsMasking: true };
  const isBoneNormal = mean(both.map(hertz => bone[hertz]!)) < NORMAL_BONE;
  const type =
    airBoneGap >= GAP ? (isBoneNormal ? 'conductive' : 'mixed') : grade === 'normal' ? '' : 'sensorineural';
  return { pta, grade, type, airBoneGap };
}

export function audiogramSummary({ right, left }: EarsThresholds, masked = false): Fields {
  const ears = { right: earOf(right, left, masked), left: earOf(left, right, masked) };
  const averages = [ears.right.pta, ears.left.pta].filter(pta => typeof pta === 'number');
  return {
    ears,
    grade: averages.length === 2 ? hearingGradeOf(Math.min(...averages)) : undefined,
    asymmetric: averages.length === 2 && Math.abs(averages[0]! - averages[1]!) >= ASYMMETRY,
  };
}

export interface MiddleEar {
  flat?: boolean;
  peakPressure?: number;
  peakCompliance?: number;
  ecv?: number;
}

/** What an ear canal holds at most while the drum is whole, in ml. */
const largestCanal = (years: number): number => (years < 7 ? 1 : 2);

/** The type of a tympanogram and what it speaks for; none where no peak was measured. */
export function middleEarOf(
  ear: MiddleEar,
  years = Number.POSITIVE_INFINITY,
): MiddleEar & { type?: string; interpretation?: string } {
  const { flat, peakPressure, peakCompliance, ecv } = ear;
  if (flat) {
    const isLarge = (ecv ?? 0) > largestCanal(years);
    return {
      ...ear,
      type: 'B',
      interpretation: isLarge
        ? 'A perforation, or an open grommet'
        : ecv === undefined
          ? 'Fluid in the middle ear, or a perforation'
          : 'Fluid in the middle ear',
    };
  }
  if (peakPressure === undefined && peakCompliance === undefined) return ear;
  if ((peakPressure ?? 0) < -100)
    return { ...ear, type: 'C', interpretation: 'Low pressure in the middle ear' };
  if (peakCompliance !== undefined && peakCompliance < 0.3)
    return { ...ear, type: 'As', interpretation: 'Stiff ear drum or ossicles' };
  if (peakCompliance !== undefined && peakCompliance > 1.6)
    return { ...ear, type: 'Ad', interpretation: 'Floppy ear drum, or ossicles apart' };
  return { ...ear, type: 'A', interpretation: 'Normal middle ear' };
}
