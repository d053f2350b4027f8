import { type Fields, idOf, isRecord, TOTAL_KEYS } from '#core/kit/answers';

const USUAL = ['items', 'results', 'rows', 'records', 'list', 'entries'];

export const camelCase = (name: string) =>
  name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());

/** The names under which an answer may hold a list of this kind. */
export const namesOfRows = (...names: readonly (string | undefined)[]): string[] => [
  ...new Set([...names.flatMap(name => (name ? [name, camelCase(name)] : [])), ...USUAL]),
];

type Change = (rows: readonly unknown[]) => readonly unknown[];

function changedIn(answer: unknown, names: readonly string[], change: Change): unknown {
  if (Array.isArray(answer)) return change(answer);
  // An invoice has items of its own; what has no identifier only wraps them.
  if (!isRecord(answer) || idOf(answer)) return undefined;
  const inner = changedIn(answer.data, names, change);
  if (inner !== undefined) return { ...answer, data: inner };
  const name = names.find(each => Array.isArray(answer[each]));
  return name && { ...answer, [name]: change(answer[name] as unknown[]) };
}

/** The numbers of all rows that the answer tells, with so many more. */
function counted(answer: unknown, more: number): unknown {
  if (!isRecord(answer) || idOf(answer)) return answer;
  const parts = Object.entries(answer).map(([name, part]) => {
    if (['data', 'meta', 'pagination'].includes(name)) return [name, counted(part, more)];
    return [name, TOTAL_KEYS.includes(name) && typeof part === 'number' ? part + more : part];
  });
  return Object.fromEntries(parts);
}

/** The answer with its list changed, wherever it holds one; undefined when it holds none. */
export function withRows(answer: unknown, names: readonly string[], change: Change): unknown {
  let more = 0;
  const changed = changedIn(answer, names, rows => {
    const current = change(rows);
    more = current.length - rows.length;
    return current;
  });
  return more === 0 ? changed : counted(changed, more);
}

/** The answer with its one record changed: its `data`, or the answer itself. */
export function withRecord(answer: unknown, change: (record: Fields) => Fields): unknown {
  if (!isRecord(answer)) return answer;
  if (!isRecord(answer.data) || idOf(answer)) return change(answer);
  return { ...answer, data: change(answer.data) };
}

/**
 * What a clinic that keeps its patients to itself has written or was asked: the server marks it, screens show it, and this device keeps
 * no copy. A department that is confidential is no secret itself.
 */
const isConfidential = (record: unknown): boolean =>
  isRecord(record) && record.confidential === true && Boolean(record.patientId);

/** Whether an answer is such a record. */
export const holdsConfidential = (answer: unknown): boolean =>
  isConfidential(answer) || (isRecord(answer) && isConfidential(answer.data));

export const withoutConfidential = <Row>(rows: readonly Row[]): readonly Row[] =>
  rows.some(isConfidential) ? rows.filter(row => !isConfidential(row)) : rows;
