/** What a typed entry means so far: a value to report, a message, or neither yet. */
export type EntryCheck = { state: 'empty' | 'incomplete' } | { message: string } | { value: string };

/** How a kind of value is typed: a date, a time, both. */
export interface EntryRules {
  /** What somebody typed or pasted, with its separators. */
  mask: (text: string) => string;
  check: (entry: string) => EntryCheck;
  /** A value as it stands in the box while somebody types. */
  typed: (value: string) => string;
  /** The same when nobody does. */
  shown: (value: string) => string;
  /** The same inside a message. */
  quoted: (value: string) => string;
  /** Said when the box is left half typed. */
  whole: string;
}

/** "12 Oct 2024"; the T of "2026-04-05T09:05" is no word. */
const hasWords = (text: string) => /\p{L}/u.test(text.replace(/\dT\d/, ''));

/** A mask takes digits alone, and would make another date of those between words: these stand as they were typed. */
export const withWords = (rules: EntryRules): EntryRules => ({
  ...rules,
  mask: text => (hasWords(text) ? text : rules.mask(text)),
  check: entry => (hasWords(entry) ? { message: rules.whole } : rules.check(entry)),
});

/** What to say when the box is left with this entry; `kept` is the value that stays. */
export function leavingMessage(entry: string, rules: EntryRules, kept = ''): string {
  const check = rules.check(entry);
  if ('value' in check || ('state' in check && check.state === 'empty')) return '';
  const message = 'message' in check ? check.message : rules.whole;
  return kept ? `${message} Kept ${rules.quoted(kept)}.` : message;
}

/** A change event of a text box: `target` carries the name and the value. */
export interface EntryChange {
  target: { name: string; value: string };
}

/** Made of a real element, since the forms of `@mantine/form` read the value from nothing else. */
export function entryChange(name: string, value: string): EntryChange {
  const target = Object.assign(document.createElement('input'), { name, value });
  return { target, currentTarget: target, nativeEvent: new Event('change') } as EntryChange;
}

/** The box that refused an entry as it was left, until the person does the next thing. */
let refusing: HTMLElement | null = null;

export function noteRefusal(box: HTMLElement | null): void {
  refusing = box;
  const forget = () => {
    refusing = null;
    window.removeEventListener('pointerdown', forget, true);
    window.removeEventListener('keydown', forget, true);
  };
  window.addEventListener('pointerdown', forget, true);
  window.addEventListener('keydown', forget, true);
}

/**
 * Whether the form holds something that can't be saved as it was typed. What nobody can read stays there until it is
 * mended or emptied. Where a date stood before, this very press on "Save" made its box refuse another one: that has to be
 * seen first, before the value that was kept is saved in its place; pressing again goes on.
 */
export function holdsRefusedEntry(form: HTMLElement): boolean {
  const unread = form.querySelector<HTMLElement>('[data-unread]:not(:disabled)');
  unread?.focus();
  return unread !== null || (refusing !== null && form.contains(refusing));
}

/** The same for a button that stands in no form of its own: what is typed around it counts. */
export const isHeldBack = ({ currentTarget }: { currentTarget: HTMLElement }): boolean =>
  holdsRefusedEntry(currentTarget.closest<HTMLElement>('form, [role="dialog"], main') ?? document.body);
