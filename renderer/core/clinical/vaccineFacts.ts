interface VaccineFacts {
  names: string;
  /** What it protects against; one that holds the same is the same vaccine for reactions and gaps. */
  holds: string;
  /** A dose given to a younger child does not count, but for four days. */
  fromDays: number;
  /** Between two doses, where it is not four weeks. */
  gapDays?: number;
}

const MONTH = 30;
export const USUAL_GAP_DAYS = 28;
/** After the last dose of the first year. */
const BOOSTER = { fromDays: 12 * MONTH, gapDays: 6 * MONTH };
/** Nobody is called back for a few days. */
const GRACE_DAYS = 4;

/**
 * Vaccines, by the names that schedules and records give them. Source: WHO, recommendations for routine immunization; a
 * hospital's head of vaccination has to confirm each row before use.
 */
export const VACCINES: readonly VaccineFacts[] = [
  { names: 'BCG', holds: 'tuberculosis', fromDays: 0 },
  { names: 'Hepatitis B, Hep B', holds: 'hepatitis B', fromDays: 0 },
  { names: 'Oral polio, OPV, Polio', holds: 'oral polio', fromDays: 0 },
  { names: 'Inactivated polio, IPV', holds: 'inactivated polio', fromDays: 42, gapDays: 4 * MONTH },
  {
    names: 'Pentavalent, Penta, DTP HepB Hib',
    holds: 'diphtheria, tetanus, pertussis, hepatitis B, Hib',
    fromDays: 42,
  },
  {
    names: 'Hexavalent, Hexa, DTP HepB Hib IPV',
    holds: 'diphtheria, tetanus, pertussis, hepatitis B, Hib, inactivated polio',
    fromDays: 42,
  },
  { names: 'DTP, DPT, DTaP, Triple', holds: 'diphtheria, tetanus, pertussis', fromDays: 42 },
  { names: 'Td, Tdap, DT', holds: 'diphtheria, tetanus', fromDays: 42 },
  { names: 'Tetanus toxoid, TT, Tetanus', holds: 'tetanus', fromDays: 42 },
  { names: 'Hib', holds: 'Hib', fromDays: 42 },
  { names: 'Pneumococcal, PCV', holds: 'pneumococci', fromDays: 42 },
  { names: 'Rotavirus, Rota', holds: 'rotavirus', fromDays: 42 },
  { names: 'Measles-rubella, MR', holds: 'measles, rubella', fromDays: 9 * MONTH },
  { names: 'MMR', holds: 'measles, rubella, mumps', fromDays: 9 * MONTH },
  { names: 'Measles, MEA, MCV', holds: 'measles', fromDays: 9 * MONTH },
  { names: 'Typhoid conjugate, TCV', holds: 'typhoid', fromDays: 6 * MONTH },
  { names: 'Japanese encephalitis, JE', holds: 'Japanese encephalitis', fromDays: 6 * MONTH },
];

/** "Hep-B", "hepb" and "Hep B vaccine 2" are one vaccine. */
export const vaccineKey = (name: string): string =>
  name
    .toLowerCase()
    .replace(/\bvaccine\b/g, '')
    .replace(/[^\p{L}\p{N}]/gu, '');

interface Dose {
  vaccineName: string;
  seriesName?: string;
  doseNumber?: string;
}

const known = new Map(
  VACCINES.flatMap(facts => facts.names.split(', ').map(name => [vaccineKey(name), facts] as const)),
);
const factsOf = ({ vaccineName, seriesName = '' }: Dose): VaccineFacts | undefined =>
  [vaccineName, seriesName]
    .map(vaccineKey)
    // "Penta 3" is the third dose of it.
    .flatMap(key => known.get(key) ?? known.get(key.replace(/\d+$/, '')) ?? [])[0];

/** Whether two vaccines hold something that is the same: pentavalent is hepatitis B, too. */
export function sharesVaccine(one: Dose, other: Dose): boolean {
  const [own, others] = [one, other].map(each => factsOf(each)?.holds.split(', ') ?? []);
  return own!.some(each => others!.includes(each));
}

const isBooster = ({ doseNumber = '' }: Dose) => /boost/i.test(doseNumber);

/** The least time between a dose and the next one that holds the same. */
export const gapBefore = (next: Dose): number =>
  isBooster(next) ? BOOSTER.gapDays : (factsOf(next)?.gapDays ?? USUAL_GAP_DAYS);

/** From which age on a dose counts; `planned` is the age at which the schedule has it. */
export function countsFrom(dose: Dose, planned = 0): number {
  const least = isBooster(dose) ? BOOSTER.fromDays : (factsOf(dose)?.fromDays ?? planned);
  return Math.max(0, Math.min(least, planned || least) - GRACE_DAYS);
}

/** Whoever was born earlier or smaller gets BCG after a doctor's word. A hospital's physician has to confirm both numbers. */
export const SMALL_AT_BIRTH = { weeks: 32, grams: 1500 };
/** By then also those who were born at 24 weeks have come to their term. */
const TO_TERM_DAYS = 112;

interface AtBirth {
  weeks?: number;
  grams?: number;
  /** How old it is now. */
  ageDays?: number;
}

/** Only of a baby's BCG somebody has to know how it was born. */
export const dependsOnBirth = (dose: Dose, ageDays: number | undefined): boolean =>
  sharesVaccine(dose, { vaccineName: 'BCG' }) && ageDays !== undefined && ageDays < TO_TERM_DAYS;

/** "Born at 27 weeks, 980 g: ask the doctor whether BCG should wait"; else empty. It forbids nothing. */
export function askAboutSmallness(dose: Dose, { weeks, grams, ageDays }: AtBirth): string {
  const isSmall =
    (weeks ?? SMALL_AT_BIRTH.weeks) < SMALL_AT_BIRTH.weeks ||
    (grams ?? SMALL_AT_BIRTH.grams) < SMALL_AT_BIRTH.grams;
  if (!isSmall || !dependsOnBirth(dose, ageDays)) return '';
  const born = [weeks && `at ${weeks} weeks`, grams && `${grams} g`].filter(Boolean).join(', ');
  return `Born ${weeks ? '' : 'with '}${born}: ask the doctor whether ${dose.vaccineName} should wait`;
}
