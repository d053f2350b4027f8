import { readableUnits } from '#core/display/measures';
import { capital } from '#core/kit/words';
import type { MedicineConcern } from './medicineChecks';
import { isOneOf, type MetMedicine, OPIOIDS, SLEEP } from './medicineClasses';
import { type Measured, type PatientWarning, warningInWords } from './patientWarnings';

export interface DangerousResult extends Measured {
  /** Somebody knows of it, and nobody has measured again. */
  isNoted?: boolean;
  /** Its instrument has measured wrongly. */
  isDoubtful?: boolean;
}

const CYTOTOXIC =
  'cyclophosphamide, doxorubicin, vincristine, cisplatin, methotrexate, azathioprine, hydroxycarbamide, fluorouracil, paclitaxel, docetaxel, carboplatin, oxaliplatin, gemcitabine, capecitabine, etoposide, epirubicin, bleomycin, vinblastine, dacarbazine, ifosfamide, cytarabine, mercaptopurine, irinotecan';
const BLEEDING = 'anticoagulants, NSAIDs, clopidogrel, streptokinase';
const SLOWS_BREATH = `${OPIOIDS}, ${SLEEP}, phenobarbital`;

interface ResultDanger {
  test: RegExp;
  /** Between what is dangerously low and what is dangerously high, for each unit in which it is told. */
  middle: readonly [number, unit?: RegExp][];
  side: 'low' | 'high';
  /** Medicines, or classes of the formulary. */
  medicines: string;
  harm: string;
  advice: string;
  source: string;
}

/**
 * Medicines that make a dangerous result worse. Whether it is dangerous the laboratory says; here stands only on which side.
 * A hospital's physician has to confirm each row before use.
 */
export const RESULT_DANGERS: readonly ResultDanger[] = [
  {
    test: /potassium/i,
    middle: [[4.5]],
    side: 'high',
    medicines:
      'potassium chloride, spironolactone, ACE inhibitors, angiotensin blockers, co-trimoxazole, NSAIDs',
    harm: 'raises it further: the heart may stop.',
    advice: 'Treat the potassium first.',
    source: 'BNF',
  },
  {
    test: /potassium/i,
    middle: [[4.5]],
    side: 'high',
    medicines: 'suxamethonium',
    harm: 'raises it further within minutes: the heart may stop.',
    advice: 'Choose another muscle relaxant.',
    source: 'product information of suxamethonium',
  },
  {
    test: /potassium/i,
    middle: [[4.5]],
    side: 'low',
    medicines: 'furosemide, hydrochlorothiazide, digoxin',
    harm: 'is dangerous for the heart as long as it is low.',
    advice: 'Replace the potassium first.',
    source: 'BNF',
  },
  {
    test: /platelet/i,
    middle: [[150]],
    side: 'low',
    medicines: CYTOTOXIC,
    harm: 'lowers them further: danger of bleeding.',
    advice: 'Ask the oncologist before anything is given.',
    source: 'own: common practice',
  },
  {
    test: /platelet/i,
    middle: [[150]],
    side: 'low',
    medicines: BLEEDING,
    harm: 'makes a bleeding more likely.',
    advice: 'Ask the responsible doctor before it is given.',
    source: 'BNF',
  },
  {
    test: /neutrophil|white (blood )?cell|leu[ck]ocyte/i,
    middle: [[5]],
    side: 'low',
    medicines: CYTOTOXIC,
    harm: 'lowers them further: an infection may kill.',
    advice: 'Ask the oncologist before anything is given.',
    source: 'own: common practice',
  },
  {
    test: /neutrophil|white (blood )?cell|leu[ck]ocyte/i,
    middle: [[5]],
    side: 'low',
    medicines: 'clozapine, carbimazole',
    harm: 'may have destroyed them: an infection may kill.',
    advice: 'Stop it, and ask the responsible doctor today.',
    source: 'BNF',
  },
  {
    test: /lithium/i,
    middle: [[1]],
    side: 'high',
    medicines: 'lithium carbonate, lithium',
    harm: 'raises it further: it becomes a poison.',
    advice: 'Stop it, and measure kidneys and level again today.',
    source: 'BNF',
  },
  {
    test: /\binr\b|prothrombin/i,
    middle: [[3]],
    side: 'high',
    medicines: BLEEDING,
    harm: 'makes a bleeding more likely.',
    advice: 'Hold it until the INR has come down.',
    source: 'BNF',
  },
  {
    test: /h(a)?emoglobin(?! a1c)/i,
    middle: [[100, /g\/l/i], [10]],
    side: 'low',
    medicines: `${BLEEDING}, zidovudine, ${CYTOTOXIC}`,
    harm: 'may lower it further.',
    advice: 'Look for the bleeding, and ask the responsible doctor.',
    source: 'own: common practice',
  },
  {
    test: /glucose|blood sugar/i,
    middle: [[100, /mg/i], [6]],
    side: 'low',
    medicines: 'insulins, sulfonylureas',
    harm: 'lowers it further.',
    advice: 'Give glucose first.',
    source: 'BNF',
  },
  {
    test: /newborn bilirubin|neonatal bilirubin|bilirubin, newborn/i,
    middle: [[4, /mg/i], [70]],
    side: 'high',
    medicines: 'ceftriaxone',
    harm: 'can drive it into the brain.',
    advice: 'Cefotaxime instead.',
    source: 'BNF for Children',
  },
  {
    test: /sodium/i,
    middle: [[140]],
    side: 'low',
    medicines: 'hydrochlorothiazide',
    harm: 'lowers it further.',
    advice: 'Choose another.',
    source: 'BNF',
  },
  // Measured at the bed: of those only the low ones are told.
  {
    test: /^breathing/i,
    middle: [[25]],
    side: 'low',
    medicines: SLOWS_BREATH,
    harm: 'can stop the breath.',
    advice: 'Hold it: a doctor has to see the patient now.',
    source: 'BNF',
  },
  {
    test: /^heart rate/i,
    middle: [[110]],
    side: 'low',
    medicines: 'beta blockers, digoxin, verapamil, diltiazem, amiodarone',
    harm: 'slows the heart further.',
    advice: 'Hold it, and ask the responsible doctor.',
    source: 'BNF',
  },
  {
    test: /^blood pressure/i,
    middle: [[100]],
    side: 'low',
    medicines:
      'ACE inhibitors, angiotensin blockers, beta blockers, diuretics, nitrates, amlodipine, nifedipine, felodipine, verapamil, diltiazem, hydralazine, methyldopa, doxazosin, prazosin, clonidine',
    harm: 'lowers it further.',
    advice: 'Hold it, and ask the responsible doctor.',
    source: 'BNF',
  },
];

/**
 * In ×10⁹/L. Under these counts the next cycle of chemotherapy waits, though the laboratory calls them only low. Source: own,
 * common practice; a hospital's oncologist has to confirm them before use.
 */
export const CYCLE_COUNTS: readonly { name: string; test: RegExp; least: number }[] = [
  { name: 'platelets', test: /platelet/i, least: 100 },
  { name: 'neutrophils', test: /neutrophil/i, least: 1.5 },
  { name: 'white blood cells', test: /white (blood )?cell|leu[ck]ocyte/i, least: 3 },
];
/** As outside laboratories shorten them. */
const SHORT_NAMES: Readonly<Record<string, string>> = {
  k: 'potassium',
  na: 'sodium',
  hb: 'haemoglobin',
  hgb: 'haemoglobin',
  plt: 'platelets',
  plts: 'platelets',
  wbc: 'white cells',
  wcc: 'white cells',
  neut: 'neutrophils',
  neuts: 'neutrophils',
  glu: 'glucose',
  bsl: 'glucose',
  rbs: 'glucose',
  fbs: 'glucose',
};
/** "K+" and "Serum K" are potassium, vitamin K is not. */
function isOf(test: RegExp, name: string): boolean {
  const short = name
    .toLowerCase()
    .replace(/^(serum|plasma|s\.?) /, '')
    .replace(/[^a-z]+$/, '');
  return test.test(name) || test.test(SHORT_NAMES[short] ?? '');
}

/** "x10^9/L", "×10⁹/L", "10*9/L" and "10^3/µL" are the same number. */
const IN_THOUSANDS = /10\s*[\^*]?\s*[93⁹³]\s*\/\s*[lµu]/i;

function isOnSide({ middle, side }: ResultDanger, value: string): boolean {
  const number = Number(/\d+(?:\.\d+)?/.exec(value)?.[0]);
  const [limit] = middle.find(([, unit]) => !unit || unit.test(value))!;
  return side === 'low' ? number < limit : number > limit;
}

/** NaN where nothing was counted: "clotted". */
const countIn = (value: string) => Number(/^[<≤]?\s*(\d+(?:\.\d+)?)/.exec(value)?.[1]);

export const isCytotoxic = (name: string): boolean => isOneOf(CYTOTOXIC, { name });

/** What the newest counts say against a cytotoxic medicine: "Platelets 62 ×10⁹/L: under 100 a cycle waits." */
export const countConcerns = (newest: readonly DangerousResult[]): MedicineConcern[] =>
  newest.flatMap(({ name, value, isDoubtful }) => {
    const found = CYCLE_COUNTS.find(({ test }) => isOf(test, name));
    if (!found || !IN_THOUSANDS.test(value)) return [];
    const isLow = countIn(value) < found.least;
    if (!isLow && !isDoubtful) return [];
    return {
      kind: 'result',
      severity: 'warning',
      message: `${name} ${readableUnits(value)}: ${isLow ? `under ${found.least} a cycle waits` : 'a cycle waits for another count'}.`,
      advice: 'Ask the oncologist before anything is given.',
    } as const;
  });

/** Outside laboratories may send one text for a whole blood count. */
const isBloodCount = ({ name }: DangerousResult) => /blood count|\b[fc]bc\b/i.test(name);

/** Where nobody has counted, nothing speaks against a cycle, and nothing for it. */
export const uncountedConcerns = (results: readonly DangerousResult[]): MedicineConcern[] =>
  results.some(
    result =>
      isBloodCount(result) ||
      (CYCLE_COUNTS.some(({ test }) => isOf(test, result.name)) && !Number.isNaN(countIn(result.value))),
  )
    ? []
    : [
        {
          kind: 'result',
          severity: 'warning',
          message: 'No blood count in the last 30 days: a cycle waits for one.',
          advice: 'Ask the oncologist before anything is given.',
        },
      ];

export interface WatchedMedicine {
  medicines: string;
  test: RegExp;
  /** How old the last result may be. */
  days: number;
  missing: string;
  advice: string;
  source: string;
}

/** Medicines that are given on only as long as somebody measures. A hospital's physician has to confirm each row before use. */
export const WATCHED_MEDICINES: readonly WatchedMedicine[] = [
  {
    medicines: 'clozapine',
    test: /neutrophil|white (blood )?cell|leu[ck]ocyte|blood count|\b[fc]bc\b/i,
    days: 28,
    missing: 'No count of the white blood cells in the last 4 weeks: clozapine may destroy them.',
    advice: 'Have them counted before any more is given.',
    source: 'BNF',
  },
  {
    medicines: 'lithium carbonate, lithium',
    test: /lithium/i,
    days: 92,
    missing: 'No lithium level in the last 3 months: too much of it is a poison.',
    advice: 'Measure it a week after the start or a new dose, then every 3 months.',
    source: 'BNF',
  },
  {
    medicines: 'warfarin, acenocoumarol',
    test: /\binr\b|prothrombin/i,
    days: 84,
    missing: 'No INR in the last 12 weeks: nobody knows how thin the blood is.',
    advice: 'Measure it before the first dose, each day or two until it is steady, then every 12 weeks.',
    source: 'BNF',
  },
];

/** Asks about each watched medicine whose test nobody has done in time; `since` tells the results of its last days. */
export const unmeasuredConcerns = (
  medicine: MetMedicine,
  since: (days: number) => readonly DangerousResult[],
): MedicineConcern[] =>
  WATCHED_MEDICINES.filter(({ medicines }) => isOneOf(medicines, medicine)).flatMap(
    ({ test, days, missing, advice }) =>
      since(days).some(
        result => isOf(test, result.name) && (isBloodCount(result) || !Number.isNaN(countIn(result.value))),
      )
        ? []
        : ({ kind: 'result', severity: 'warning', message: missing, advice } as const),
  );

/** Whether a dangerous result of this name could speak against a medicine at all. */
export const isWatchedFor = (medicine: MetMedicine, name: string): boolean =>
  RESULT_DANGERS.some(danger => isOf(danger.test, name) && isOneOf(danger.medicines, medicine));

/** The same whether or not somebody has taken note meanwhile: whoever has answered it once is not asked again. */
export const withoutNoting = (message: string): string =>
  message.replace(/, and nobody has (taken note|measured again)/g, '');

/** "Breathing 6 /min": of a reading at the bed, in lists and from older servers nothing comes but the text. */
function measuredIn(text: string): Measured {
  const [, name = text, value = ''] = /^(.*?) ([<>≤≥]?\d.*?)(, noted .*)?$/.exec(text) ?? [];
  return { name, value };
}

/** The values that the patient's warnings tell. */
export const resultsIn = (warnings: readonly PatientWarning[]): DangerousResult[] =>
  warnings
    .filter(({ kind }) => ['result', 'noted', 'reading'].includes(kind))
    .map(({ kind, text, measured = measuredIn(text) }) => ({ ...measured, isNoted: kind !== 'result' }));

/** What dangerous results say against a medicine: "Platelets 14 ×10⁹/L: heparin makes a bleeding more likely." */
export function resultConcerns(
  medicine: MetMedicine,
  results: readonly DangerousResult[],
): MedicineConcern[] {
  if (results.length === 0) return [];
  return RESULT_DANGERS.filter(danger => isOneOf(danger.medicines, medicine)).flatMap(danger =>
    results
      .filter(result => isOf(danger.test, result.name) && isOnSide(danger, result.value))
      .map(
        result =>
          ({
            kind: 'result',
            severity: 'critical',
            message: `${result.name} ${readableUnits(result.value)}, and nobody has ${result.isNoted ? 'measured again' : 'taken note'}: ${capital(medicine.name)} ${danger.harm}`,
            advice: danger.advice,
          }) as const,
      ),
  );
}

/**
 * The first of them in words, from what stands in the patient's head: "Glucose 2.1 mmol/L, and nobody has taken note: Insulin
 * glargine lowers it further. Give glucose first."
 */
export function resultAgainst(medicine: string, warnings: readonly PatientWarning[]): string | undefined {
  const [found] = resultConcerns({ name: medicine }, resultsIn(warnings));
  return found && warningInWords(`${found.message} ${found.advice}`);
}
