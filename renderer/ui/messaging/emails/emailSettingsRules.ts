import type { EmailCatalogEntry, EmailSettingsChange, EmailTypes } from '../services/emailSettingsService';

export interface EmailSwitches {
  master: boolean;
  types: EmailTypes;
}

export const effectiveToggle = (types: EmailTypes, key: string): boolean => types[key] !== false;

/** What a save has to send; undefined when nothing differs. */
export function changeBetween(saved: EmailSwitches, edited: EmailSwitches): EmailSettingsChange | undefined {
  const keys = Object.keys({ ...saved.types, ...edited.types });
  const changed = keys.filter(
    key => effectiveToggle(saved.types, key) !== effectiveToggle(edited.types, key),
  );
  const master = saved.master !== edited.master;
  if (!master && changed.length === 0) return undefined;
  return {
    ...(master && { masterEnabled: edited.master }),
    ...(changed.length > 0 && {
      types: Object.fromEntries(changed.map(key => [key, effectiveToggle(edited.types, key)])),
    }),
  };
}

export interface EmailGroup {
  name: string;
  entries: EmailCatalogEntry[];
}

/** The catalog by area, in the order of these names; other areas are not the facility's to switch. */
export const groupsOf =
  (...names: string[]) =>
  (catalog: readonly EmailCatalogEntry[]): EmailGroup[] =>
    names.map(name => ({ name, entries: catalog.filter(({ group }) => group === name) }));
