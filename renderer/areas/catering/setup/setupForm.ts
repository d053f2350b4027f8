/*
 * Translates between the kitchen's stored settings and the form in which they are edited.
 * setupForm makes the form out of the boot data, problemOf says what is wrong with it, and
 * changedSettings builds the body to send. problemOf has to be asked first, since changedSettings
 * checks nothing. The table of steps at the end gives the go-live page its words.
 */
import type { Fields } from '#core/kit/answers';
import { looksLikeEmail, typedList } from '#core/kit/words';
import { changedFields } from '#ui/settings/useEdits';
import type { CateringBootstrap, MealTime } from '../services/cateringRecords';
import { CATERING_MEALS } from '../services/cateringWords';

export interface SetupForm {
  /**
   * One row for each of CATERING_MEALS, in that order.
   */
  mealTimes: MealTime[];
  specialDiets: string[];
  /** `words` as somebody types them, with commas. */
  allergens: { name: string; words: string }[];
  /**
   * The order of the rows counts: it is sent as `wardOrder`.
   */
  wards: { id: string; name: string; served: boolean }[];
  accounts: string;
  /**
   * Addresses with commas between them; `signatures` is written in the same way.
   */
  nurseManagers: string;
  header: string;
  signatures: string;
  currency: string;
}

/**
 * Lists become one text with commas, for typing. A meal without stored times still gets a row,
 * with both times empty, and problemOf refuses the form until they are filled in.
 */
export function setupForm({ settings, wards }: CateringBootstrap): SetupForm {
  const { mealTimes, specialDiets, allergens, emails, printing, currency } = settings;
  return {
    specialDiets,
    currency,
    accounts: emails.accounts,
    header: printing.header,
    mealTimes: CATERING_MEALS.map(
      meal => mealTimes.find(each => each.meal === meal) ?? { meal, serveAt: '', cutoffAt: '' },
    ),
    allergens: allergens.map(({ name, words }) => ({ name, words: words.join(', ') })),
    wards: wards.map(({ _id, name, served }) => ({ id: _id, name, served })),
    nurseManagers: emails.nurseManagers.join(', '),
    signatures: printing.signatures.join(', '),
  };
}

/**
 * What is sent: the sections that somebody has changed, and those of steps that are still open, which are done by being
 * saved. The rest may have been changed by a colleague since.
 */
export function changedSettings(
  form: SetupForm,
  saved: SetupForm,
  { settings, steps }: Pick<CateringBootstrap, 'settings' | 'steps'>,
): Fields {
  const changed = new Set<keyof SetupForm>(changedFields(saved, form));
  // A step that the server does not list counts as not open.
  const isOpen = (step: string) => steps.some(({ key, done }) => key === step && !done);
  const body: Fields = {};
  if (changed.has('mealTimes') || isOpen('meals')) body.mealTimes = form.mealTimes;
  if (changed.has('specialDiets') || isOpen('diets')) body.specialDiets = form.specialDiets;
  // No open step sends these: `diets` sends only the special diets. A row without a name is
  // dropped, and the words go out in lower case.
  if (changed.has('allergens'))
    body.allergens = form.allergens
      .filter(({ name }) => name.trim())
      .map(({ name, words }) => ({ name: name.trim(), words: typedList(words.toLowerCase()) }));
  // Order and exclusions go together, whichever has changed. A ward that is not served keeps its
  // place in the order and is listed as excluded too.
  if (changed.has('wards') || isOpen('wards')) {
    body.wardOrder = form.wards.map(({ id }) => id);
    body.excludedWardIds = form.wards.filter(({ served }) => !served).map(({ id }) => id);
  }
  // One changed address sends the whole object. The stored others are spread first, so they stay
  // in it and the form's own values win; the printing fields below work alike.
  if (changed.has('accounts') || changed.has('nurseManagers'))
    body.emails = {
      ...settings.emails.others,
      accounts: form.accounts.trim(),
      nurseManagers: typedList(form.nurseManagers),
    };
  if (changed.has('header') || changed.has('signatures'))
    body.printing = {
      ...settings.printing.others,
      header: form.header.trim(),
      signatures: typedList(form.signatures),
    };
  if (changed.has('currency')) body.currency = form.currency.trim();
  return body;
}

/** What keeps the form from being saved, in a sentence. */
export function problemOf({ mealTimes, accounts, nurseManagers }: SetupForm): string {
  // An empty field yields no address and so passes: neither email is required.
  const wrong = [...typedList(accounts), ...typedList(nurseManagers)].find(
    address => !looksLikeEmail(address),
  );
  if (wrong) return `"${wrong}" is not an email address.`;
  if (mealTimes.some(({ serveAt, cutoffAt }) => !serveAt || !cutoffAt))
    return 'Each meal needs the time at which it is served, and until when wards may change it.';
  // Times are compared as text, which is right as long as hours have two digits: "13:00" comes
  // after "12:00". Empty times have been refused above.
  const late = mealTimes.find(({ serveAt, cutoffAt }) => cutoffAt > serveAt);
  return late ? `Changes of ${late.meal} must close before it is served.` : '';
}

interface SetupStep {
  title: string;
  text: string;
  optional?: boolean;
  action: string;
  /**
   * The page that the step opens: the catering tab of the settings, or the menu.
   */
  to: 'settings' | 'menu';
}

/** What each step of the set-up is; the server says which there are. */
export const CATERING_SETUP_STEPS: Readonly<Record<string, SetupStep>> = {
  meals: {
    title: 'Meal times',
    text: 'When each meal is served, and until when wards may change it.',
    action: 'Set meal times',
    to: 'settings',
  },
  diets: {
    title: 'Special diets',
    text: 'The diets that nurses can choose from, and the allergens that dishes are marked with.',
    action: 'Set diets',
    to: 'settings',
  },
  wards: {
    title: 'Wards',
    text: 'Which wards the kitchen serves, in the order of the trolleys.',
    action: 'Choose wards',
    to: 'settings',
  },
  menu: {
    title: 'First menu',
    text: 'Without a published menu nobody’s allergies are compared with the meals.',
    optional: true,
    action: 'Plan the menu',
    to: 'menu',
  },
};

/**
 * The go-live page leaves this key out of its list, as its own button does this step.
 */
export const LIVE_STEP = 'live';
