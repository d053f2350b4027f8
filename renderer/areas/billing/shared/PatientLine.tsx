import { Text } from '@mantine/core';
import { wholeNumbers } from '#ui/page/wholeNumbers';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { usePatientFacts } from './usePatientFacts';
import './billing-options.css';

interface PatientLineProps {
  patient: IdentifiedPatient & { _id: string };
  name: string;
  /** What of theirs it is about: "INV-2026-000123". */
  about?: string | false;
}

/** Whose money it is, at the head of a dialog: two patients may have one name. */
export function PatientLine({ patient, name, about }: PatientLineProps) {
  const facts = usePatientFacts(patient);
  return (
    <>
      <Text span inherit fw={600} c="gray.9">
        {name || 'Unknown patient'}
      </Text>
      <Text span inherit fw={400}>
        {facts && wholeNumbers(` · ${facts}`)}
        {about && ' · '}
        {about && <span className="bl-about">{about}</span>}
      </Text>
    </>
  );
}
