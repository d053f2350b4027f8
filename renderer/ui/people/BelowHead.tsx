import type { ReactNode } from 'react';
import { useAllAwaited, useAllThere } from '../data/useAllThere';
import { useKnown } from '../data/useLoaded';
import { PATIENT_ALLERGIES, PATIENT_RECORD } from './patientWarnings';
import '../data/data.css';

interface BelowHeadProps {
  /** Whose record the page has asked for, or nothing where it asks for none. */
  patientId: string;
  /** What is ticked there counts, and means nothing without the allergies: it waits for them however long they take. */
  untilKnown?: boolean;
  children: ReactNode;
}

/** Allergies and what is dangerous come into the head a moment later: what is below must not move under the pointer. */
export function BelowHead({ patientId, untilKnown = false, children }: BelowHeadProps) {
  const record = useKnown<object>(PATIENT_RECORD, [patientId]);
  const allergies = useKnown<object>(PATIENT_ALLERGIES, [patientId]);
  const head = [record, allergies].map(({ data, error }) => ({ data, error, waiting: !patientId }));
  const isKnown = useAllAwaited(...head);
  const isOver = useAllThere(...head);
  const isThere = untilKnown ? isKnown : isOver;
  return (
    <div className={isThere ? 'ui-beneath' : 'ui-beneath ui-below'} style={{ display: 'contents' }}>
      {children}
    </div>
  );
}
