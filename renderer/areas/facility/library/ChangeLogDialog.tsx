import { Button } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import type { LibraryChange } from './referenceRules';
import './library.css';

const PER_PAGE = 15;

interface ChangeLogDialogProps {
  changes: readonly LibraryChange[];
  onClose: () => void;
}

/** What was changed in the lists, the newest first. */
export function ChangeLogDialog({ changes, onClose }: ChangeLogDialogProps) {
  const [page, setPage] = useState(1);
  const first = (page - 1) * PER_PAGE;
  const shown = changes.slice(first, first + PER_PAGE);
  return (
    <Dialog title="Full Change Log" onClose={onClose}>
      {changes.length === 0 ? (
        <p>No changes recorded.</p>
      ) : (
        <>
          <ul className="crl-log">
            {shown.map(({ name, kind, at }) => (
              <li key={`${kind} ${name} ${at}`}>
                <span>{name} was updated</span>
                <small>{kind}</small>
                <time dateTime={at}>{formatDay(at)}</time>
              </li>
            ))}
          </ul>
          <div className="crl-log-pages">
            <span role="status">
              Showing {first + 1}–{first + shown.length} of {changes.length}
            </span>
            <Button variant="default" size="xs" disabled={page === 1} onClick={() => setPage(page - 1)}>
              Previous
            </Button>
            <Button
              variant="default"
              size="xs"
              disabled={first + PER_PAGE >= changes.length}
              onClick={() => setPage(page + 1)}
            >
              Next
            </Button>
          </div>
        </>
      )}
    </Dialog>
  );
}
