export interface ClinicalFormPanelProps {
  formCode: string;
  patientId: string;
  admissionId?: string;
  currentUserId?: string;
  onSave?: () => void;
  onSign?: () => void;
}

/** One built-in form of a patient: its latest entry, with amending, signing off and printing. */
export function ClinicalFormPanel({ formCode }: ClinicalFormPanelProps) {
  return <p>{formCode} cannot be shown yet.</p>;
}
