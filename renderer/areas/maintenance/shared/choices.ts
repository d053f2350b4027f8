import type { MaintenanceSettings } from '../services/maintenanceRecords';

interface Named {
  _id: string;
  name: string;
}

/** Who or what may be chosen, with those that a record has although the list has lost them since. */
export const withKept = (all: readonly Named[], kept: readonly Named[] = []): Named[] => [
  ...all,
  ...kept.filter(({ _id }) => _id !== '' && !all.some(each => each._id === _id)),
];

/** The same for names that stand for themselves, such as trades. */
export const namesWith = (names: readonly string[], kept: string | undefined): string[] =>
  kept && !names.includes(kept) ? [...names, kept] : [...names];

export const toOptions = (records: readonly Named[]) =>
  records.map(({ _id, name }) => ({ value: _id, label: name }));

/** When to use a priority, as the workshop has put it. */
export const priorityHint = (
  settings: MaintenanceSettings | undefined,
  priority: string,
): string | undefined => settings?.priorities.find(({ key }) => key === priority)?.hint;
