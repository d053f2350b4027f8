/*
 * Turns each medical document definition into a form component by handing it to the same factory.
 * The definitions hold the fields, starting values and saving, so a change to one form belongs
 * there and not here.
 */
import { fitnessToTravel, medicalCertificate, nextOfKinCertificate } from './certificates';
import { formOf } from './MedicalDocumentDialog';
import { mortalityReport } from './mortalityReport';
import { finalReport, interimReport, surgeonOpLog, traumaReport } from './reports';

export const MedicalCertificateForm = formOf(medicalCertificate);
export const TraumaReportForm = formOf(traumaReport);
export const InterimReportForm = formOf(interimReport);
export const FinalReportForm = formOf(finalReport);
export const FitnessToTravelForm = formOf(fitnessToTravel);
export const NextOfKinCertificateForm = formOf(nextOfKinCertificate);
export const MortalityReportForm = formOf(mortalityReport);
export const SurgeonOpLogForm = formOf(surgeonOpLog);
