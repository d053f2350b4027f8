import { UnstyledButton } from '@mantine/core';
import { useState } from 'react';

const UNKNOWN = '—';
const SHOWN = 2;
const SHORT = 46;

interface ScopeNamesCellProps {
  names: unknown;
  empty: string;
  /** Having none of them is a mistake. */
  warn?: boolean;
  warning?: string;
}

/** A nurse's departments or wards: the first two, and how many more. */
export function ScopeNamesCell({ names, empty, warn = false, warning }: ScopeNamesCellProps) {
  if (!Array.isArray(names)) return UNKNOWN;
  const known = names.map(String).filter(Boolean);
  if (known.length === 0)
    return warn ? (
      <span className="pa-warn" title={warning}>
        {empty}
      </span>
    ) : (
      empty
    );
  const more = known.length - SHOWN;
  return (
    <span className="pa-names" title={more > 0 ? known.join(', ') : undefined}>
      {known.slice(0, SHOWN).join(', ')}
      {more > 0 && ` +${more}`}
    </span>
  );
}

/** Why somebody sees the whole hospital; a long reason opens. */
export function ScopeReasonText({ text }: { text: unknown }) {
  const [isOpen, setOpen] = useState(false);
  const reason = String(text ?? '').trim();
  if (!reason) return UNKNOWN;
  if (reason.length <= SHORT) return reason;
  return (
    <span className="pa-reason" data-open={isOpen || undefined}>
      <span>{reason}</span>
      <UnstyledButton
        aria-label={isOpen ? 'Show less of this reason' : 'Show the whole reason'}
        title={isOpen ? 'Show less' : reason}
        onClick={event => {
          event.stopPropagation();
          setOpen(!isOpen);
        }}
      >
        {isOpen ? '−' : '…'}
      </UnstyledButton>
    </span>
  );
}
