import { differingLetters } from './differingLetters';
import './page.css';

interface CompareProps {
  text: string;
  /** What stands on the other side. */
  other: string;
  /** Somebody took the two for the same: what differs is marked even where they have little in common. */
  alike?: boolean;
}

/** Marks the letters that only this text has: eyes pass over "Joseph" and "Josephine". */
export function Compare({ text, other, alike }: CompareProps) {
  return differingLetters(text, other, alike).map(({ text: part, differs }, at) => {
    const place = `${at} ${part}`;
    return differs ? (
      <mark key={place} className="ui-differs">
        {part}
      </mark>
    ) : (
      part
    );
  });
}
