import type { Fields } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { humanizeKey } from '../services/clinicWords';

/** An answer that a clinic's field offers. */
export interface ClinicOption<Value extends string | number | boolean = string> {
  value: Value;
  label: string;
  /** Before the label, and searched too: "N" for "Normal". */
  code?: string;
}

export { humanizeKey };

/** The server's lists hold codes or whole options. */
export const toOptionList = (
  list: readonly (string | ClinicOption)[] = [],
  labels: Readonly<Record<string, string>> = {},
): ClinicOption[] =>
  list.map(each =>
    typeof each === 'string'
      ? { value: each, label: Object.hasOwn(labels, each) ? labels[each]! : humanizeKey(each) }
      : each,
  );

export const todayLocalDate = today;

/** Whether a question is for this sex; one that names none is for everybody. */
export const appliesToSex = ({ sexes }: { sexes?: readonly string[] }, sex: string): boolean =>
  sexes?.includes(sex) ?? true;

export function sexesForCode(code: unknown): string[] {
  if (code === 'M') return ['male'];
  return code === 'F' ? ['female'] : ['male', 'female'];
}

/** Exactly these fields; one that is missing becomes null, which clears it on the server. */
export const pickFields = <const Name extends string>(
  record: Fields,
  names: readonly Name[],
): Record<Name, unknown> =>
  Object.fromEntries(names.map(name => [name, record[name] ?? null])) as Record<Name, unknown>;
