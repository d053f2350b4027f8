/*
 * Shows the outcome of an action as one dismissible line, announced as an alert for errors and as
 * a status otherwise.
 */
import { Button } from '@mantine/core';
import { useInSight } from '#ui/data/useInSight';
import './code-sets.css';

export interface Status {
  text: string;
  isError?: boolean;
}

/** How the last change went, until somebody puts it away. */
export function StatusLine({ of, onDismiss }: { of: Status | undefined; onDismiss: () => void }) {
  // Called before the early return, since hooks must run on every render; without a status it gets
  // an empty text.
  const place = useInSight<HTMLParagraphElement>(of?.text ?? '');
  if (!of) return null;
  return (
    <p
      ref={place}
      role={of.isError ? 'alert' : 'status'}
      className={of.isError ? 'ui-in-sight crl-cs-wrong' : 'ui-in-sight'}
    >
      {of.text}{' '}
      <Button variant="subtle" size="compact-xs" onClick={onDismiss}>
        Dismiss
      </Button>
    </p>
  );
}
