import type { ReactNode } from 'react';
import { useAllThere } from '../data/useAllThere';
import { useKnown } from '../data/useLoaded';
import { PATIENT_RECORD } from './patientWarnings';
import '../data/data.css';

interface BelowHeadProps {
  /** Whose record the page has asked for, or nothing where it asks for none. */
  patientId: string;
  children: ReactNode;
}

/** What is dangerous about a patient comes into the head a moment later: what is below must not move under the pointer. */
export function BelowHead({ patientId, children }: BelowHeadProps) {
  const { data, error } = useKnown<object>(PATIENT_RECORD, [patientId]);
  const isThere = useAllThere({ data, error, waiting: !patientId });
  return (
    <div className={isThere ? undefined : 'ui-below'} style={{ display: 'contents' }}>
      {children}
    </div>
  );
}
