/** What an allergy field suggests: a substance, or a statement that there is none of a kind. */
export interface AllergenOption {
  name: string;
  noKnown?: boolean;
  scope?: string;
}

const NAMES =
  "Penicillin, Amoxicillin, Ampicillin, Cephalosporin, Ceftriaxone, Sulfonamide, Co-trimoxazole, Erythromycin, Tetracycline, Doxycycline, Ciprofloxacin, Gentamicin, Metronidazole, Chloramphenicol, Aspirin, Ibuprofen, NSAIDs, Paracetamol, Codeine, Morphine, Tramadol, Chloroquine, Quinine, Artemether, Carbamazepine, Phenytoin, Lidocaine, Iodinated contrast media, Peanut, Tree nuts, Shellfish, Fish, Egg, Cow's milk, Wheat, Soy, Sesame, Latex, Bee venom, Insect venom, House dust, Dust mite, Pollen, Mould, Animal dander, Cat dander, Dog dander, Nickel, Adhesive plaster or tape";

export const COMMON_ALLERGENS: readonly AllergenOption[] = NAMES.split(', ').map(name => ({ name }));

export const NO_KNOWN_ALLERGY_OPTIONS: readonly AllergenOption[] = [
  { name: 'No known allergies', scope: 'all' },
  { name: 'No known drug allergies', scope: 'medication' },
  { name: 'No known food allergies', scope: 'food' },
  { name: 'No known environmental allergies', scope: 'environment' },
];

const plain = (name: string) => name.trim().toLowerCase();

interface SuggestionInput {
  value?: string;
  /** The field holds several names, parted by commas. */
  commaList?: boolean;
  /** Names chosen already. */
  exclude?: readonly string[];
}

/** The texts to offer. "No known allergies" stands alone, and beside a named one there is no "no known". */
export function allergenSuggestions(
  options: readonly AllergenOption[],
  { value = '', commaList = false, exclude = [] }: SuggestionInput,
): string[] {
  const before = commaList ? value.slice(0, value.lastIndexOf(',') + 1) : '';
  const inUse = [...exclude, ...before.split(',')].map(plain).filter(Boolean);
  if (inUse.includes('no known allergies')) return [];
  const prefix = before && `${before.trimEnd()} `;
  return options
    .filter(option => !inUse.includes(plain(option.name)) && !(option.noKnown && inUse.length > 0))
    .map(option => prefix + option.name);
}
