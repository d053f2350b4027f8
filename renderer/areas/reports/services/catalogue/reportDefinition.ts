import type { Fields } from '#core/kit/answers';

export type ReportGroup = 'core' | 'finance' | 'dept' | 'compliance';

export interface ReportColumn {
  /** The field of a row. */
  key: string;
  label: string;
  /** Text when left out. */
  type?: 'date' | 'number' | 'currency' | 'boolean';
}

/** First and last day, "YYYY-MM-DD". */
export interface ReportRange {
  startDate?: string;
  endDate?: string;
}

/** The national form that a report fills, with a tab for each of its pages. */
export interface GovernmentFormBinding {
  id: string;
  title: string;
  pages: number;
  pageLabels: readonly string[];
  fetcher: (range: ReportRange) => Promise<unknown>;
  /** Which part of the answer stands on which page. */
  govPages?: (data: unknown) => readonly unknown[];
}

export interface ReportOption {
  /** The parameter that the choice is sent as. */
  param: string;
  label: string;
  loadChoices?: () => Promise<readonly { value: string; label: string }[]>;
}

/** One report of the catalogue. */
export interface ReportDefinition {
  /** By which loaders, views and servers know it. */
  id: string;
  title: string;
  desc?: string;
  cat: ReportGroup;
  /** One of `REPORT_DEPARTMENTS`. */
  dept?: string;
  /** Offered only there. */
  country?: string;
  /** Offered only where the facility has it. */
  feature?: string;
  disabled?: boolean;
  frequency?: string;
  columns: readonly ReportColumn[];
  option?: ReportOption;
  governmentForm?: GovernmentFormBinding;
  /** Names people whose illness is nobody else's business: its server says who may read it. */
  confidential?: boolean;
}

export type ReportRow = Fields;

export const column = (key: string, label: string, more: Partial<ReportColumn> = {}): ReportColumn => ({
  key,
  label,
  ...more,
});
export const dateColumn = (key: string, label: string): ReportColumn => column(key, label, { type: 'date' });
export const numberColumn = (key: string, label: string): ReportColumn =>
  column(key, label, { type: 'number' });
export const moneyColumn = (key: string, label: string): ReportColumn =>
  column(key, label, { type: 'currency' });

export const PATIENT: readonly ReportColumn[] = [column('patient', 'Patient'), column('mrn', 'MRN')];

/** Several reports of one group; each row is id, title, frequency, what it tells, its columns, and more. */
export type ReportLine = readonly [
  id: string,
  title: string,
  frequency: string,
  desc: string,
  columns: readonly ReportColumn[],
  more?: Partial<ReportDefinition>,
];

export const reportsOf = (cat: ReportGroup, dept: string | undefined, lines: readonly ReportLine[]) =>
  lines.map(
    ([id, title, frequency, desc, columns, more]): ReportDefinition => ({
      id,
      title,
      desc,
      cat,
      frequency,
      columns,
      ...(dept && { dept }),
      ...more,
    }),
  );
