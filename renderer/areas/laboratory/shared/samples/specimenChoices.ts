import { tubeOf } from '#core/clinical/testFacts';
import { vocabulary } from '#ui/badges/vocabulary';

export const SAMPLE_TYPES = 'Blood,Serum,Plasma,Urine,Stool,Sputum,Tissue,Swab,CSF,Other'.split(',');
export const CONTAINER_TYPES =
  'EDTA,SST,Heparin,Lithium Heparin,Sodium Citrate,Plain/Red Top,Urine Cup,Other'.split(',');
export const COLLECTION_METHODS =
  'Venipuncture,Capillary,Arterial,Clean Catch,Catheter,Aspiration,Biopsy,Surgical,Swab,Other'.split(',');

/** The same containers by the names of the bench. */
export const TUBE_OF_CONTAINER: Readonly<Record<string, string>> = {
  EDTA: 'Purple (EDTA)',
  SST: 'Gold (gel)',
  Heparin: 'Green (heparin)',
  'Lithium Heparin': 'Green (heparin)',
  'Sodium Citrate': 'Blue (citrate)',
  'Plain/Red Top': 'Red (plain)',
  'Urine Cup': 'Urine cup',
};

/** The tubes of the bench, with what is then in them. */
export const TUBES: Readonly<Record<string, string>> = {
  'Purple (EDTA)': 'Whole Blood (EDTA)',
  'Red (plain)': 'Serum',
  'Gold (gel)': 'Serum',
  'Green (heparin)': 'Plasma (heparin)',
  'Blue (citrate)': 'Plasma (citrate)',
  'Grey (fluoride)': 'Plasma (fluoride)',
  'Culture bottle': 'Blood culture',
  'Urine cup': 'Urine',
  'Stool container': 'Stool',
  'Sputum container': 'Sputum',
  Swab: 'Swab',
};
/** The tube with which a card begins: that of the first test whose tube is known. */
export function usualTube(codes: readonly string[]): string {
  const [first] = neededTubes(codes);
  return first ?? 'Purple (EDTA)';
}

/** The tubes that go with the tests; "Gold (gel) or red (plain)" are two. Empty where no test is known. */
export function neededTubes(codes: readonly string[]): string[] {
  const tubes = codes.flatMap(code => tubeOf(code)?.tube.toLowerCase().split(' or ') ?? []);
  return Object.keys(TUBES).filter(tube => tubes.includes(tube.toLowerCase()));
}

export const sampleTypeOf = (tube: string): string => TUBES[tube] ?? 'Whole Blood (EDTA)';

/** Why a sample cannot be used. */
export const SPECIMEN_CONDITIONS = vocabulary({
  hemolyzed: ['Hemolyzed'],
  clotted: ['Clotted'],
  insufficient_volume: ['Insufficient volume'],
  wrong_container: ['Wrong container'],
  mislabelled: ['Mislabelled'],
  unlabelled: ['Unlabelled'],
  contaminated: ['Contaminated'],
  too_old: ['Too old'],
  leaked: ['Leaked'],
  other: ['Other'],
});

export const inWords = (code: unknown): string => String(code ?? '').replaceAll('_', ' ');
export const conditionText = (code: string): string =>
  SPECIMEN_CONDITIONS.has(code) ? SPECIMEN_CONDITIONS.label(code) : inWords(code);

/** For when the server cannot give one: no two samples of one bench are taken in the same millisecond. */
export const localBarcode = (): string => `LAB-${Date.now().toString(36).toUpperCase()}`;
