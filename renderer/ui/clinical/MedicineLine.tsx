import { Fragment } from 'react';
import { type MedicineFacts, type MedicinePart, medicineParts } from '#core/clinical/medicineFacts';
import './medicine-line.css';

interface MedicineLineProps {
  of: MedicineFacts;
  /** All in one row where there is room; else how it is given begins a row of its own. */
  inline?: boolean;
  /** Recorded or ended: it stands back behind those that still want something. */
  quiet?: boolean;
}

const Part = ({ of: { text, kind } }: { of: MedicinePart }) => {
  if (kind === 'name') return <strong>{text}</strong>;
  if (kind === 'missing') return <em>{text}</em>;
  if (kind === 'plain') return <span>{text}</span>;
  return (
    <span>
      DOSE <strong>{text}</strong>
    </span>
  );
};

/** The dash stays with the part before it, so that no row begins with one. */
const Parts = ({ of: parts, dashAfter }: { of: MedicinePart[]; dashAfter?: boolean }) =>
  parts.map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a medicine stand in a fixed order
    <Fragment key={at}>
      <Part of={part} />
      {at < parts.length - 1 || dashAfter ? '\u00A0– ' : ''}
    </Fragment>
  ));

/**
 * One medicine as everybody reads it: what it is, then how it is given, so that the strength is never taken for
 * the dose. It wraps between its parts and is never cut; a missing dose says so.
 */
export function MedicineLine({ of: facts, inline = false, quiet = false }: MedicineLineProps) {
  const { made, given } = medicineParts(facts);
  return (
    <span className="md-line" data-inline={inline || undefined} data-quiet={quiet || undefined}>
      <span>
        <Parts of={made} dashAfter={inline} />
      </span>
      <span>
        <Parts of={given} />
      </span>
    </span>
  );
}
