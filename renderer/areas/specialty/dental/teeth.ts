import { vocabulary } from '#ui/badges/vocabulary';

/** Which teeth a chart shows, as one looks into the mouth, and which counts belong to them. */
export interface Dentition {
  upper: readonly number[];
  lower: readonly number[];
  /** Of the server's counts of decayed, missing and filled teeth. */
  dmft: readonly string[];
}

const row = (right: number, left: number, most: number) => [
  ...Array.from({ length: most }, (_, at) => right * 10 + most - at),
  ...Array.from({ length: most }, (_, at) => left * 10 + at + 1),
];
const [upper, lower] = [row(1, 2, 8), row(4, 3, 8)];
const [upperPrimary, lowerPrimary] = [row(5, 6, 5), row(8, 7, 5)];

export const DENTITIONS = {
  adult: { upper, lower, dmft: ['adult'] },
  mixed: {
    upper: [...upper, ...upperPrimary],
    lower: [...lowerPrimary, ...lower],
    dmft: ['adult', 'primary'],
  },
  primary: { upper: upperPrimary, lower: lowerPrimary, dmft: ['primary'] },
} as const satisfies Record<string, Dentition>;
export type DentitionKey = keyof typeof DENTITIONS;

export const DENTITION_LABELS: Readonly<Record<DentitionKey, string>> = {
  adult: 'Adult',
  mixed: 'Mixed',
  primary: 'Primary',
};

/** What somebody of this age has in their mouth. */
export const dentitionAt = (years: number | undefined): DentitionKey =>
  years === undefined || years >= 13 ? 'adult' : years < 6 ? 'primary' : 'mixed';

const quadrantOf = (tooth: number) => Math.floor(tooth / 10);
export const isPrimary = (tooth: number): boolean => quadrantOf(tooth) > 4;
export const isUpper = (tooth: number): boolean => [1, 2, 5, 6].includes(quadrantOf(tooth));
/** The patient's right, which stands on the viewer's left. */
export const isOnRight = (tooth: number): boolean => [1, 4, 5, 8].includes(quadrantOf(tooth));
/** Incisors and canines bite with an edge. */
const isFront = (tooth: number): boolean => tooth % 10 <= 3;

const FRONT = ['central incisor', 'lateral incisor', 'canine'];
const BACK = ['first premolar', 'second premolar', 'first molar', 'second molar', 'wisdom tooth'];

/** In words, since a number alone is misheard: "lower left first molar". */
export function toothName(tooth: number): string {
  const kinds = isPrimary(tooth) ? [...FRONT, 'first molar', 'second molar'] : [...FRONT, ...BACK];
  return [
    isUpper(tooth) ? 'upper' : 'lower',
    isOnRight(tooth) ? 'right' : 'left',
    isPrimary(tooth) && 'primary',
    kinds[(tooth % 10) - 1] ?? 'tooth',
  ]
    .filter(Boolean)
    .join(' ');
}

/** "46, lower right first molar"; what concerns no single tooth is done to all. */
export const toothInWords = (tooth: number | undefined): string =>
  tooth ? `${tooth}, ${toothName(tooth)}` : 'all teeth';

export const SURFACE_NAMES: Readonly<Record<string, string>> = {
  B: 'buccal',
  L: 'lingual',
  M: 'mesial',
  D: 'distal',
  O: 'occlusal',
  I: 'incisal',
};

/** The surfaces at the top, bottom, left, right and in the middle of a tooth's drawing. */
export const surfacesOf = (tooth: number): readonly string[] => [
  isUpper(tooth) ? 'B' : 'L',
  isUpper(tooth) ? 'L' : 'B',
  isOnRight(tooth) ? 'D' : 'M',
  isOnRight(tooth) ? 'M' : 'D',
  isFront(tooth) ? 'I' : 'O',
];

/** What can be found on a surface. */
export const SURFACE_FINDINGS = vocabulary({
  caries: ['Caries', 'red'],
  filling: ['Filling', 'blue'],
  sealant: ['Sealant', 'teal'],
  fracture: ['Fracture', 'orange'],
});

/** What a whole tooth can be. */
export const TOOTH_FINDINGS = vocabulary({
  missing: ['Missing'],
  crown: ['Crown'],
  root_filled: ['Root filled'],
  unerupted: ['Unerupted'],
});

/** Under the drawing of a tooth; a missing one is crossed out instead. */
export const WHOLE_MARKS: Readonly<Record<string, string>> = {
  crown: 'crown',
  root_filled: 'root',
  unerupted: 'unerupted',
};

export const PROCEDURES = vocabulary({
  filling: ['Filling'],
  root_canal: ['Root canal'],
  crown: ['Crown'],
  extraction: ['Extraction'],
  sealant: ['Sealant'],
  other: ['Other'],
});

const ON_SURFACES = ['caries', 'filling', 'sealant', 'fracture'];
/** Said of surfaces. All else, such as a crown or an extraction, is the whole tooth's. */
export const isOnSurfaces = (code: string): boolean => ON_SURFACES.includes(code);

const ENTRY_LABELS: Readonly<Record<string, string>> = {
  'finding:erupted': 'Erupted',
  'procedure:scaling': 'Scaling and polishing',
  'procedure:other': 'Other treatment',
};

/** What was found or done, in words. */
export function entryLabel({ kind, code }: { kind: string; code: string }): string {
  const own = ENTRY_LABELS[`${kind}:${code}`];
  if (own) return own;
  if (kind === 'procedure') return PROCEDURES.label(code);
  return (SURFACE_FINDINGS.has(code) ? SURFACE_FINDINGS : TOOTH_FINDINGS).label(code);
}
