import type { ReactNode } from 'react';
import './page.css';

interface CutTextProps {
  className?: string;
  children: ReactNode;
}

/**
 * One line that ends in an ellipsis where it has no room; the whole text shows on pointing at it. In a table
 * the long texts give way first, and short ones stay whole.
 */
export function CutText({ className = '', children }: CutTextProps) {
  const short = typeof children === 'string' && children.length <= 28;
  return (
    <span className={`ui-cut ${className}`} data-short={short || undefined}>
      {children}
    </span>
  );
}
