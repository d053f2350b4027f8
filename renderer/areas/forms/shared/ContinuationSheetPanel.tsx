export interface ContinuationSheetPanelProps {
  patientId: string;
  admissionId?: string;
  currentUserId?: string;
  readOnly?: boolean;
}

export function ContinuationSheetPanel(_props: ContinuationSheetPanelProps) {
  return <p>This sheet cannot be shown yet.</p>;
}
