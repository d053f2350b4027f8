/*
 * Turns server answers into the plain values which the settings forms show, and forms back into
 * what is sent. Reading fills gaps with empty text, off or a default, so that a form has a value
 * for each of its fields. For a laboratory the order is laboratoryOf, then laboratoryProblem on
 * the edited form, then laboratoryBody, which needs the form as it was loaded to tell an emptied
 * field from one that never had a value.
 */
import {
  asText,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  nameIn,
  recordOf,
} from '#core/kit/answers';
import { typedNumber } from '#core/kit/typedNumber';

export interface ProfileNames {
  firstName: string;
  lastName: string;
  username: string;
}

export interface LabProfile extends ProfileNames {
  email: string;
  phone: string;
  role: string;
  laboratory: string;
  avatarUrl: string;
  twoFactorEnabled: boolean;
}

/**
 * Takes the first entry of the roles and falls back to the single role field when that gives no
 * name; "LAB_MANAGER" is shown as "lab manager". Two-factor counts as on only for a literal true.
 */
export function profileOf(answer: unknown): LabProfile {
  const found = expectRecord(answer);
  const [role] = Array.isArray(found.roles) ? found.roles : [];
  return {
    firstName: asText(found.firstName),
    lastName: asText(found.lastName),
    username: asText(found.username),
    email: asText(found.email),
    phone: asText(found.phoneNumber),
    role: (nameIn(role) || asText(found.role)).replaceAll('_', ' ').toLowerCase(),
    laboratory: nameIn(found.primaryLaboratory),
    avatarUrl: asText(found.avatarUrl),
    twoFactorEnabled: found.twoFactorEnabled === true,
  };
}

/** "ML" of Maria Lopez, "MA" of Maria alone, "?" of nobody. */
export function profileInitials({ firstName, lastName, email }: LabProfile): string {
  // Without a name the e-mail stands in, and as a single word it gives its first two characters.
  const name = `${firstName} ${lastName}`.trim() || email;
  const words = name.split(/\s+/).filter(Boolean);
  // Middle words are passed over: "Maria del Mar" has three words and gives "MM". With no words
  // both stay empty, and the question mark is reached below.
  const [first = '', last = ''] = [words[0], words.at(-1)];
  return ((words.length > 1 ? first[0]! + last[0]! : first.slice(0, 2)) || '?').toUpperCase();
}

interface Channel {
  key: string;
  label: string;
  categories: readonly string[];
}

/**
 * The keys are the names used in the stored preferences. The e-mail channel offers all of them, so
 * an entry added here appears there at once, while in-app and SMS list theirs by hand.
 */
const EVENTS: Readonly<Record<string, string>> = {
  criticalResults: 'Critical results',
  newRequests: 'New test requests',
  sampleRejected: 'Rejected samples',
  qcFailures: 'Failed controls',
  lowStock: 'Low or expired stock',
  dailySummary: 'Daily summary',
};
export const categoryLabel = (key: string): string => EVENTS[key] ?? key;

/** How the laboratory's people can be told, and of what in each way. */
export const LAB_CHANNELS: readonly Channel[] = [
  {
    key: 'inApp',
    label: 'In-app',
    categories: ['criticalResults', 'newRequests', 'sampleRejected', 'qcFailures', 'lowStock'],
  },
  { key: 'email', label: 'Email', categories: Object.keys(EVENTS) },
  { key: 'sms', label: 'SMS', categories: ['criticalResults', 'qcFailures'] },
];

export type ChannelChoice = Readonly<Record<string, boolean>>;
export type NotificationChoices = Readonly<Record<string, ChannelChoice>>;

/** Every channel with all that it can tell; what the server leaves out is off. */
export function channelsOf(answer: unknown): NotificationChoices {
  const found = recordOf(answer, 'preferences');
  // Shown as all off, what could not be read would be stored so by the next save.
  if (!found) throw new Error('Failed to load notification preferences.');
  return Object.fromEntries(
    LAB_CHANNELS.map(({ key, categories }) => {
      // A channel that is missing or is no record is read as an empty one, so all its switches
      // come out off instead of failing.
      const held = isRecord(found[key]) ? found[key] : {};
      // Only 'enabled' and the channel's own categories are copied; other keys in the answer are
      // dropped.
      return [key, Object.fromEntries(['enabled', ...categories].map(name => [name, held[name] === true]))];
    }),
  );
}

/**
 * This list decides the type of the form and what laboratoryOf reads. A field added here is also
 * sent by laboratoryBody, under the rule for optional fields, unless it is taken out there by
 * name.
 */
const LAB_INFO_FIELDS = [
  'name',
  'licenseNumber',
  'type',
  'phone',
  'email',
  'website',
  'address',
  'currency',
  'taxRate',
] as const;
export type LaboratoryForm = Record<(typeof LAB_INFO_FIELDS)[number], string>;

export interface LaboratoryInfo {
  id: string;
  form: LaboratoryForm;
}

export function laboratoryOf(answer: unknown): LaboratoryInfo {
  const found = expectRecord(answer, 'laboratory');
  const form = Object.fromEntries(LAB_INFO_FIELDS.map(name => [name, asText(found[name])])) as LaboratoryForm;
  // The defaults make an untouched form pass the check of the tax rate, which refuses an empty
  // one.
  return {
    id: asText(firstOf(found.id, idOf(found))),
    form: { ...form, currency: form.currency || 'USD', taxRate: form.taxRate || '0' },
  };
}

/** Why the form can't be saved, as one sentence. */
export function laboratoryProblem({ taxRate, name }: LaboratoryForm): string | undefined {
  const rate = typedNumber(taxRate);
  // Both ends are allowed: 0 and 100 pass, 101 does not, nor does text that gives no number.
  if (rate === undefined || rate < 0 || rate > 100) return 'Tax rate must be a number between 0 and 100.';
  return name.trim() ? undefined : 'Laboratory name is required.';
}

/** What was emptied is taken back: left out, the old value would stay although "saved" is said. */
export function laboratoryBody(form: LaboratoryForm, saved: LaboratoryForm): Fields {
  // Expects a form that laboratoryProblem has let through, since the tax rate is converted here
  // without another check. Name, currency and tax rate are sent each time.
  const { name, currency, taxRate, ...others } = form;
  // Each optional field gives one pair or none: a value is sent as it is, an emptied "L-9" becomes
  // null, and one empty before and now is left out.
  const given = Object.entries(others).flatMap(([field, value]) =>
    value ? [[field, value]] : saved[field as keyof LaboratoryForm] ? [[field, null]] : [],
  );
  return { name: name.trim(), currency, taxRate: typedNumber(taxRate), ...Object.fromEntries(given) };
}
