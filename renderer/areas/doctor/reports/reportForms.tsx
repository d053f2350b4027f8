/*
 * Adapts shared print documents to a doctor's work and turns each into a form component. Two are
 * used as they are; the final report and the casualty report get their own starting values from
 * the stay or the visit.
 */
import { asText, firstOf } from '#core/kit/answers';
import { dateOnly, localMoment } from '#core/kit/dates';
import { casualtyReport, incidentReport, medicalBill } from '#ui/print/medical/incidentReports';
import { formOf } from '#ui/print/medical/MedicalDocumentDialog';
import { allFields, type MedicalDocument } from '#ui/print/medical/medicalDocument';
import { finalReport } from '#ui/print/medical/reports';

/** Nobody has gone home because a report is written: the day is that of the stay, or empty. */
const finalOfStay: MedicalDocument = {
  ...finalReport,
  // The discharge date must follow the spread, so that it replaces whatever the shared report
  // starts with.
  start: about => ({
    ...finalReport.start?.(about),
    dischargeDate: dateOnly(about.admission?.dischargeDate),
  }),
};

/**
 * Taken from the form's own options, so a prefilled level is one that can be chosen.
 */
const levels = allFields(casualtyReport).find(({ name }) => name === 'triageCategory')?.options ?? [];

/** What the emergency department has written down already. */
const casualtyOfVisit: MedicalDocument = {
  ...casualtyReport,
  start: ({ encounter }) => {
    // The first digit decides: a priority of "level 2" picks the option starting with "2". Without
    // a digit the field stays empty.
    const level = /\d/.exec(asText(encounter?.priority))?.[0];
    return {
      arrivalDateTime: localMoment(asText(encounter?.arrivalDate)),
      triageCategory: levels.find(each => level && each.startsWith(level)) ?? '',
      chiefComplaint: asText(firstOf(encounter?.chiefComplaint)),
    };
  },
};

export const FinalReportForm = formOf(finalOfStay);
export const IncidentReportForm = formOf(incidentReport);
export const MedicalBillReportForm = formOf(medicalBill);
export const CasualtyReportForm = formOf(casualtyOfVisit);
