import { Badge, type BadgeProps, type MantineColor } from '@mantine/core';

type Entry = readonly [label: string, color?: MantineColor];

interface VocabularyBadgeProps extends Omit<BadgeProps, 'color' | 'variant'> {
  /** The code, as the server sent it. */
  of: unknown;
  /** A quiet badge with a coloured dot, for a state among other badges. */
  dot?: boolean;
}

/** A small dot needs a brighter shade than a surface for its colour to be told. */
const brightened = (color: MantineColor) => (/^[a-z]+$/.test(color) ? `${color}.5` : color);

/**
 * A list of codes with their words and colours. A code that it does not know shows as it came, so that a
 * newer server never empties a screen.
 */
export function vocabulary<const Entries extends Record<string, Entry>>(entries: Entries) {
  const codes = Object.keys(entries) as (keyof Entries & string)[];
  const find = (code: unknown): Entry | undefined =>
    typeof code === 'string' || typeof code === 'number'
      ? Object.hasOwn(entries, code)
        ? entries[code]
        : undefined
      : undefined;
  const label = (code: unknown): string =>
    find(code)?.[0] ?? (typeof code === 'string' || typeof code === 'number' ? String(code) : '');
  const color = (code: unknown): MantineColor => find(code)?.[1] ?? 'gray';

  // biome-ignore lint/correctness/noComponentHookFactories: vocabularies are made once, when a module loads
  function VocabularyBadge({ of, dot, ...others }: VocabularyBadgeProps) {
    const word = label(of);
    if (!word) return <span>—</span>;
    return (
      <Badge
        {...(dot ? { variant: 'dot', radius: 'xl', color: brightened(color(of)) } : { color: color(of) })}
        {...others}
      >
        {word}
      </Badge>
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
