/*
 * Contributes the operative report to the patient area's views: the merged interface types its
 * props, and parts supplies the component.
 */
import type { PatientParts } from '#areas/patients/services/patientParts';
import type { OperativeReportDocumentProps } from './report/OperativeReportDocument';
import { OperativeReportDocument } from './shared/reportDialog';

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    operativeReport: OperativeReportDocumentProps;
  }
}

export const parts: PatientParts = { views: { operativeReport: OperativeReportDocument } };
