/*
 * Carries a vaccine dose into an editable form, checks it, and turns it back into fields for the
 * server. `doseForm` or `NEW_DOSE` fills the form, `checkDose` returns messages by field name (an
 * empty object when all is well), and the three builders make the fields. The builders check
 * nothing themselves, so `checkDose` has to pass first; otherwise an empty age would go out as ''.
 */
import type { Fields } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import { formatAgeInDays } from '../../services/doseStatus';
import type { FacilityScheduleDose, VaccineStockItem } from '../../services/immunizationService';

/**
 * The bound itself is allowed: 6570 passes and 6571 is refused, for the due age and for the last
 * day alike.
 */
export const OLDEST_DAYS = 6570;
const MOST_DOSES = 50;
const MOST_HOURS = 720;

export const ownAge = (age: unknown): string => formatAgeInDays(age).toLowerCase();

export interface DoseForm {
  vaccineName: string;
  doseNumber: string;
  route: string;
  site: string;
  ageInDays: number | '';
  ageRangeMaxDays: number | '';
  /** Empty where the nurse types the lot. */
  stockDrugCode: string;
  dosesPerUnit: number | '';
  openVialHours: number | '';
  isMandatory: boolean;
  notes: string;
  vaccineCode: string;
}

/**
 * Missing ages and hours become '', but missing doses per unit become 1. `vaccineCode` starts
 * empty even for a stored dose; only `newVaccineOf` sends it.
 */
export const doseForm = (dose: FacilityScheduleDose): DoseForm => ({
  vaccineName: dose.vaccineName,
  doseNumber: dose.doseNumber,
  route: dose.route,
  site: dose.site,
  ageInDays: dose.ageInDays ?? '',
  ageRangeMaxDays: dose.ageRangeMaxDays ?? '',
  stockDrugCode: dose.stockDrugCode,
  dosesPerUnit: dose.dosesPerUnit ?? 1,
  openVialHours: dose.openVialHours ?? '',
  isMandatory: dose.isMandatory,
  notes: dose.notes,
  vaccineCode: '',
});

export const NEW_DOSE: DoseForm = {
  vaccineName: '',
  doseNumber: '1st dose',
  route: '',
  site: '',
  ageInDays: '',
  ageRangeMaxDays: '',
  stockDrugCode: '',
  dosesPerUnit: 1,
  openVialHours: '',
  isMandatory: true,
  notes: '',
  vaccineCode: '',
};

const isWhole = (value: number | '', from: number, to: number): value is number =>
  value !== '' && Number.isInteger(value) && value >= from && value <= to;

/** What is wrong; `last` is the last day that the schedule itself allows. */
export function checkDose(form: DoseForm, isOwn: boolean, last?: number, isNew = false): Problems<DoseForm> {
  const { ageInDays, ageRangeMaxDays, stockDrugCode, dosesPerUnit, openVialHours } = form;
  // For an own dose the limit is the one being edited in the same form, otherwise the one handed
  // in. '' means that there is no limit.
  const latest = isOwn ? ageRangeMaxDays : (last ?? '');
  // Lateness is judged only for a valid age, so 6571 gets the whole-number message and not both.
  // With a limit of 730, 730 is still in time and 731 is late.
  const isLate = isWhole(ageInDays, 0, OLDEST_DAYS) && latest !== '' && ageInDays > latest;
  // A check that passes spreads nothing, and a later message replaces an earlier one for the same
  // field. A new own dose due at day 10 with a last day of 3.5 is therefore told to enter a whole
  // number, not that the day is too early.
  return {
    ...(isOwn && !form.vaccineName.trim() && { vaccineName: 'Which vaccine?' }),
    ...(isOwn && !form.doseNumber.trim() && { doseNumber: 'Which dose?' }),
    ...(!isWhole(ageInDays, 0, OLDEST_DAYS) && { ageInDays: 'Enter a whole number of days.' }),
    ...(isLate && isNew && { ageRangeMaxDays: 'Must be on or after the due age.' }),
    ...(isLate &&
      !isNew && {
        ageInDays: `Too late — this dose can only be given up to ${ownAge(latest)}.`,
      }),
    ...(isOwn &&
      ageRangeMaxDays !== '' &&
      !isWhole(ageRangeMaxDays, 0, OLDEST_DAYS) && { ageRangeMaxDays: 'Enter a whole number of days.' }),
    ...(stockDrugCode && !isWhole(dosesPerUnit, 1, MOST_DOSES) && { dosesPerUnit: 'Enter 1 to 50.' }),
    ...(stockDrugCode &&
      openVialHours !== '' &&
      !isWhole(openVialHours, 1, MOST_HOURS) && {
        openVialHours: 'Enter 1 to 720 hours, or leave empty.',
      }),
  };
}

/** What the facility has decided about a dose. Whatever equals the default follows it from then on. */
export const settingOf = (form: DoseForm, dose: FacilityScheduleDose): Fields => ({
  isMandatory: form.isMandatory,
  stockDrugCode: form.stockDrugCode || null,
  ...(form.stockDrugCode && {
    dosesPerUnit: form.dosesPerUnit,
    openVialHours: form.openVialHours === '' ? null : form.openVialHours,
  }),
  notes: form.notes.trim() || null,
  ...(dose.source !== 'hospital' && {
    ageInDaysOverride: form.ageInDays === dose.defaultAgeInDays ? null : form.ageInDays,
  }),
});

/**
 * Drops texts that are empty after trimming: a route of " IM " and a blank site leave only the
 * route "IM". Leaving out does not clear anything, which is why `vaccineOf` adds null itself for a
 * route or site that was emptied.
 */
const filled = (texts: Record<string, string>): Fields =>
  Object.fromEntries(
    Object.entries(texts)
      .map(([name, text]) => [name, text.trim()])
      .filter(([, text]) => text),
  );

/** A dose of the hospital's own; what was emptied goes on the server too. */
export const vaccineOf = (form: DoseForm, dose: FacilityScheduleDose): Fields => ({
  vaccineName: form.vaccineName.trim(),
  doseNumber: form.doseNumber.trim(),
  ageInDays: form.ageInDays,
  ageRangeMaxDays: form.ageRangeMaxDays === '' ? null : form.ageRangeMaxDays,
  ...(dose.route && !form.route.trim() && { route: null }),
  ...(dose.site && !form.site.trim() && { site: null }),
  ...filled({ route: form.route, site: form.site }),
});

/**
 * An empty last day is left out here, whereas `vaccineOf` sends null for it. `isMandatory` goes
 * along too; for a stored dose it travels with `settingOf`.
 */
export const newVaccineOf = (form: DoseForm): Fields => ({
  vaccineName: form.vaccineName.trim(),
  doseNumber: form.doseNumber.trim(),
  ageInDays: form.ageInDays,
  ...(form.ageRangeMaxDays !== '' && { ageRangeMaxDays: form.ageRangeMaxDays }),
  ...filled({ route: form.route, site: form.site, vaccineCode: form.vaccineCode }),
  isMandatory: form.isMandatory,
});

/** "Pentavalent vaccine 10 doses — 3 vials usable" */
export function stockOption({ drugName, strength, usableQuantity = 0, unit }: VaccineStockItem): string {
  const word = unit || 'unit';
  // 3 of "vial" gives "vials", while "doses" already ends in s and stays as it is, even for 1.
  const units = usableQuantity === 1 || word.endsWith('s') ? word : `${word}s`;
  return `${[drugName, strength].filter(Boolean).join(' ')} — ${usableQuantity} ${units} usable`;
}

/** Open vials in days where it is two or more. */
export const hoursText = (hours: number): string =>
  hours >= 48 ? `${Math.round(hours / 24)} days` : `${hours} hours`;
