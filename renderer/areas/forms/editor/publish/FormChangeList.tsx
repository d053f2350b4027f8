import type { FormDiff } from '../../services/draftChanges';
import { changeLines } from './reviewRules';

interface FormChangeListProps {
  diff?: FormDiff;
  touchpointLabel: (touchpoint: string) => string;
  /** The scores whose totals are on another scale afterwards, by the code of the question. */
  scales?: ReadonlyMap<string, readonly string[]>;
}

/** What publishing a draft changes in the live form. */
export function FormChangeList({ diff, touchpointLabel, scales }: FormChangeListProps) {
  if (!diff) return <p role="status">Working out the changes…</p>;
  if (diff.identical) return <p>No changes from the live version.</p>;
  const lines = changeLines(diff, touchpointLabel, scales);
  return (
    <ul>
      {lines.map(({ text, note }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two sections may be called alike
        <li key={place}>
          {text}
          {note && <small>{note}</small>}
        </li>
      ))}
      {lines.length === 0 && <li>Notes, standard blocks or the order of sections have changed</li>}
    </ul>
  );
}
