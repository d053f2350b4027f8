import type { Fields } from '#core/kit/answers';
import type { GovernmentFormId } from '../../services/governmentReportsService';

/** A figure of the whole return. */
export interface FormFigure {
  label: string;
  /** Where it stands in the answer: "totalVisits", "totals.male". */
  of: string;
  /** How it is written; a plain count when left out. */
  as?: 'whole' | 'decimal' | 'days' | 'percent' | 'rate';
  /** Coloured once there are any: deaths, positive tests. */
  grave?: boolean;
}

export interface FormColumn {
  label: string;
  /** The first of these fields that is filled; none for the column that numbers the rows. */
  of: readonly string[];
  isCount?: boolean;
  /** With one decimal, 0 where there is none. */
  isDecimal?: boolean;
  /** Stands where the field is empty. */
  missing?: string;
}

export interface FormTable {
  /** The field of the answer that holds the rows. */
  list?: string;
  /** Without any, the columns are the fields of the first row. */
  columns?: readonly FormColumn[];
  /** Rows that stand there whatever came: one a figure. */
  figures?: readonly FormFigure[];
  /** Said in place of rows. Where it is left out, the headings stand alone. */
  empty?: string;
  /** The last row: where each figure after the first column stands; '' for a dash. */
  total?: readonly string[];
}

/** A table on the screen. */
export interface FormCard extends FormTable {
  title: string;
  subtitle?: string;
  /** Shares its line with the next one where there is room. */
  beside?: boolean;
  /** Said above the rows, where something about them has to be known. */
  note?: (answer: Fields) => string;
}

/** A table on paper. */
export interface FormSection extends FormTable {
  title?: string;
}

/** A page on paper: each can go out alone. */
export interface FormPage {
  /** The form's own title when left out. */
  title?: string;
  subtitle?: string;
  sections: readonly FormSection[];
  /** One line under the tables. */
  figures?: readonly FormFigure[];
}

/**
 * A return to the national health department. Screen and paper say some things differently, and some lists are only
 * on one of them: that is how the department wants its paper.
 */
export interface GovernmentFormDefinition {
  id: GovernmentFormId;
  /** Its name in the list, and how its files begin: nothing in it that a file name can't hold. */
  label: string;
  frequency: 'month' | 'quarter' | 'year';
  /** On every page that has no title of its own. */
  title: string;
  tiles: readonly FormFigure[];
  tabs?: readonly string[];
  /** The cards of each tab; of a form without tabs, the only ones. */
  cards: readonly (readonly FormCard[])[];
  pages: readonly FormPage[];
  /** Adds what has to be worked out before it is drawn. */
  prepare?: (answer: Fields, startDate: string, endDate: string) => Fields;
}

export const figure = (label: string, of: string, as?: FormFigure['as']): FormFigure => ({ label, of, as });
export const graveFigure = (label: string, of: string): FormFigure => ({ label, of, grave: true });

export const text = (label: string, ...of: string[]): FormColumn => ({ label, of });
export const count = (label: string, of: string): FormColumn => ({ label, of: [of], isCount: true });
export const rank: FormColumn = { label: '#', of: [] };
/** A code that nobody gave reads "N/A" on some returns and stays blank on the others. */
export const codeOrNone = (label: string): FormColumn => ({ label, of: ['icdCode'], missing: 'N/A' });

export const ageGender: readonly FormColumn[] = [
  text('Age Group', 'ageGroup'),
  count('Male', 'male'),
  count('Female', 'female'),
  count('Total', 'total'),
];

export const topDiagnoses = (codeLabel = 'ICD Code'): readonly FormColumn[] => [
  rank,
  text('Diagnosis', 'diagnosis'),
  codeOrNone(codeLabel),
  count('Count', 'count'),
];

/** What the national returns print of a diagnosis. */
export const diagnosisCodes: readonly FormColumn[] = [
  text('Diagnosis', 'diagnosisText', 'diagnosis'),
  text('ICD Code', 'icdCode'),
  count('Count', 'count'),
];

/** How many there are of each kind. */
export const counts = (label: string, of: string, missing?: string): readonly FormColumn[] => [
  { label, of: [of], missing },
  count('Count', 'count'),
];

export const cases = (label: string, of: string): readonly FormColumn[] => [
  text(label, of),
  count('Cases', 'cases'),
];
