export interface PatientFormsTabProps {
  patientId: string;
  encounterId?: string;
  encounterType?: string;
  admissionId?: string;
  departmentId?: string;
  /** Nothing more is recorded of this patient. */
  readOnly?: boolean;
}

/** Everything that was filled in for one patient on the facility's own forms, and a way to fill one. */
export function PatientFormsTab(_props: PatientFormsTabProps) {
  return <p>The facility's forms cannot be shown yet.</p>;
}
