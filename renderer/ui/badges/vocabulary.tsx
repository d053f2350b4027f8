import { Tag, type TagProps } from './Tag';
import { usualColor } from './usualColors';

/** A word. It brings its usual colour; another one only where a screen has to differ from all others. */
type Entry = readonly [label: string, color?: string];

interface VocabularyBadgeProps extends Omit<TagProps, 'color' | 'children'> {
  /** The code, as the server sent it. */
  of: unknown;
}

const asCode = (code: unknown) => (typeof code === 'string' || typeof code === 'number' ? String(code) : '');

/**
 * A list of codes with their words and colours. A code that it does not know shows as it came, so that a
 * newer server never empties a screen.
 */
export function vocabulary<const Entries extends Record<string, Entry>>(entries: Entries) {
  const codes = Object.keys(entries) as (keyof Entries & string)[];
  const find = (code: unknown): Entry | undefined =>
    Object.hasOwn(entries, asCode(code)) ? entries[asCode(code)] : undefined;
  const label = (code: unknown): string => find(code)?.[0] ?? asCode(code);
  const color = (code: unknown): string => find(code)?.[1] ?? usualColor(label(code)) ?? 'gray';

  // biome-ignore lint/correctness/noComponentHookFactories: vocabularies are made once, when a module loads
  function VocabularyBadge({ of, ...look }: VocabularyBadgeProps) {
    const word = label(of);
    return word ? (
      <Tag color={color(of)} {...look}>
        {word}
      </Tag>
    ) : (
      <span>—</span>
    );
  }

  return {
    codes,
    label,
    color,
    has: (code: unknown): code is keyof Entries & string => find(code) !== undefined,
    /** For `<Select data>`. */
    options: codes.map(value => ({ value, label: label(value) })),
    Badge: VocabularyBadge,
  };
}
