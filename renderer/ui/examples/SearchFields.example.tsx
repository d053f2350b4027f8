/*
 * Shows a patient search and a doctor search side by side, each a controlled field whose choice
 * sits in its own state and starts as null, meaning nobody is chosen yet.
 */
import { SimpleGrid } from '@mantine/core';
import { useState } from 'react';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';

export function SearchFields() {
  const [patient, setPatient] = useState<FoundPatient | null>(null);
  const [doctor, setDoctor] = useState<FoundStaff | null>(null);
  return (
    <SimpleGrid cols={2} p="lg" maw={760}>
      <PatientSearch label="Patient" required value={patient} onChange={setPatient} />
      <StaffSearch label="Doctor" staffRole="Doctor" value={doctor} onChange={setDoctor} />
    </SimpleGrid>
  );
}
