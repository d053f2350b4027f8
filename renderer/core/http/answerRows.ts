import { type Fields, idOf, isRecord } from '#core/kit/answers';

const USUAL = ['items', 'results', 'rows', 'records', 'list', 'entries'];

export const camelCase = (name: string) =>
  name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());

/** The names under which an answer may hold a list of this kind. */
export const namesOfRows = (...names: readonly (string | undefined)[]): string[] => [
  ...new Set([...names.flatMap(name => (name ? [name, camelCase(name)] : [])), ...USUAL]),
];

/** The answer with its list changed, wherever it holds one; undefined when it holds none. */
export function withRows(
  answer: unknown,
  names: readonly string[],
  change: (rows: readonly unknown[]) => readonly unknown[],
): unknown {
  if (Array.isArray(answer)) return change(answer);
  // An invoice has items of its own; what has no identifier only wraps them.
  if (!isRecord(answer) || idOf(answer)) return undefined;
  const inner = withRows(answer.data, names, change);
  if (inner !== undefined) return { ...answer, data: inner };
  const name = names.find(each => Array.isArray(answer[each]));
  return name && { ...answer, [name]: change(answer[name] as unknown[]) };
}

/** The answer with its one record changed: its `data`, or the answer itself. */
export function withRecord(answer: unknown, change: (record: Fields) => Fields): unknown {
  if (!isRecord(answer)) return answer;
  if (!isRecord(answer.data) || idOf(answer)) return change(answer);
  return { ...answer, data: change(answer.data) };
}
