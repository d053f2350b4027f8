import { formatDay } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { ShortPager } from '#ui/table/ShortPager';
import { usePageOf } from '#ui/table/usePageOf';
import type { LibraryChange } from './referenceRules';
import './library.css';

interface ChangeLogDialogProps {
  changes: readonly LibraryChange[];
  onClose: () => void;
}

/** What was changed in the lists, the newest first. */
export function ChangeLogDialog({ changes, onClose }: ChangeLogDialogProps) {
  const { shown, ...pages } = usePageOf(changes, 15);
  return (
    <Dialog title="Full Change Log" onClose={onClose}>
      {changes.length === 0 ? (
        <p>No changes recorded.</p>
      ) : (
        <ul className="crl-log">
          {shown.map(({ name, kind, at }) => (
            <li key={`${kind} ${name} ${at}`}>
              <span>{name} was updated</span>
              <small>{kind}</small>
              <time dateTime={at}>{formatDay(at)}</time>
            </li>
          ))}
        </ul>
      )}
      <ShortPager {...pages} label="Changes" />
    </Dialog>
  );
}
