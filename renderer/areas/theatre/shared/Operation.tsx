import type { ReactNode } from 'react';
import { CellLines } from '#ui/table/CellLines';
import { sideIn, startText } from './caseRules';
import './operation.css';

/** The name of an operation with its side standing out. */
export function OperationName({ of: procedure }: { of: string }) {
  const { before, side, after } = sideIn(procedure || 'Procedure');
  return (
    <span>
      {before}
      {side && <mark className="th-side">{side}</mark>}
      {after}
    </span>
  );
}

/** An emergency goes before what was planned. */
export const EmergencyMark = () => (
  <i className="th-emg" title="Emergency case">
    EMG
  </i>
);

/** The start in a list: day, time and what stands below. */
export function StartCell({ at, children }: { at: string; children?: ReactNode }) {
  const [day, time] = startText(at).split(' · ');
  return (
    <CellLines>
      {day}
      {time && <span>{time}</span>}
      {children}
    </CellLines>
  );
}
