import { countedIn, plural } from '#areas/pharmacy/services/countedUnits';
import type { FormularyGate, FormularyStanding } from '#areas/pharmacy/services/formularyGate';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import type { PrescribingWarning } from '#areas/pharmacy/services/medicationOrdersService';
import {
  formatMedicineName,
  splitDrugStrength,
  withoutBrackets,
} from '#areas/pharmacy/services/medicineNames';
import { MEDICATION_FREQUENCIES, MEDICATION_ROUTES } from '#areas/pharmacy/vocabulary';
import { type MedicineFacts, medicineFactsOf } from '#core/clinical/medicineFacts';
import { asNumber } from '#core/kit/answers';
import { formatDay, hospitalDay } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import type { VisitLink } from '../shared/orderTypes';
import { isOnceAWeek } from './doseWarnings';
import { impossibleDose } from './singleDose';

/** One medicine while it is prescribed. Numbers are texts as typed; empty means not given. */
export interface PrescriptionDraft {
  /** The name, with the strength in brackets where it was picked: "Amoxicillin (500 mg)". */
  drug: string;
  brand: string;
  dosageForm: string;
  drugClass: string;
  medicineId: string | null;
  route: string;
  dose: string;
  doseUnit: string;
  frequency: string;
  /** How often, in words, where no code says it. */
  customFrequency: string;
  /** Whole days; empty for one that goes on until somebody ends it. */
  duration: string;
  /** Empty until somebody chooses it: then it is the day on which the medicine is prescribed. */
  startDate: string;
  instructions: string;
  quantityToDispense: string;
  quantityUnit: string;
  fhirPriority: string;
  /** Somebody chose the priority; until then it follows the frequency. */
  isPriorityChosen?: boolean;
  numberOfRepeatsAllowed: string;
  /** Null where the pharmacy has none, left out while it is looked up. */
  unitPrice?: number | null;
  rxFormulary: FormularyStanding | null;
  hasFormulary: boolean;
  approvalReason: string;
  /** What speaks against it, and why it is given all the same. */
  warnings: PrescribingWarning[];
  /** False where the server could not look for allergies and interactions. */
  isChecked: boolean;
  overrideReason: string;
}

export interface PrescriptionLine {
  /** Names the line on this screen. */
  id: string;
  data: PrescriptionDraft;
}

export const emptyDraft = (): PrescriptionDraft => ({
  drug: '',
  brand: '',
  dosageForm: '',
  drugClass: '',
  medicineId: null,
  route: '',
  dose: '',
  doseUnit: '',
  frequency: '',
  customFrequency: '',
  duration: '',
  startDate: '',
  instructions: '',
  quantityToDispense: '',
  quantityUnit: 'tablets',
  fhirPriority: 'routine',
  numberOfRepeatsAllowed: '',
  unitPrice: null,
  rxFormulary: null,
  hasFormulary: false,
  approvalReason: '',
  warnings: [],
  isChecked: false,
  overrideReason: '',
});

const ROUTES = new Set<string>(MEDICATION_ROUTES.map(({ value }) => value));
const ROUTE_ALIASES = new Map(
  Object.entries({
    iv: 'intravenous',
    im: 'intramuscular',
    sc: 'subcutaneous',
    subcut: 'subcutaneous',
    inhaled: 'inhalation',
    po: 'oral',
    transdermal: 'other',
    patch: 'other',
  }),
);

/** The route as every server knows it; what nobody knows is "other". */
export function normaliseRoute(route: string): string {
  const word = route.trim().toLowerCase();
  if (!word) return 'oral';
  return ROUTES.has(word) ? word : (ROUTE_ALIASES.get(word) ?? 'other');
}

const FREQUENCIES = new Set<string>(MEDICATION_FREQUENCIES.map(({ value }) => value));

/** What stands in the form when a medicine that the patient has is changed. A dose without its unit is none. */
export function draftOfOrder(
  order: MedicationOrder,
): Partial<PrescriptionDraft> & Pick<PrescriptionDraft, 'drug' | 'medicineId'> {
  const { medicationName, strength, dosage, dosageUnit, frequency, route } = order;
  const isCoded = FREQUENCIES.has(frequency);
  return {
    drug: strength && !medicationName.includes(strength) ? `${medicationName} (${strength})` : medicationName,
    medicineId: order.medicineId || null,
    dosageForm: order.form,
    ...(dosageUnit ? { dose: dosage, doseUnit: dosageUnit } : doseInStrength(dosage)),
    frequency: frequency && !isCoded ? 'custom' : frequency,
    customFrequency: isCoded ? '' : frequency,
    route: route && normaliseRoute(route),
    instructions: order.instructions,
  };
}

/** A strength that is one amount, such as "500 mg", as the usual dose that can be chosen. A percentage is none. */
export function doseInStrength(strength: string): { dose: string; doseUnit: string } | undefined {
  const [, dose = '', doseUnit = ''] = /^\s*(\d+(?:\.\d+)?)\s*([a-z]+)\s*$/i.exec(strength) ?? [];
  return dose && doseUnit ? { dose, doseUnit } : undefined;
}

/** The frequency, and the priority that goes with it while nobody has chosen one: a dose at once can't wait a day. */
export function withFrequency(
  { isPriorityChosen, fhirPriority }: Pick<PrescriptionDraft, 'isPriorityChosen' | 'fhirPriority'>,
  frequency: string,
): Partial<PrescriptionDraft> {
  const priority = frequency === 'stat' ? 'stat' : 'routine';
  return { frequency, fhirPriority: isPriorityChosen ? fhirPriority : priority };
}

/** What a picked medicine is counted in, as the pharmacy does; where its form is not known, by its name, dose and route. */
export function quantityUnitOf(dosageForm: string, { drug = '', doseUnit = '', route = '' } = {}): string {
  const swallowed = /\bml\b/i.test(drug) ? 'liquid' : 'tablet';
  const form = dosageForm || (['', 'oral'].includes(route) ? swallowed : '');
  return plural(countedIn(dosageForm ? '' : doseUnit, form, route));
}

const WEEKDAY = /monday|tuesday|wednesday|thursday|friday|saturday|sunday/i;
const whole = (text: string) => /^\d+$/.test(text.trim()) && Number(text) > 0;

export type DraftProblems = Partial<Record<keyof PrescriptionDraft, string>>;

const reasonWanted = ({ drug, rxFormulary }: PrescriptionDraft): string =>
  rxFormulary?.formularyStatus === 'restricted'
    ? `${drug} is restricted — enter a clinical justification for the approval request.`
    : `${drug} is not on the facility formulary — enter a reason for the request.`;

/** What is missing or wrong before a medicine may stand on the prescription. */
export function checkDraft(draft: PrescriptionDraft, gate: FormularyGate | null): DraftProblems {
  const { customFrequency, duration, quantityToDispense, numberOfRepeatsAllowed } = draft;
  const isCustom = draft.frequency === 'custom';
  const isDangerous = draft.warnings.some(({ severity }) => severity === 'critical');
  const problems: DraftProblems = {
    drug: draft.drug.trim() ? '' : 'Choose a medicine',
    route: draft.route ? '' : 'Please select a route before adding the prescription.',
    dose: (typedNumber(draft.dose) ?? 0) > 0 ? impossibleDose(draft) : 'Enter the dose as a number',
    doseUnit: draft.doseUnit ? '' : 'Choose a unit',
    frequency: draft.frequency ? '' : 'Please select a frequency before adding the prescription.',
    customFrequency: !isCustom
      ? ''
      : !customFrequency.trim()
        ? 'Say how often'
        : (/week/i.test(customFrequency) || isOnceAWeek(draft)) && !WEEKDAY.test(customFrequency)
          ? 'Name the day: "once a week, on Monday"'
          : '',
    duration: !duration.trim() || whole(duration) ? '' : 'Whole days, or empty while it goes on',
    quantityToDispense:
      !quantityToDispense.trim() || (asNumber(quantityToDispense) ?? 0) > 0 ? '' : 'A number above 0',
    numberOfRepeatsAllowed:
      !numberOfRepeatsAllowed.trim() || /^\d+$/.test(numberOfRepeatsAllowed.trim()) ? '' : 'A whole number',
    approvalReason: gate?.kind === 'approval' && !draft.approvalReason.trim() ? reasonWanted(draft) : '',
    overrideReason:
      isDangerous && !draft.overrideReason.trim() ? 'Say why it is given anyway, or choose another' : '',
  };
  return Object.fromEntries(Object.entries(problems).filter(([, text]) => text));
}

/** Whether somebody began to write a medicine. */
export const isStarted = (draft: PrescriptionDraft): boolean =>
  [draft.drug, draft.dose, draft.frequency, draft.duration, draft.instructions].some(
    text => text.trim() !== '',
  );

/** "1,5" is 1.5 for everybody who reads it. */
const doseText = ({ dose }: PrescriptionDraft) => String(typedNumber(dose) ?? dose.trim());

/** The line as the nurse will read it. */
export function draftFacts(draft: PrescriptionDraft): MedicineFacts {
  const { name, strength } = splitDrugStrength(draft.drug);
  const facts = medicineFactsOf({
    ...draft,
    name: name || undefined,
    strength,
    form: draft.dosageForm,
    brandName: draft.brand,
    dosage: doseText(draft),
    dosageUnit: draft.doseUnit,
    duration: draft.duration,
  });
  const isLater = draft.startDate !== '' && draft.startDate !== hospitalDay();
  return {
    ...facts,
    duration: [facts.duration, isLater && `from ${formatDay(draft.startDate)}`].filter(Boolean).join(' '),
    ...(draft.frequency === 'custom' && { frequency: draft.customFrequency.trim() || undefined }),
  };
}

export const medicineOf = (draft: PrescriptionDraft): string =>
  formatMedicineName(draft.drug, draft.dose, draft.doseUnit);

/** The reason for a medicine that nobody could approve goes to the pharmacist with the instructions. */
export function appendRestrictionNote(
  instructions: string | undefined,
  reason: string,
  facility: string | null | undefined,
): string | undefined {
  if (!reason.trim()) return instructions || undefined;
  const note = `Restricted by ${facility || 'the facility'}. Reason: ${reason.trim()}`;
  return instructions ? `${instructions}\n${note}` : note;
}

const numberIn = (text: string) => (text.trim() === '' ? undefined : asNumber(text));

/** An order as the server takes it; what was not given is left out. */
export function toMedicationOrderBody(
  draft: PrescriptionDraft,
  patientId: string,
  visit?: VisitLink,
): Record<string, unknown> {
  const { overrideReason, warnings } = draft;
  const reason = overrideReason.trim() || undefined;
  const isAllergy = ({ kind }: PrescribingWarning) => kind === 'allergy';
  const duration = numberIn(draft.duration);
  const custom = draft.frequency === 'custom' ? draft.customFrequency.trim() : '';
  const instructions = [custom, draft.instructions.trim()].filter(Boolean).join('. ');
  const body = {
    patientId,
    medicationName: withoutBrackets(draft.drug),
    medicineId: draft.medicineId || undefined,
    dosage: doseText(draft),
    dosageUnit: draft.doseUnit,
    route: normaliseRoute(draft.route),
    frequency: draft.frequency,
    startDate: draft.startDate || hospitalDay(),
    duration,
    durationUnit: duration === undefined ? undefined : 'days',
    instructions: instructions || undefined,
    quantityToDispense: numberIn(draft.quantityToDispense),
    quantityUnit: draft.quantityToDispense.trim() ? draft.quantityUnit || undefined : undefined,
    fhirPriority: draft.fhirPriority || 'routine',
    numberOfRepeatsAllowed: numberIn(draft.numberOfRepeatsAllowed),
    allergyOverrideReason: warnings.some(isAllergy) ? reason : undefined,
    interactionOverrideReason: warnings.every(isAllergy) ? undefined : reason,
    ...visit,
  };
  return Object.fromEntries(Object.entries(body).filter(([, value]) => value !== undefined));
}

interface Collected {
  error: string;
  items: PrescriptionLine[];
}

/** All that is to be prescribed: the queue, or the one medicine that was written and not added. */
export function collectPrescriptions(
  queue: readonly PrescriptionLine[],
  draft: PrescriptionDraft,
  gate: FormularyGate | null = null,
): Collected {
  const wrong = (error: string): Collected => ({ error, items: [] });
  if (!isStarted(draft)) return { error: '', items: [...queue] };
  const drug = draft.drug.trim();
  if (queue.length > 0) {
    const what = drug || 'A medicine';
    return wrong(
      `${what} is still in the medication form — click "Add In Rx" to include it, or clear it, before saving the visit.`,
    );
  }
  if (!drug)
    return wrong('Enter the medicine name, or clear the medication fields, before saving the visit.');
  if (!draft.frequency) return wrong(`Select a frequency for ${drug}, or clear the medication fields.`);
  if (!draft.route) return wrong(`Select a route for ${drug}, or clear the medication fields.`);
  const [problem] = Object.values(checkDraft(draft, gate));
  if (problem) return wrong(problem.startsWith(drug) ? problem : `${drug}: ${problem}`);
  return { error: '', items: [{ id: 'form', data: draft }] };
}
