import { casualtyReport, incidentReport, medicalBill } from '#ui/print/medical/incidentReports';
import { MedicalDocumentDialog, type MedicalDocumentProps } from '#ui/print/medical/MedicalDocumentDialog';
import type { MedicalDocument } from '#ui/print/medical/medicalDocument';

const formOf = (document: MedicalDocument) => (props: MedicalDocumentProps) => (
  <MedicalDocumentDialog document={document} {...props} />
);

export const IncidentReportForm = formOf(incidentReport);
export const MedicalBillReportForm = formOf(medicalBill);
export const CasualtyReportForm = formOf(casualtyReport);
