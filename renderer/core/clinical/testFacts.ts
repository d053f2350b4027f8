import { readableUnits } from '#core/display/measures';

/**
 * What a test of the laboratory is drawn into, in the order of drawing, by the tests' codes. Sources: CLSI GP41, WHO
 * 2010. All figures here have to be confirmed by the hospital's laboratory before use.
 */
const TUBES = `
Culture bottle: BC
Blue (citrate): PT INR APTT FIB DDIM
Gold (gel) or red (plain): FERR B12 FOL UE K NA CL HCO3 UREA CREA LFT CA MG PO4 BILN ALT AST ALP GGT ALB TP AMY LIP CK TROP CRP PCT LDH URIC LIPID CHOL TRIG IRON TIBC TSH FT4 FT3 CORT PSA AFP CEA HCG VITD OSM CRYPTO LEPT HIV HBSAG HBSAB HBCAB HCV HAV SYPH RPR TYPH DENG CHIK BRUC RF ANA ASOT TOXO RUB CMV EBV MEAS C3 C4 IGE
Red (plain): DIGO GENT VANC PHEN LITH PARA
Green (heparin): ABG COHB
Purple (EDTA): FBC ESR RETIC MALF MALR SICK HBEL G6PD BFILM HB HCT COOMBD HBA1C AMMO HIVVL HBVDNA HCVRNA GRP XM ABSC ABID KLEI
Grey (fluoride): GLU LACT OGTT
No tube, at the patient: BT
Urine cup: UPRO UACR UELEC MCS URIN PREG
Sterile container: CSFG CSFP CSFM KOH FUNG FLUIDM SCAB CATH
Sputum container: MTB AFB MTBC
Swab: WOUND THROAT HVS GRAM NGPCR CTPCR COVID FLU RSV MRSA
Stool container: STOOL STCUL CDIFF HPYL
`;

const NOTES: Readonly<Record<string, string>> = {
  ESR: 'or black (citrate), by method',
  PT: 'filled to the mark',
  INR: 'filled to the mark',
  APTT: 'filled to the mark',
  FIB: 'filled to the mark',
  DDIM: 'filled to the mark',
  BILN: 'keep from light',
  LACT: 'on ice',
  AMMO: 'on ice, to the laboratory at once',
  ABG: 'heparinised syringe without air, within 30 minutes',
  DIGO: '6 hours after the dose at least',
  GENT: 'write down the time of the dose',
  VANC: 'write down the time of the dose',
  LITH: 'never lithium heparin',
  PARA: '4 hours after swallowing at least',
  CSFG: 'grey tube if it waits',
  BC: 'first of all tubes',
  HIVVL: 'plasma is parted within hours',
};

/** Adults' ranges mislead in children. */
const ADULT_RANGES = `FBC PT APTT FIB DDIM RETIC HBEL BFILM HB HCT FERR UE K UREA CREA GLU LFT CA PO4 BILN ALT AST ALP GGT ALB TP AMY LIP CK TROP PCT AMMO LDH URIC LIPID CHOL TRIG IRON TIBC TSH FT4 FT3 CORT AFP CSFG CSFP ASOT C3 C4 IGE`;

/** Quantity|unit|other unit|factor|offset: a number in the other unit = number × factor + offset. */
const UNITS = `
glucose|mmol/L|mg/dL|18.016
creatinine|µmol/L|mg/dL|0.011312
urea|mmol/L|mg/dL|6.006
urea, given as urea nitrogen (BUN)|mmol/L|mg/dL|2.801
bilirubin|µmol/L|mg/dL|0.05848
calcium|mmol/L|mg/dL|4.008
magnesium|mmol/L|mg/dL|2.431
phosphate|mmol/L|mg/dL|3.097
uric acid|mmol/L|mg/dL|16.81
cholesterol|mmol/L|mg/dL|38.67
triglycerides|mmol/L|mg/dL|88.57
haemoglobin|g/L|g/dL|0.1
albumin, protein, fibrinogen|g/L|g/dL|0.1
lactate|mmol/L|mg/dL|9.01
C-reactive protein|mg/L|mg/dL|0.1
iron|µmol/L|µg/dL|5.585
free thyroxine|pmol/L|ng/dL|0.0777
cortisol|nmol/L|µg/dL|0.036245
vitamin D|nmol/L|ng/mL|0.400641
vitamin B12|pmol/L|pg/mL|1.355
folate|nmol/L|ng/mL|0.4413
digoxin|nmol/L|µg/L|0.7809
paracetamol|µmol/L|mg/L|0.1512
phenytoin|µmol/L|mg/L|0.2523
troponin|ng/L|ng/mL|0.001
gas pressures|kPa|mmHg|7.5006
albumin to creatinine|mg/mmol|mg/g|8.84
HbA1c|%|mmol/mol|10.93|-23.5
D-dimer|mg/L DDU|mg/L FEU|2
calcium or magnesium|mmol/L|mEq/L|2
`;

/** Hours since birth, light from, exchange from, in µmol/L; from 38 weeks of pregnancy. Source: NICE CG98. */
const BILIRUBIN: readonly (readonly [hours: number, light: number, exchange: number])[] = [
  [0, 100, 100],
  [6, 125, 150],
  [12, 150, 200],
  [18, 175, 250],
  [24, 200, 300],
  [30, 212, 350],
  [36, 225, 400],
  [42, 237, 450],
  [48, 250, 450],
  [54, 262, 450],
  [60, 275, 450],
  [66, 287, 450],
  [72, 300, 450],
  [78, 312, 450],
  [84, 325, 450],
  [90, 337, 450],
  [96, 350, 450],
];

/**
 * Names|unit|least|most of what living people have, apart from rare exceptions. Beyond it there was more often a slip of the
 * finger, another unit or the wrong tube. Source: own, from values that were reported of survivors.
 */
const POSSIBLE = `
sodium|mmol/L|95|190
potassium|mmol/L|1|12
chloride|mmol/L|50|160
bicarbonate|mmol/L|1|65
creatinine|µmol/L|8|5000
urea|mmol/L|0.2|120
glucose|mmol/L|0.3|70
calcium|mmol/L|0.8|6
magnesium|mmol/L|0.1|8
phosphate|mmol/L|0.05|10
uric acid|mmol/L|0.01|3
albumin|g/L|5|75
total protein|g/L|15|160
bilirubin|µmol/L|0|1000
lactate|mmol/L|0.1|40
osmolality|mmol/kg|200|600
haemoglobin, hemoglobin|g/dL|1|26
haematocrit, hematocrit|%|3|80
white blood cells|×10⁹/L|0|800
platelets|×10⁹/L|0|4000
HbA1c, glycated haemoglobin|%|3|22
international normalised ratio, INR||0.5|30
pH||6.5|7.9
pCO2|kPa|0.8|27
pO2|kPa|0.8|90
`;

export const POSSIBLE_VALUES = POSSIBLE.trim()
  .split('\n')
  .map(line => {
    const [names = '', unit = '', least, most] = line.split('|');
    return { names: names.split(', '), unit, least: Number(least), most: Number(most) };
  });

const plain = (code: string) => code.trim().toUpperCase();

let tubes: Map<string, string> | undefined;
const readTubes = () =>
  new Map(
    TUBES.trim()
      .split('\n')
      .flatMap(line => {
        const [tube = '', codes = ''] = line.split(': ');
        return codes.split(' ').map((code): [string, string] => [code, tube]);
      }),
  );

/** The tube of a test, and what has to be heeded; nothing for a test that nobody here knows. */
export function tubeOf(code: string): { tube: string; note: string } | undefined {
  tubes ??= readTubes();
  const tube = tubes.get(plain(code));
  return tube === undefined ? undefined : { tube, note: NOTES[plain(code)] ?? '' };
}

/** Whether an adult's range says nothing about a child's result of this test. */
export const misleadsInChildren = (code: string): boolean => ADULT_RANGES.split(' ').includes(plain(code));

/** The limits of a newborn's bilirubin at an age in hours, in µmol/L. */
export function bilirubinLimits(hours: number): { light: number; exchange: number } {
  const next = BILIRUBIN.findIndex(([at]) => at > hours);
  const [from, to] =
    next < 1 ? [BILIRUBIN.at(next)!, BILIRUBIN.at(next)!] : [BILIRUBIN[next - 1]!, BILIRUBIN[next]!];
  const share = to[0] === from[0] ? 0 : (hours - from[0]) / (to[0] - from[0]);
  const at = (column: 1 | 2) => Math.round(from[column] + share * (to[column] - from[column]));
  return { light: at(1), exchange: at(2) };
}

const sameUnit = (one: string, other: string) =>
  one.replace(/[μu](?=[a-z])/g, 'µ').toLowerCase() === other.replace(/[μu](?=[a-z])/g, 'µ').toLowerCase();

/**
 * A value in another unit; nothing where it can't be told. Urea and urea nitrogen are two quantities:
 * `convertTest('glucose', 5, 'mmol/L', 'mg/dL')` is 90.
 */
export function convertTest(quantity: string, value: number, from: string, to: string): number | undefined {
  if (sameUnit(from, to)) return value;
  for (const line of UNITS.trim().split('\n')) {
    const [name = '', unit = '', otherUnit = '', factor, offset = '0'] = line.split('|');
    if (
      !name
        .toLowerCase()
        .split(/, | or /)
        .includes(quantity.toLowerCase())
    )
      continue;
    const tidy = (number: number) => Number(number.toPrecision(4));
    if (sameUnit(unit, from) && sameUnit(otherUnit, to)) return tidy(value * Number(factor) + Number(offset));
    if (sameUnit(unit, to) && sameUnit(otherUnit, from))
      return tidy((value - Number(offset)) / Number(factor));
  }
  return undefined;
}

/** "Serum sodium" and "Sodium, plasma" are the sodium of blood. */
const inBlood = (test: string) =>
  test
    .replace(/\b(serum|plasma|blood)\b|,/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();

/** Within what living people have a value; nothing for a test, or a unit, that is not known here. */
export function possibleRange(
  test: string,
  unit: string,
): readonly [least: number, most: number] | undefined {
  const found = POSSIBLE_VALUES.find(({ names }) => names.some(name => inBlood(name) === inBlood(test)));
  const ends = [found?.least, found?.most].map(end =>
    found && end !== undefined
      ? convertTest(found.names[0]!, end, found.unit, readableUnits(unit.trim()))
      : undefined,
  );
  return ends[0] === undefined || ends[1] === undefined ? undefined : [ends[0], ends[1]];
}

/** Where germs are treated within the hour: blood and the fluid around the brain. Source: own, common practice. */
const STERILE = ['BC', 'CSFM', 'CRYPTO'];
const NOTHING_FOUND =
  /^\W*(no|nothing|nil|none|neg|sterile|pending)\b|\bno (growth|bacteria|organisms?)\b|(?<!gram.)\bnegative(?=\W*$| (after|at|to|so|for|until)\b)|\bnot (seen|detected|isolated)\b|\bnon.?reactive\b/i;
const GERMS =
  /growth|positive|\+ve|gram.(pos|neg)|cocc|staph|strep|bacill|\brods?\b|\bg[np][bcr]\b|yeast|candida|coli\b|ella\b|monas|bacter(?!iol)|burkholderia|pseudomallei|philus|clostrid|listeria|neisseria|serratia|proteus|mrsa|esbl|aureus|epidermidis|pneumoniae|aeruginosa|baumannii|faec|pyogenes|agalactiae|meningitidis|influenzae|cloacae|typhi|albicans|neoformans/i;

/**
 * Whether a finding in words tells of germs where there are none in health. "No growth" in one bottle says nothing of the
 * other; beside it cells may be told, or the hour.
 */
export function isGrowthInSterile(code: string, finding: string): boolean {
  if (!STERILE.includes(plain(code))) return false;
  const parts = finding.split(/[.,;/\n]|\b(?:but|and)\b/).filter(part => /\p{L}{3}/u.test(part));
  const found = parts.filter(part => !NOTHING_FOUND.test(part));
  return found.length > 0 && (found.length === parts.length || found.some(part => GERMS.test(part)));
}
