/** From this weight on: how much at a time, of which strength, and how often where that is not once a day. */
export type WeightBand = readonly [
  fromKg: number,
  dosage: number,
  unit: string,
  strength: string,
  frequency?: 'twice_daily',
];

/**
 * Medicines of HIV care by weight. Above the last line whoever weighs more gets the same; nobody below the first one has a
 * dose here. Source: WHO, consolidated guidelines on HIV, annex on doses by weight; a hospital's pharmacist has to confirm
 * each before use.
 */
export const HIV_DOSES: Readonly<Record<string, readonly WeightBand[]>> = {
  'tenofovir-lamivudine-dolutegravir': [[30, 1, 'tablets', '300/300/50 mg']],
  'abacavir-lamivudine': [
    [3, 1, 'tablets', '120/60 mg'],
    [6, 1.5, 'tablets', '120/60 mg'],
    [10, 2, 'tablets', '120/60 mg'],
    [14, 2.5, 'tablets', '120/60 mg'],
    [20, 3, 'tablets', '120/60 mg'],
    [25, 1, 'tablets', '600/300 mg'],
  ],
  dolutegravir: [
    [3, 5, 'mg', '10 mg'],
    [6, 15, 'mg', '10 mg'],
    [10, 20, 'mg', '10 mg'],
    [14, 25, 'mg', '10 mg'],
    [20, 50, 'mg', '50 mg'],
  ],
  'zidovudine-lamivudine': [
    [3, 1, 'tablets', '60/30 mg', 'twice_daily'],
    [6, 1.5, 'tablets', '60/30 mg', 'twice_daily'],
    [10, 2, 'tablets', '60/30 mg', 'twice_daily'],
    [14, 2.5, 'tablets', '60/30 mg', 'twice_daily'],
    [20, 3, 'tablets', '60/30 mg', 'twice_daily'],
    [25, 1, 'tablets', '300/150 mg', 'twice_daily'],
  ],
  // Below it granules, or another dose in the evening than in the morning: prescribed by hand.
  'lopinavir-ritonavir': [
    [14, 2, 'tablets', '100/25 mg', 'twice_daily'],
    [25, 3, 'tablets', '100/25 mg', 'twice_daily'],
    [35, 2, 'tablets', '200/50 mg', 'twice_daily'],
  ],
  'co-trimoxazole': [
    [3, 120, 'mg', '240 mg/5 mL'],
    [6, 240, 'mg', '240 mg/5 mL'],
    [14, 480, 'mg', '480 mg'],
    [25, 960, 'mg', '960 mg'],
  ],
  isoniazid: [
    [3, 50, 'mg', '100 mg'],
    [6, 100, 'mg', '100 mg'],
    [10, 150, 'mg', '100 mg'],
    [14, 200, 'mg', '100 mg'],
    [20, 250, 'mg', '100 mg'],
    [25, 300, 'mg', '300 mg'],
  ],
  // Beside isoniazid, which harms the nerves without it.
  pyridoxine: [
    [3, 5, 'mg', '10 mg'],
    [10, 10, 'mg', '10 mg'],
    [25, 25, 'mg', '25 mg'],
  ],
};

/** A medicine as a clinic orders it, for some days. */
export interface DosedLine {
  medicationName: string;
  strength: string;
  dosage: number;
  dosageUnit: string;
  route: string;
  frequency: string;
  duration: number;
  durationUnit: string;
}

const WEEKS_6 = 42;
const WEEKS_12 = 84;
const SYRUP = '50 mg/5 mL';

/**
 * What protects the child of a mother with HIV: nevirapine for six weeks; at high risk zidovudine besides, and six weeks more.
 * The first six weeks go by the weight at birth, in mg from that weight on; below it 2 mg per kg. Source: WHO, consolidated
 * guidelines on HIV; a hospital's pharmacist has to confirm it before use.
 */
export const INFANT_DOSES = {
  birthWeight: [
    [2, 10],
    [2.5, 15],
  ],
  mgPerKgBelow: 2,
  afterSixWeeks: { nevirapine: 20, zidovudine: 60 },
} as const;

export interface InfantDoses {
  lines: DosedLine[];
  /** Why there is none. */
  problem?: string;
}

/** `prophylaxis` is the clinic's code: "nvp" or "azt_nvp". */
export function infantDoses(
  prophylaxis: string,
  birthWeightKg: number | undefined,
  ageDays: number,
): InfantDoses {
  const isBoth = prophylaxis === 'azt_nvp';
  if (!isBoth && prophylaxis !== 'nvp') return { lines: [] };
  const isFirst = ageDays < WEEKS_6;
  if (!isFirst && !(isBoth && ageDays < WEEKS_12))
    return { lines: [], problem: 'The weeks of prophylaxis are over.' };
  if (isFirst && !birthWeightKg)
    return { lines: [], problem: 'The dose goes by the weight at birth: write it down first.' };
  const own = INFANT_DOSES.birthWeight.findLast(([fromKg]) => birthWeightKg! >= fromKg)?.[1];
  // One decimal: 0.1 mL is what a syringe can measure.
  const first = own ?? Math.round(birthWeightKg! * INFANT_DOSES.mgPerKgBelow * 10) / 10;
  const lineOf = (medicationName: 'nevirapine' | 'zidovudine', frequency: string): DosedLine => ({
    medicationName,
    strength: SYRUP,
    dosage: isFirst ? first : INFANT_DOSES.afterSixWeeks[medicationName],
    dosageUnit: 'mg',
    route: 'oral',
    frequency,
    duration: (isFirst ? WEEKS_6 : WEEKS_12) - ageDays,
    durationUnit: 'days',
  });
  return {
    lines: [lineOf('nevirapine', 'once_daily'), ...(isBoth ? [lineOf('zidovudine', 'twice_daily')] : [])],
  };
}
