import { SimpleGrid } from '@mantine/core';
import { useState } from 'react';
import { DiagnosisSearch, type FoundDiagnosis } from '#ui/inputs/DiagnosisSearch';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';

export function SearchFields() {
  const [patient, setPatient] = useState<FoundPatient | null>(null);
  const [doctor, setDoctor] = useState<FoundStaff | null>(null);
  const [diagnosis, setDiagnosis] = useState<FoundDiagnosis | null>({
    id: '1',
    label: 'Malaria, unspecified',
    code: 'B54',
  });
  return (
    <SimpleGrid cols={2} p="lg" maw={760}>
      <PatientSearch label="Patient" required value={patient} onChange={setPatient} />
      <StaffSearch label="Doctor" staffRole="Doctor" value={doctor} onChange={setDoctor} />
      <DiagnosisSearch label="Diagnosis" value={diagnosis} onChange={setDiagnosis} />
    </SimpleGrid>
  );
}
