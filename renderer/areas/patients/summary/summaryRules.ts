import { asText, isRecord } from '#core/kit/answers';
import type { SeasonalWorkerDetails, SummaryFormat, SummaryOptions } from '../services/patientSummaryService';

/** How much of the record goes into a summary. */
export const SUMMARY_PRESETS = [
  { value: 'minimum', label: 'Minimum', help: 'Allergies, problems and current medicines only.' },
  { value: 'episode', label: 'Current Episode', help: 'Plus results and care from the last 30 days.' },
  { value: 'recent', label: 'Last 12 Months', help: 'Everything from the last 12 months.' },
  {
    value: 'seasonal_worker',
    label: 'Seasonal Worker',
    help: 'Allergies, problems, medicines, immunisations and results, plus scheme, employer and insurer.',
  },
  { value: 'full', label: 'Full', help: 'All sections and history.' },
] as const;

export const presetLabel = (preset: string | undefined): string =>
  SUMMARY_PRESETS.find(({ value }) => value === preset)?.label ?? preset ?? '';

/** Information that only goes into a summary when the clinician decides so, each time anew. */
export const SENSITIVE_CATEGORIES = [
  { value: 'mental_health', label: 'Mental health' },
  { value: 'substance_use', label: 'Substance use' },
  { value: 'hiv_sti', label: 'HIV and sexually transmitted infections' },
  { value: 'reproductive', label: 'Reproductive health' },
  { value: 'gbv', label: 'Gender-based violence' },
  { value: 'genetic', label: 'Genetic information' },
] as const;

export const SEASONAL_WORKER_SCHEMES = [
  { value: 'PALM', label: 'PALM (Australia)' },
  { value: 'RSE', label: 'RSE (New Zealand)' },
  { value: 'other', label: 'Other scheme' },
];

export const NEW_SEASONAL_WORKER: SeasonalWorkerDetails = {
  scheme: 'PALM',
  schemeDetail: '',
  destination: '',
  employer: '',
  predepartureCheckDate: '',
  insurer: '',
  policyNumber: '',
};

export const summaryOptions = (
  preset: string,
  sensitiveCategories: string[],
  seasonalWorker: SeasonalWorkerDetails,
): SummaryOptions => ({
  preset,
  sensitiveCategories,
  ...(preset === 'seasonal_worker' && { seasonalWorker }),
});

export const summaryFileName = (patientLabel: string, format: SummaryFormat): string =>
  `patient-summary-${patientLabel.replace(/[^A-Za-z0-9_]+/g, '_')}.${format === 'pdf' ? 'pdf' : 'json'}`;

export interface SummaryCheck {
  isWarning: boolean;
  message: string;
}

/** What the server wants looked at; it may send sentences or records of them. */
export function summaryChecks(checks: unknown): SummaryCheck[] {
  const list = Array.isArray(checks) ? checks : isRecord(checks) ? Object.values(checks) : [];
  return list
    .map(check => {
      const record = isRecord(check) ? check : {};
      const message = isRecord(check) ? asText(check.message ?? check.text ?? check.label) : asText(check);
      return { message, isWarning: /warn|error|critical/i.test(asText(record.level ?? record.severity)) };
    })
    .filter(({ message }) => message.trim() !== '');
}
