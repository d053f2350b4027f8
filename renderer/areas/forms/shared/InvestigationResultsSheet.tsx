export interface InvestigationResultsSheetProps {
  patientId: string;
  admissionId?: string;
  readOnly?: boolean;
}

export function InvestigationResultsSheet(_props: InvestigationResultsSheetProps) {
  return <p>This sheet cannot be shown yet.</p>;
}
