/*
 * Turns the server's laboratory results into rows for the patient's history. Each row is what
 * `labResultOf` reads, extended with one line of diagnosis and with titled sections of label and
 * value pairs.
 */
import { type LabResult, labResultOf } from '#areas/laboratory/services/labResult';
import { asText, expectList, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { text } from '#core/kit/records';

type Line = [label: string, value: string];

/** A laboratory result in the patient's history, with what was written beside its value. */
export interface HistoryResult extends LabResult {
  /** What it led to, with its codes. */
  diagnosis: string;
  sections: { title: string; lines: Line[] }[];
}

const [label, value, title, code] = [
  text('label', 'testName', 'name'),
  text('value', 'result'),
  text('title', 'category'),
  text('code', 'value'),
];
/**
 * A bare value, such as "Negative", becomes a line with an empty label.
 */
const lineOf = (row: unknown): Line => (isRecord(row) ? [label(row), value(row)] : ['', asText(row)]);

function sectionsOf({ sections, results }: Fields): HistoryResult['sections'] {
  const titled = listOf(sections).map(section => ({
    title: title(section),
    lines: listOf<unknown>(firstOf(section.results, section.items)).map(lineOf),
  }));
  // Sections win over loose `results`, which are read only when there are none. A single result is
  // wrapped as a list of one, under an empty title.
  if (titled.length > 0 || !results) return titled;
  return [{ title: '', lines: (Array.isArray(results) ? results : [results]).map(lineOf) }];
}

function diagnosisOf({ primaryDiagnosis, codes }: Fields): string {
  // `codes` may be one code or a list. "Anaemia" with ["D50", { code: "D64" }] gives "Anaemia
  // (D50, D64)".
  const coded = [codes].flat().map(each => (isRecord(each) ? code(each) : asText(each)));
  const all = coded.filter(Boolean).join(', ');
  return [asText(primaryDiagnosis), all && `(${all})`].filter(Boolean).join(' ');
}

const historyResultOf = (result: Fields): HistoryResult => ({
  ...labResultOf(result),
  diagnosis: diagnosisOf(result),
  sections: sectionsOf(result),
});

export const historyResultsOf = (answer: unknown): HistoryResult[] =>
  expectList(answer, 'labResults').map(historyResultOf);
