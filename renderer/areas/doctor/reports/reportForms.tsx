import { asText } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { casualtyReport, incidentReport, medicalBill } from '#ui/print/medical/incidentReports';
import { MedicalDocumentDialog, type MedicalDocumentProps } from '#ui/print/medical/MedicalDocumentDialog';
import type { MedicalDocument } from '#ui/print/medical/medicalDocument';
import { finalReport } from '#ui/print/medical/reports';

const formOf = (document: MedicalDocument) => (props: MedicalDocumentProps) => (
  <MedicalDocumentDialog document={document} {...props} />
);

/** Nobody has gone home because a report is written: the day is that of the stay, or empty. */
const finalOfStay: MedicalDocument = {
  ...finalReport,
  start: about => ({
    ...finalReport.start?.(about),
    dischargeDate: dateOnly(asText(about.admission?.dischargeDate)),
  }),
};

export const FinalReportForm = formOf(finalOfStay);
export const IncidentReportForm = formOf(incidentReport);
export const MedicalBillReportForm = formOf(medicalBill);
export const CasualtyReportForm = formOf(casualtyReport);
