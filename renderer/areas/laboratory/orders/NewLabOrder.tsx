import { useState } from 'react';
import type { LabPatient } from '../services/labPatientsService';
import { CreateLabOrderModal } from './CreateLabOrderModal';
import { LabPatientLookupModal } from './LabPatientLookupModal';

/** From somebody at the counter to their order: first who it is, then what is to be tested. */
export function NewLabOrder({ onClose }: { onClose: () => void }) {
  const [patient, setPatient] = useState<LabPatient>();
  const [isFound, setFound] = useState(false);
  if (patient && isFound) return <CreateLabOrderModal patient={patient} onClose={onClose} />;
  return (
    <LabPatientLookupModal onPatient={setPatient} onClose={() => (patient ? setFound(true) : onClose())} />
  );
}
