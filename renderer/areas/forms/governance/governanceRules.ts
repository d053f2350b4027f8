import type { BlockPolicyPoint, VersionedBlock } from '../services/formGovernance';

export const EVERY_COUNTRY = '*';

/** Who has set the list that is in force at a point of care. */
export function setBy({ forAll, ownList }: BlockPolicyPoint, country: string): string {
  if (country !== EVERY_COUNTRY && ownList) return country;
  return forAll ? 'Every country' : 'Built-in';
}

/** Whether the chosen level has a list of its own, which can be given up. */
export const canReset = ({ forAll, ownList }: BlockPolicyPoint, country: string): boolean =>
  country === EVERY_COUNTRY ? forAll : ownList;

export const isSameSet = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every(code => other.includes(code));

type Version = VersionedBlock['versions'][number];

/** "Added: Malaria type · Removed: Net" */
export const changesText = ({ added, changed, removed }: Version): string =>
  [
    added.length > 0 && `Added: ${added.join(', ')}`,
    changed.length > 0 && `Changed: ${changed.join(', ')}`,
    removed.length > 0 && `Removed: ${removed.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' · ');

export const FORMS_RANGE = [1, 500] as const;
export const FIELDS_RANGE = [5, 500] as const;

/** An empty box goes by the level; anything else is a whole number of its range. */
export function isLimit(typed: string, [low, high]: readonly [number, number]): boolean {
  const text = typed.trim();
  return text === '' || (/^\d+$/.test(text) && Number(text) >= low && Number(text) <= high);
}

export const limitOf = (typed: string): number | null => (typed.trim() === '' ? null : Number(typed));
