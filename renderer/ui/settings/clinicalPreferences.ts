import { keptItem } from '#core/cache/keptItem';
import { applyDisplayPreferences } from '#core/display/preferences';
import { apiClient } from '#core/http/apiClient';
import { type Fields, recordOf } from '#core/kit/answers';
import { getSessionOwner } from '#core/session/sessionUser';

export interface ClinicalPreferences {
  heightWeight: string;
  temperature: string;
  bloodGlucose: string;
  dateFormat: string;
}

interface DisplayPreference {
  key: keyof ClinicalPreferences;
  label: string;
  /** The stored value and the word on its button; the first one is the default. */
  choices: { value: string; label: string }[];
}

const choices = (...pairs: [string, string][]) => pairs.map(([value, label]) => ({ value, label }));

export const CLINICAL_DISPLAY_PREFERENCES: DisplayPreference[] = [
  {
    key: 'heightWeight',
    label: 'Height & weight',
    choices: choices(['metric', 'cm / kg'], ['imperial', 'ft / lb']),
  },
  { key: 'temperature', label: 'Temperature', choices: choices(['C', '°C'], ['F', '°F']) },
  {
    key: 'bloodGlucose',
    label: 'Blood glucose',
    choices: choices(['mmol/L', 'mmol/L'], ['mg/dL', 'mg/dL']),
  },
  {
    key: 'dateFormat',
    label: 'Date format',
    choices: choices(['written', '25 Jul 2026'], ['numeric', '25/07/2026']),
  },
];

const defaults = Object.fromEntries(
  CLINICAL_DISPLAY_PREFERENCES.map(({ key, choices: [first] }) => [key, first!.value]),
);

/** What the server stored, over the defaults, without the marks of this device's cache. */
export function withDefaults(stored: Fields): ClinicalPreferences & Fields {
  const known = Object.entries(stored).filter(
    ([key, value]) => !key.startsWith('_') && value !== null && value !== undefined,
  );
  return { ...defaults, ...Object.fromEntries(known) } as ClinicalPreferences & Fields;
}

const lastChoice = () => keptItem(`velto_units_${getSessionOwner()}`, recordOf);

/** As this person saw values here last: no number turns into another one under their eyes once the server answers. */
export function applyLastChoice(): void {
  const last = lastChoice().read();
  if (last) applyDisplayPreferences(withDefaults(last));
}

function read(answer: unknown): Fields {
  const record = recordOf(answer);
  if (!record) throw new Error('Failed to load preferences.');
  // Every screen writes its values this way from now on.
  const chosen = withDefaults(record);
  applyDisplayPreferences(chosen);
  lastChoice().write(chosen);
  return record;
}

/** How clinical values are shown to the person signed in; any of the keys may be missing. */
export const getClinicalPreferences = async (): Promise<Fields> =>
  read(await apiClient.get('/settings/clinical-preferences'));

/** Never queued: fails at once when the server cannot be reached. */
export const updateClinicalPreferences = async (preferences: Fields): Promise<Fields> =>
  read(await apiClient.patch('/settings/clinical-preferences', preferences, { noOffline: true }));
