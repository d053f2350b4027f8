import { fitnessToTravel, medicalCertificate, nextOfKinCertificate } from './certificates';
import { MedicalDocumentDialog, type MedicalDocumentProps } from './MedicalDocumentDialog';
import type { MedicalDocument } from './medicalDocument';
import { mortalityReport } from './mortalityReport';
import { finalReport, interimReport, surgeonOpLog, traumaReport } from './reports';

const formOf = (document: MedicalDocument) => (props: MedicalDocumentProps) => (
  <MedicalDocumentDialog document={document} {...props} />
);

export const MedicalCertificateForm = formOf(medicalCertificate);
export const TraumaReportForm = formOf(traumaReport);
export const InterimReportForm = formOf(interimReport);
export const FinalReportForm = formOf(finalReport);
export const FitnessToTravelForm = formOf(fitnessToTravel);
export const NextOfKinCertificateForm = formOf(nextOfKinCertificate);
export const MortalityReportForm = formOf(mortalityReport);
export const SurgeonOpLogForm = formOf(surgeonOpLog);
