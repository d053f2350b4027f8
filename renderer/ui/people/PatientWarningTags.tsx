import { Tag } from '../badges/Tag';
import { type IdentifiedPatient, patientDeath } from './patientIdentity';
import { usePatientWarnings } from './patientWarnings';
import './patient-bar.css';

interface PatientWarningsProps {
  patient: IdentifiedPatient;
  /** The critical results stand below, with all that belongs to them. */
  resultsBelow?: boolean;
}

/** What everybody who has somebody before them has to know, beside the allergies; `PatientBar` has it already. */
export function PatientWarningTags({ patient, resultsBelow = false }: PatientWarningsProps) {
  const warnings = usePatientWarnings(patient).filter(({ kind }) => !resultsBelow || kind !== 'result');
  if (patientDeath(patient) || warnings.length === 0) return null;
  return (
    <ul className="pt-warnings" aria-label="Important about this patient">
      {warnings.map(({ kind, text, isUrgent }) => (
        <li key={`${kind} ${text}`}>
          <Tag color={isUrgent ? 'critical' : 'warning'}>{text}</Tag>
        </li>
      ))}
    </ul>
  );
}
