import { useRef, useState } from 'react';
import type { LabPatient } from '../services/labPatientsService';
import { CreateLabOrderModal } from './CreateLabOrderModal';
import { LabPatientLookupModal } from './LabPatientLookupModal';

/** From somebody at the counter to their order: first who it is, then what is to be tested. */
export function NewLabOrder({ onClose }: { onClose: () => void }) {
  const found = useRef<LabPatient>(undefined);
  const [patient, setPatient] = useState<LabPatient>();
  if (patient) return <CreateLabOrderModal patient={patient} onClose={onClose} />;
  return (
    <LabPatientLookupModal
      onPatient={taken => {
        found.current = taken;
      }}
      onClose={() => (found.current ? setPatient(found.current) : onClose())}
    />
  );
}
