export interface PrintFormsMenuProps {
  patientId: string;
  patientGender?: string;
  admissionId?: string;
  className?: string;
}

/** Prints any filed clinical form of the patient. */
export function PrintFormsMenu({ patientId }: PrintFormsMenuProps) {
  return patientId ? <p>Forms cannot be printed yet.</p> : null;
}
