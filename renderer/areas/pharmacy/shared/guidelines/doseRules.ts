import { asNumber, asText, type Fields } from '#core/kit/answers';
import { readFilledRows } from '#core/kit/csvRows';
import type { TreatmentGuidelineRow } from '../../services/medicineIndicationsService';

type GuidelineField =
  | 'genericName'
  | 'icdCode'
  | 'line'
  | 'minAgeYears'
  | 'maxAgeYears'
  | 'dose'
  | 'doseUnit'
  | 'dosePerKg'
  | 'maxDose'
  | 'frequency'
  | 'route'
  | 'durationDays'
  | 'source'
  | 'notes';

interface GuidelineColumn {
  field: GuidelineField;
  label: string;
  required?: true;
  /** Other headings that name the same column. */
  also: readonly string[];
}

const column = (field: GuidelineField, label: string, ...also: string[]): GuidelineColumn => ({
  field,
  label,
  also,
});

/** The columns of a guideline sheet, in the order of its template. */
export const TREATMENT_GUIDELINE_COLUMNS: readonly GuidelineColumn[] = [
  {
    ...column(
      'genericName',
      'Medicine (generic name)',
      ...['medicine', 'generic name', 'genericname', 'medicine name', 'drug'],
    ),
    required: true,
  },
  {
    ...column('icdCode', 'ICD-10 code', ...['icd-10', 'icd10', 'icd10 code', 'icd code', 'icd', 'icdcode']),
    required: true,
  },
  column('line', 'Line', 'line of therapy'),
  column('minAgeYears', 'Min age (years)', 'min age', 'minimum age', 'minageyears'),
  column('maxAgeYears', 'Max age (years)', 'max age', 'maximum age', 'maxageyears'),
  column('dose', 'Dose', 'fixed dose'),
  column('doseUnit', 'Dose unit', 'unit', 'doseunit'),
  column('dosePerKg', 'Dose per kg', 'mg/kg', 'dose/kg', 'doseperkg'),
  column('maxDose', 'Max dose', 'maximum dose', 'maxdose'),
  column('frequency', 'Frequency'),
  column('route', 'Route'),
  column('durationDays', 'Duration (days)', 'duration', 'days', 'durationdays'),
  column('source', 'Source'),
  column('notes', 'Notes', 'note'),
];

export const GUIDELINE_FREQUENCY_LABELS: Readonly<Record<string, string>> = {
  once_daily: 'Once daily',
  twice_daily: 'Twice daily',
  three_times_daily: 'Three times daily',
  four_times_daily: 'Four times daily',
  every_4_hours: 'Every 4 hours',
  every_6_hours: 'Every 6 hours',
  every_8_hours: 'Every 8 hours',
  every_12_hours: 'Every 12 hours',
  prn: 'As needed (PRN)',
  stat: 'Immediately (STAT)',
};

export const GUIDELINE_ROUTES: readonly string[] =
  'oral intravenous intramuscular subcutaneous topical inhalation sublingual rectal other'.split(' ');

export const GUIDELINE_DOSE_UNITS: readonly string[] = ['mg', 'g', 'mcg', 'ml', 'IU'];

const headingOf = (text: string) => text.trim().toLowerCase().replace(/\s+/g, ' ');

export interface GuidelineSheet {
  rows: Fields[];
  /** Why the file can't be imported; empty when it can. */
  error: string;
}

const refused = (error: string): GuidelineSheet => ({ rows: [], error });

/** Reads a guideline sheet; the values stay texts, which the server checks. */
export function parseTreatmentGuidelineCsv(text: string): GuidelineSheet {
  const [header, ...lines] = readFilledRows(text);
  if (!header) return refused('The file is empty.');
  const fields = header.map(
    cell =>
      TREATMENT_GUIDELINE_COLUMNS.find(
        ({ label, also }) => headingOf(label) === headingOf(cell) || also.includes(headingOf(cell)),
      )?.field,
  );
  const missing = TREATMENT_GUIDELINE_COLUMNS.filter(each => each.required && !fields.includes(each.field));
  if (missing.length > 0) {
    const labels = missing.map(({ label }) => label).join(' and ');
    return refused(`The file has no column for ${labels}. Use the template's column names.`);
  }
  if (lines.length === 0) return refused('The file has no rows under the column names.');
  const rows = lines.map(cells => {
    const row: Fields = {};
    fields.forEach((field, at) => {
      if (field) row[field] = (cells[at] ?? '').trim();
    });
    return row;
  });
  return { rows, error: '' };
}

export const treatmentGuidelineTemplateCsv = (): string =>
  `${TREATMENT_GUIDELINE_COLUMNS.map(({ label }) => label).join(',')}\n`;

/** A stored number as people write it: 5 for "5.0"; empty where there is none. */
export const plainNumber = (value: unknown): string => {
  const number = asNumber(value);
  return number === undefined ? asText(value) : String(number);
};

type Row = Pick<
  TreatmentGuidelineRow,
  'minAgeYears' | 'maxAgeYears' | 'dose' | 'doseUnit' | 'dosePerKg' | 'maxDose'
>;

export function formatAgeRange({ minAgeYears, maxAgeYears }: Row): string {
  const [min, max] = [plainNumber(minAgeYears), plainNumber(maxAgeYears)];
  if (min && max) return `${min} to ${max} y`;
  if (min) return `${min} y and over`;
  return max ? `Under ${max} y` : 'Any age';
}

export function formatGuidelineDose(row: Row): string {
  const [fixed, perKg, most] = [row.dose, row.dosePerKg, row.maxDose].map(plainNumber);
  const unit = row.doseUnit ?? '';
  const withUnit = (amount = '') => `${amount} ${unit}`.trim();
  if (!perKg) return fixed ? withUnit(fixed) : 'Doctor decides';
  return `${withUnit(perKg)}/kg${most ? ` (max ${withUnit(most)})` : ''}${fixed ? `, or ${withUnit(fixed)}` : ''}`;
}

export const formatGuidelineFrequency = (code: unknown): string => {
  const text = asText(code);
  return (Object.hasOwn(GUIDELINE_FREQUENCY_LABELS, text) && GUIDELINE_FREQUENCY_LABELS[text]) || text || '—';
};
