/*
 * Describes the incident report, the casualty report and the medical bill as data for the shared
 * form, paper and saving. Each line of a field list gives the key of the value, its kind, its
 * label and, for a choice, the options after a colon. The summary functions read the values by
 * those same keys, so a renamed field has to be renamed there as well. The two reports are tied to
 * an encounter; the bill is not.
 */
import { formatMoney } from '#core/display/money';
import { dateOnly } from '#core/kit/dates';
import { medicalReportsService } from '../services/medicalReportsService';
import { fieldsOf, firstText, type MedicalDocument } from './medicalDocument';

export const incidentReport: MedicalDocument = {
  title: 'Critical Incident Report',
  filePrefix: 'Critical_Incident_',
  sections: [
    {
      title: 'Incident',
      fields: fieldsOf(`
        incidentDateTime moment When it happened
        location text Where
        incidentType choice Type: Medication error, Fall, Wrong patient, Equipment failure, Infection, Pressure injury, Violence, Other
        severity choice Severity: No harm, Minor harm, Moderate harm, Severe harm, Death
        description long What happened`),
    },
    {
      title: 'Patient',
      fields: fieldsOf(`
        statusBefore long Condition before
        statusAfter long Condition after
        actionsTaken long What was done`),
    },
    {
      title: 'Learning',
      fields: fieldsOf(`
        contributingFactors long Contributing factors
        witnesses text Witnesses
        recommendations long Recommendations`),
    },
  ],
  save: {
    create: medicalReportsService.createIncident,
    title: (_, patientName) => `Critical Incident Report — ${patientName}`,
    // The whole description stays in the form data; the summary takes its first 200 characters,
    // and is empty where nothing was written.
    summary: ({ description }) => firstText(description).slice(0, 200),
    of: 'encounter',
  },
};

export const casualtyReport: MedicalDocument = {
  title: 'Casualty Report',
  filePrefix: 'Casualty_Report_',
  sections: [
    {
      title: 'Arrival',
      fields: fieldsOf(`
        arrivalDateTime moment Time of arrival
        modeOfArrival choice Mode of arrival: Walked in, Ambulance, Police, Brought by family, Referred
        triageCategory choice Triage category: 1 Resuscitation, 2 Emergency, 3 Urgent, 4 Semi-urgent, 5 Non-urgent
        chiefComplaint text Chief complaint`),
    },
    {
      title: 'Findings',
      fields: fieldsOf(`
        hpi long History of present illness
        examFindings long Examination findings
        investigations long Investigations
        diagnosis text Diagnosis`),
    },
    {
      title: 'Care',
      fields: fieldsOf(`
        treatmentGiven long Treatment given
        disposition choice Disposition: Admitted, Theatre, Transferred, Discharged, Left against advice, Died`),
    },
  ],
  save: {
    create: medicalReportsService.createCasualty,
    title: (_, patientName) => `Casualty Report — ${patientName}`,
    // The diagnosis goes first and the complaint stands in for it: with "Burn" as the complaint
    // and no diagnosis yet, the summary is "Burn".
    summary: ({ diagnosis, chiefComplaint }) => firstText(diagnosis, chiefComplaint),
    of: 'encounter',
  },
};

export const medicalBill: MedicalDocument = {
  title: 'Medical Bill',
  filePrefix: 'Medical_Bill_',
  // Takes over what the admission already knows. Without an admission the ward and the diagnosis
  // start as empty texts, and the bill can still be filled in by hand.
  start: ({ today, admission }) => ({
    billDate: today,
    admissionDate: dateOnly(admission?.admissionDate),
    ward: admission?.ward ?? '',
    diagnosis: admission?.diagnosis ?? '',
  }),
  sections: [
    {
      title: 'Stay',
      fields: fieldsOf(`
        billDate day Bill date
        admissionDate day Admitted
        dischargeDate day Discharged
        ward text Ward
        diagnosis text Diagnosis`),
    },
    {
      title: 'Charges',
      fields: fieldsOf(`
        items bill Charges
        grandTotal sum Grand total`),
    },
    {
      title: 'Payment',
      fields: fieldsOf(`
        paymentMethod choice Payment method: Cash, Card, Bank transfer, Insurance, Waived
        insuranceProvider text Insurer
        insurancePolicyNo text Policy number`),
    },
  ],
  save: {
    create: medicalReportsService.createMedicalBill,
    title: (_, patientName) => `Medical Bill — ${patientName}`,
    // Reads the total that the form keeps under grandTotal and does not add up the items again, so
    // the two have to agree before saving.
    summary: ({ grandTotal }) => `Total: ${formatMoney(firstText(grandTotal))}`,
  },
};
