import type { CSSProperties, ReactNode } from 'react';
import './tag.css';

export interface TagProps {
  /** A colour of the theme, best by meaning: "critical", "good". Without one it is a plain outlined value. */
  color?: string;
  /** Quiet, with a coloured dot: for a state among other tags, and for a kind, whose green or red would read as one. */
  dot?: boolean;
  className?: string;
  title?: string;
  children: ReactNode;
}

/** A word or value in a small box; a mere dash has none. Lists draw hundreds of them, so it is one plain element. */
export function Tag({ color, dot, className = '', title, children }: TagProps) {
  if (children === '—') return <span>—</span>;
  const style = color && {
    '--tag-tint': `var(--mantine-color-${color}-light)`,
    '--tag-text': `var(--mantine-color-${color}-light-color)`,
    '--tag-dot': `var(--mantine-color-${color}-5)`,
  };
  return (
    <span
      className={`ui-tag ${className}`}
      data-look={dot ? 'dot' : color ? 'tint' : 'plain'}
      style={(style || undefined) as CSSProperties | undefined}
      title={title}
    >
      {children}
    </span>
  );
}
