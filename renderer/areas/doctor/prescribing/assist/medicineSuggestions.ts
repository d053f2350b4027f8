import type {
  CheckedPatient,
  DiagnosisSuggestions,
  MedicineSuggestion,
} from '#areas/pharmacy/services/medicationOrdersService';
import { splitDrugStrength } from '#areas/pharmacy/services/medicineNames';
import { MEDICATION_ROUTES } from '#areas/pharmacy/vocabulary';
import type { AllergyState } from '#core/clinical/allergyState';
import { HIDDEN_ALLERGY, isNameless, UNNAMED_ALLERGY } from '#core/clinical/allergyWords';
import { counted } from '#core/display/counts';
import { asNumber, asText } from '#core/kit/answers';
import { plainText } from '#core/kit/words';
import type { ChildWeight } from '../childWeight';
import type { PrescriptionDraft } from '../prescriptionDraft';

export type MergedSuggestion = MedicineSuggestion & {
  /** The diagnoses that it is for, the first found first. */
  diagnoses: string[];
};
export type HeldBack = NonNullable<DiagnosisSuggestions['notSuggested']>[number];

const ROUTES = new Set<string>(MEDICATION_ROUTES.map(({ value }) => value));
const DURATIONS = new Set(['1', '3', '5', '7', '10', '14', '21', '30', '60', '90']);

/** One entry a medicine, with all the diagnoses that suggest it. */
export function mergeSuggestions(
  answers: readonly { diagnosis: string; suggestions: readonly MedicineSuggestion[] }[],
): MergedSuggestion[] {
  const merged = new Map<string, MergedSuggestion>();
  for (const { diagnosis, suggestions } of answers) {
    for (const each of suggestions) {
      const key = plainText(each.medicationName);
      const known = merged.get(key);
      if (!key || known?.diagnoses.includes(diagnosis)) continue;
      merged.set(
        key,
        known
          ? { ...known, diagnoses: [...known.diagnoses, diagnosis] }
          : { ...each, diagnoses: [diagnosis] },
      );
    }
  }
  return [...merged.values()];
}

export function mergeNotSuggested(lists: readonly (readonly HeldBack[])[]): HeldBack[] {
  const merged = new Map<string, HeldBack>();
  for (const each of lists.flat()) {
    const key = plainText(each.medicationName);
    if (key && !merged.has(key)) merged.set(key, each);
  }
  return [...merged.values()];
}

export const filterSuggestions = <T extends { medicationName?: string }>(
  list: readonly T[],
  query: string,
): T[] => list.filter(({ medicationName }) => plainText(medicationName).includes(plainText(query)));

const doseOf = ({ dosage, unit }: MedicineSuggestion): string =>
  asText(dosage) ? `${asText(dosage)} ${asText(unit)}`.trim() : '';

const joined = (text: string) => text.toLowerCase().replace(/\s+/g, '');

export function suggestionLabel(suggestion: MedicineSuggestion): string {
  const name = asText(suggestion.medicationName);
  if (suggestion.source !== 'history') return suggestion.strength ? `${name} ${suggestion.strength}` : name;
  const dose = doseOf(suggestion);
  return !dose || joined(name).endsWith(joined(dose)) ? name : `${name} ${dose}`;
}

export const suggestionSourceTag = ({ source, timesPrescribed, line }: MedicineSuggestion): string =>
  source === 'history'
    ? `Prescribed here · ${timesPrescribed ?? 0}×`
    : `Guideline · ${asNumber(line) === 2 ? '2nd' : '1st'} line`;

const WEIGHT_NEEDED = "Dose by weight: record the patient's weight";

export function suggestionDoseText(
  suggestion: MedicineSuggestion,
  weight?: Pick<ChildWeight, 'isOutgrown' | 'isUnsaved'>,
): string {
  if (suggestion.source === 'history') return '';
  if (suggestion.doseBasis === 'per-kg' && weight?.isOutgrown) return WEIGHT_NEEDED;
  if (suggestion.doseBasis === 'per-kg' && weight?.isUnsaved)
    return 'Dose by weight: choose it for the new weight';
  const dose = doseOf(suggestion);
  switch (suggestion.doseBasis) {
    case 'per-kg':
      return `${dose}${suggestion.doseCapped ? ' · maximum dose' : ' · by weight'}`;
    case 'fixed':
      return dose;
    case 'weight-needed':
      return WEIGHT_NEEDED;
    default:
      return 'Dose: doctor decides';
  }
}

/** Whom the server checked the medicines for; what it didn't know is said. Nobody asked is not "none". */
export function describeCheckedPatient(
  patient: CheckedPatient | null | undefined,
  known?: AllergyState,
  weight?: Pick<ChildWeight, 'isOutgrown'>,
): string | null {
  if (!patient) return null;
  const { ageYears, weightKg, allergies, currentMedicines, cancerMedicines = [] } = patient;
  const count = currentMedicines ?? 0;
  const named = (allergies ?? []).filter(each => !isNameless(each));
  const parts = [
    ageYears === undefined || ageYears === null
      ? 'age unknown'
      : ageYears < 1
        ? 'under 1 y'
        : `${ageYears} y`,
    // The server reckons with the last one, however small the child was then.
    weight?.isOutgrown ? 'weight out of date' : weightKg ? `${weightKg} kg` : 'no weight recorded',
    allergies?.length
      ? [
          named.length > 0 && `allergic to ${named.join(', ')}`,
          allergies.includes(UNNAMED_ALLERGY) && 'an allergy that nobody has named',
          allergies.includes(HIDDEN_ALLERGY) && 'an allergy in a restricted form',
        ]
          .filter(Boolean)
          .join(' · ')
      : known?.kind === 'notAsked' || known?.kind === 'failed'
        ? 'allergies not known'
        : 'no medicine allergies',
    count === 0 ? 'no current medicines' : counted(count, 'current medicine'),
    ...(cancerMedicines.length > 0 ? [`cancer treatment with ${cancerMedicines.join(', ')}`] : []),
  ];
  return `Checked for: ${parts.join(' · ')}`;
}

type Suggested = Pick<
  PrescriptionDraft,
  'drug' | 'medicineId' | 'dose' | 'doseUnit' | 'frequency' | 'route' | 'duration'
>;

/** A suggestion as the fields of a prescription; what no list knows stays open. */
export function suggestionToDraft(
  suggestion: MedicineSuggestion,
  frequencies: readonly string[] = [],
): Suggested {
  const name = asText(suggestion.medicationName);
  const isNamedAlone =
    suggestion.source === 'history' || !suggestion.strength || splitDrugStrength(name).strength;
  const frequency = asText(suggestion.frequency);
  const route = asText(suggestion.route);
  const duration = asText(suggestion.duration);
  const unit = asText(suggestion.unit);
  return {
    drug: isNamedAlone ? name : `${name} (${suggestion.strength})`,
    medicineId: asText(suggestion.medicineId) || null,
    // A number without its unit is no dose: the doctor enters it.
    dose: unit && asText(suggestion.dosage),
    doseUnit: unit,
    frequency: frequencies.includes(frequency) ? frequency : '',
    route: ROUTES.has(route) ? route : '',
    duration: DURATIONS.has(duration) ? duration : '',
  };
}
