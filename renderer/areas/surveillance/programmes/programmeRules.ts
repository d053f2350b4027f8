/*
 * Keeps the choices, texts and form conversions for programmes and their indicators free of any
 * rendering. A stored record becomes form values through programmeForm or indicatorForm; for
 * indicators, the edited values then become a request body through one of two builders that share
 * their common part. The remaining functions choose, search and describe programmes for display.
 */
import { parseMoment } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import type { SurveillanceIndicator, SurveillanceProgramme } from '../services/surveillanceProgramme';

/**
 * The value is what is stored and compared; the label is only shown.
 */
export interface Choice {
  value: string;
  label: string;
}

export const PROGRAMME_CATEGORIES: readonly Choice[] = [
  { value: 'NCD', label: 'Non-Communicable Diseases (NCD)' },
  { value: 'Communicable', label: 'Communicable Diseases' },
  { value: 'MCH', label: 'Maternal & Child Health (MCH)' },
  { value: 'Injury', label: 'Injury Surveillance' },
  { value: 'Other', label: 'Other / General' },
];
export const PROGRAMME_FREQUENCIES: readonly Choice[] = [
  { value: 'weekly', label: 'Weekly Reporting' },
  { value: 'monthly', label: 'Monthly Reporting' },
];
export const PROGRAMME_STATES: readonly Choice[] = [
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive / Draft' },
];
export const INDICATOR_FREQUENCIES: readonly Choice[] = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
  { value: 'quarterly', label: 'Quarterly' },
];

/**
 * The combined frequency is spelt out here because it is missing from PROGRAMME_FREQUENCIES, yet a
 * stored programme may carry it.
 */
const frequencyText = (frequency: string) =>
  frequency === 'daily_weekly' ? 'Daily + Weekly' : capital(frequency);

/** A stored value that no choice has stays one: else another would show, and be saved. */
export const withStored = (choices: readonly Choice[], stored: string): Choice[] =>
  !stored || choices.some(({ value }) => value === stored)
    ? [...choices]
    : [...choices, { value: stored, label: frequencyText(stored) }];

export const searchProgrammes = (programmes: readonly SurveillanceProgramme[], typed: string) => {
  // Blank input matches every programme. Code and name are joined by a line break so that a match
  // can't run from one into the other: for DEN and Dengue, typing "nd" finds nothing.
  const text = typed.trim().toLowerCase();
  return programmes.filter(({ code, name }) => !text || `${code}\n${name}`.toLowerCase().includes(text));
};

/** The programme that was asked for by its identifier or its code; the first one where it is not there. */
export const firstSelected = (
  programmes: readonly SurveillanceProgramme[],
  asked?: string,
): string | undefined =>
  (programmes.find(({ _id, code }) => asked && (_id === asked || code === asked)) ?? programmes[0])?._id;

/** How often a programme is reported; where it does not say so, how often its indicators are. */
export function reportingText(
  { reportingFrequency }: Pick<SurveillanceProgramme, 'reportingFrequency'>,
  indicators: readonly SurveillanceIndicator[],
): string {
  // An own frequency ends the matter, and the indicators are not looked at.
  if (reportingFrequency) return frequencyText(reportingFrequency);
  // The set drops repeats and keeps first appearance, so weekly, monthly, weekly reads "Weekly +
  // Monthly". Empty frequencies are left out, and with none left a dash is shown.
  const own = new Set(indicators.map(({ frequency }) => frequency).filter(Boolean));
  return [...own].map(capital).join(' + ') || '—';
}

/**
 * Gives '2026-03-05' as "05 Mar 2026", an unreadable value unchanged and an empty one as "N/A".
 */
export function programmeDay(value: string): string {
  const date = parseMoment(value);
  if (!date) return value || 'N/A';
  return date.toLocaleDateString('en-GB', { day: '2-digit', month: 'short', year: 'numeric' });
}

/**
 * The fields behind a choice use || so that an empty stored value also gets the default, while
 * free text uses ?? and may stay empty. The status is lowercased to match the values in
 * PROGRAMME_STATES.
 */
export const programmeForm = (programme?: SurveillanceProgramme) => ({
  name: programme?.name ?? '',
  code: programme?.code ?? '',
  category: programme?.category || 'NCD',
  reportingFrequency: programme?.reportingFrequency || 'weekly',
  status: programme?.status.toLowerCase() || 'active',
  description: programme?.description ?? '',
});
export type ProgrammeForm = ReturnType<typeof programmeForm>;

/**
 * Without an indicator this is the blank form; only the frequency has a default other than empty
 * text.
 */
export const indicatorForm = (indicator?: SurveillanceIndicator) => ({
  name: indicator?.name ?? '',
  code: indicator?.code ?? '',
  unit: indicator?.unit ?? '',
  frequency: indicator?.frequency || 'weekly',
  baseline: indicator?.baseline ?? '',
  numeratorDefinition: indicator?.numeratorDefinition ?? '',
  denominatorDefinition: indicator?.denominatorDefinition ?? '',
});
export type IndicatorForm = ReturnType<typeof indicatorForm>;

/**
 * Code and baseline are left out because the two bodies below treat them differently. An emptied
 * denominator becomes undefined, whereas an emptied numerator is sent as empty text.
 */
const shared = (form: IndicatorForm) => ({
  name: form.name.trim(),
  unit: form.unit.trim(),
  frequency: form.frequency,
  numeratorDefinition: form.numeratorDefinition.trim(),
  denominatorDefinition: form.denominatorDefinition.trim() || undefined,
});

/**
 * Spaces around the code are cut before it is sent, which matters because an edit never sends the
 * code again. An empty baseline means none was given, unlike in an edit, where it becomes '0'.
 */
export const newIndicatorBody = (programId: string, form: IndicatorForm) => ({
  programId,
  ...shared(form),
  code: form.code.trim(),
  baseline: form.baseline.trim() || undefined,
});
/** The code stays: the events of an indicator carry it. */
export const editIndicatorBody = (form: IndicatorForm) => ({
  ...shared(form),
  baseline: form.baseline || '0',
});
