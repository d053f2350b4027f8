import type { Fields } from '#core/kit/answers';
import { clinicForms } from './forms/clinicForms';
import { communicableForms } from './forms/communicableForms';
import { eyeForms } from './forms/eyeForms';
import type { GovernmentFormDefinition } from './forms/formParts';
import { inpatientForms } from './forms/inpatientForms';
import { protectionForms } from './forms/protectionForms';
import { registerForms } from './forms/registerForms';
import { tallyForms } from './forms/tallyForms';

export type { GovernmentFormDefinition } from './forms/formParts';

/** The returns that a facility owes the national health department, in the order in which it lists them. */
export const GOVERNMENT_REPORT_FORMS: readonly GovernmentFormDefinition[] = [
  tallyForms.emergency,
  tallyForms.children,
  inpatientForms.admissions,
  tallyForms.adults,
  registerForms.tuberculosis,
  registerForms.cancer,
  inpatientForms.statistics,
  inpatientForms.tally,
  inpatientForms.hospital,
  registerForms.deaths,
  clinicForms.consultations,
  clinicForms.sexuallyTransmitted,
  clinicForms.pharmacy,
  clinicForms.hivTally,
  clinicForms.hivMonthly,
  communicableForms.malaria,
  communicableForms.immunisation,
  communicableForms.tuberculosisNational,
  communicableForms.leprosy,
  protectionForms.violence,
  protectionForms.blood,
  protectionForms.maternal,
  eyeForms.quarterly,
  eyeForms.annual,
  protectionForms.familySupport,
];

export const governmentFormOf = (id: string): GovernmentFormDefinition | undefined =>
  GOVERNMENT_REPORT_FORMS.find(form => form.id === id);

/** What people call a page when they choose it: its part of the title. */
export function pageName(form: GovernmentFormDefinition, index: number): string {
  const { subtitle, title } = form.pages[index]!;
  if (subtitle) return subtitle.replace(/^Page \d+ — /, '');
  return title?.replace(`${form.title} — `, '') ?? form.label;
}

/** How the file of some pages is called; `chosen` holds their indexes. */
export function printFileName(
  form: GovernmentFormDefinition,
  { start, end }: { start: string; end: string },
  chosen: readonly number[],
): string {
  const pages =
    chosen.length === form.pages.length ? 'all-pages' : `pages-${chosen.map(index => index + 1).join('-')}`;
  return `${form.label}-${start}-to-${end}-${pages}.pdf`;
}

/** An answer with what the form works out of it. */
export const preparedAnswer = (
  form: GovernmentFormDefinition,
  answer: Fields | null | undefined,
  startDate: string,
  endDate: string,
): Fields => form.prepare?.(answer ?? {}, startDate, endDate) ?? answer ?? {};
