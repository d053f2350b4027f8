import { sideIn } from './caseRules';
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
