/*
 * Defines four clinical documents as data: the trauma, interim and final reports and the surgeon's
 * operation log. Each lists its sections in a small text notation that is parsed once, when the
 * module loads: field name, kind, label, then a unit after a bar or options after a colon. The
 * starting values are merged with the fields by name, and the same names are the keys of the saved
 * form data, so renaming a field also changes what is stored and which saved values are found
 * again. Summaries and titles are worked out from the values at the time of saving.
 */
import { dateOnly } from '#core/kit/dates';
import { medicalReportsService } from '../services/medicalReportsService';
import { type DocumentSubject, fieldsOf, firstText, type MedicalDocument } from './medicalDocument';

/** What an admission says already. */
const stayOf = ({ admission }: DocumentSubject) => ({
  admissionDate: dateOnly(admission?.admissionDate),
  ward: admission?.ward ?? '',
  admittingDiagnosis: admission?.admittingDiagnosis ?? '',
});

/**
 * Starts wholly empty, as it has no starting values of its own. The coma scale options must keep
 * their number as the first word, because the score is read from it: "4 Spontaneous", "5 Oriented"
 * and "6 Obeys" give 15. The total has the kind "sum" and is left out of the saved data until it
 * is above zero. Options are split at a comma and a space, so no option may contain these.
 */
export const traumaReport: MedicalDocument = {
  title: 'Trauma Report',
  filePrefix: 'Trauma_Report_',
  sections: [
    {
      title: 'Injury',
      fields: fieldsOf(`
        injuryDateTime moment Time of injury
        arrivalDateTime moment Time of arrival
        mechanism text Mechanism
        injuryType choice Type of injury: Blunt, Penetrating, Burn, Crush, Blast, Mixed`),
    },
    {
      title: 'Glasgow coma scale',
      fields: fieldsOf(`
        gcsE choice Eye: 4 Spontaneous, 3 To speech, 2 To pain, 1 None
        gcsV choice Verbal: 5 Oriented, 4 Confused, 3 Words, 2 Sounds, 1 None
        gcsM choice Motor: 6 Obeys, 5 Localises, 4 Withdraws, 3 Flexion, 2 Extension, 1 None
        gcsTotal sum Total`),
    },
    {
      title: 'Findings',
      fields: fieldsOf(`
        bodyRegions list Body regions: Head, Face, Neck, Chest, Abdomen, Pelvis, Spine, Arm, Hand, Leg, Foot
        examFindings long Examination findings
        investigations long Investigations
        diagnosis text Diagnosis`),
    },
    {
      title: 'Care',
      fields: fieldsOf(`
        treatment long Treatment given
        disposition choice Disposition: Admitted, Theatre, Intensive care, Transferred, Discharged, Died`),
    },
  ],
  save: {
    create: medicalReportsService.createTrauma,
    title: (_, patientName) => `Trauma Report — ${patientName}`,
    // The diagnosis comes first; the mechanism speaks for the report until there is one.
    summary: ({ diagnosis, mechanism }) => firstText(diagnosis, mechanism),
    of: 'encounter',
  },
};

/**
 * Belongs to an admission, and its payload says null where none is known.
 */
export const interimReport: MedicalDocument = {
  title: 'Interim Medical Report',
  filePrefix: 'Interim_Report_',
  // The report is dated today; the rest is copied from the stay, or left empty without one.
  start: about => ({ reportDate: about.today, ...stayOf(about) }),
  sections: [
    {
      title: 'Admission',
      fields: fieldsOf(`
        reportDate day Report date
        admissionDate day Admitted
        ward text Ward
        admittingDiagnosis text Admitting diagnosis`),
    },
    {
      title: 'Progress',
      fields: fieldsOf(`
        currentCondition choice Current condition: Stable, Improving, Guarded, Deteriorating, Critical
        progressSummary long Progress summary
        currentMedications long Current medications
        investigations long Investigations`),
    },
    {
      title: 'Plan',
      fields: fieldsOf(`
        plan long Plan
        expectedLos text Expected length of stay`),
    },
  ],
  save: {
    create: medicalReportsService.createInterim,
    title: (_, patientName) => `Interim Report – ${patientName}`,
    // Without a progress summary the report has no other text to fall back on.
    summary: ({ progressSummary }) => firstText(progressSummary),
    of: 'admission',
  },
};

/**
 * Shares the admission fields with the interim report, and adds the discharge and a final
 * diagnosis.
 */
export const finalReport: MedicalDocument = {
  title: 'Final Medical Report',
  filePrefix: 'Final_Report_',
  // The report date and the discharge date both start as today.
  start: about => ({ reportDate: about.today, dischargeDate: about.today, ...stayOf(about) }),
  sections: [
    {
      title: 'Admission',
      fields: fieldsOf(`
        reportDate day Report date
        admissionDate day Admitted
        dischargeDate day Discharged
        ward text Ward
        admittingDiagnosis text Admitting diagnosis
        finalDiagnosis text Final diagnosis`),
    },
    {
      title: 'Hospital course',
      fields: fieldsOf(`
        hospitalCourseSummary long Summary of the stay
        proceduresPerformed long Procedures performed
        significantFindings long Significant findings`),
    },
    {
      title: 'Discharge',
      fields: fieldsOf(`
        conditionAtDischarge choice Condition at discharge: Recovered, Improved, Unchanged, Worse, Died
        dischargeMedications long Discharge medications
        followUpPlan long Follow-up plan`),
    },
  ],
  save: {
    create: medicalReportsService.createFinal,
    title: (_, patientName) => `Final Medical Report — ${patientName}`,
    // Only the account of the stay is shortened: 250 characters become 200, while a final
    // diagnosis is kept whole.
    summary: ({ finalDiagnosis, hospitalCourseSummary }) =>
      firstText(finalDiagnosis) || firstText(hospitalCourseSummary).slice(0, 200),
    of: 'admission',
  },
};

/**
 * Names no owner besides the patient, so its payload carries neither a visit nor an admission, and
 * it can be saved only when the patient's own id is known. The blood loss has a unit, which is
 * added on paper only: "300" is saved and "300 mL" is printed.
 */
export const surgeonOpLog: MedicalDocument = {
  title: 'Surgeon Operation Log',
  filePrefix: 'Surgeon_Op_Log_',
  // The person signed in is put down as the surgeon until another name is typed.
  start: ({ clinician }) => ({ surgeonName: clinician }),
  sections: [
    {
      title: 'Operation',
      fields: fieldsOf(`
        operationDate moment Start
        operationEndTime time End
        procedureName text Procedure`),
    },
    {
      title: 'Team',
      fields: fieldsOf(`
        surgeonName text Surgeon
        assistantSurgeon text Assistant surgeon
        anaesthetist text Anaesthetist
        anaesthesiaType choice Anaesthesia: General, Spinal, Epidural, Regional block, Local, Sedation
        scrubNurse text Scrub nurse
        circulatingNurse text Circulating nurse`),
    },
    {
      title: 'Diagnosis',
      fields: fieldsOf(`
        preOpDiagnosis text Preoperative diagnosis
        postOpDiagnosis text Postoperative diagnosis
        indication long Indication`),
    },
    {
      title: 'Findings and procedure',
      fields: fieldsOf(`
        operativeFindings long Operative findings
        procedureDetails long Procedure in detail
        specimens text Specimens
        drains text Drains
        estimatedBloodLoss text Estimated blood loss | mL
        complications long Complications
        woundClassification choice Wound: Clean, Clean-contaminated, Contaminated, Dirty
        asaClass choice ASA class: I, II, III, IV, V, VI`),
    },
    { title: 'After the operation', fields: fieldsOf('postOpInstructions long Postoperative instructions') },
  ],
  save: {
    create: medicalReportsService.createSurgeonOpLog,
    // The operation is named by its procedure, and by its patient while that is empty.
    title: ({ procedureName }, patientName) => `Surgeon Op Log — ${firstText(procedureName) || patientName}`,
    // The preoperative diagnosis stands in for a procedure that is not typed yet.
    summary: ({ procedureName, preOpDiagnosis }) => firstText(procedureName, preOpDiagnosis),
  },
};
