/**
 * Holds the addresses of the clinics' own records as patterns built from two prefixes, one for the
 * department and one for a patient enrolled in it. `DEPARTMENT_ROUTES` spreads them in after its
 * own entries, so a name used in both places would take the address given here. Unlike the entries
 * there, these are bare addresses without a method: reading and writing can share one name, and
 * the method is not recorded here. Words after a colon are placeholders that must match the ids
 * given with a call.
 */
const DEPARTMENT = '/department-workspace/:id';
/**
 * Builds on the department prefix, so whatever starts with it needs both `id` and `enrolment`:
 * `ncdCondition` becomes
 * "/department-workspace/:id/enrolments/:enrolment/ncd/conditions/:condition" and needs a third
 * id. The two waitlist entries, for ENT and for surgery, hang on the department instead and are
 * found without an enrolment, although `surgeryWaitlist` itself lies below the patient.
 */
const PATIENT = `${DEPARTMENT}/enrolments/:enrolment`;

/** What the clinics keep beside the enrolment, each under a path of its own; the names are those of their calls. */
export const CLINIC_ROUTES = {
  /** A month's return of a clinic: "dental", "ncd", "sti". Its versions and approval stand below it. */
  clinicReturn: `${DEPARTMENT}/returns/:clinic`,
  clinicReturnApproval: `${DEPARTMENT}/returns/:clinic/approval`,

  dentalRegister: `${DEPARTMENT}/dental`,
  periodontal: `${PATIENT}/dental/periodontal`,
  dentalTreatmentPlan: `${PATIENT}/dental/treatment-plan`,
  dentalEntry: `${PATIENT}/dental/entries/:entry`,
  dentalVisit: `${PATIENT}/dental/visits/:visit/completion`,
  dentalConsent: `${PATIENT}/dental/consent`,

  ncdRegister: `${DEPARTMENT}/ncd`,
  ncdCatalogue: `${DEPARTMENT}/ncd/catalogue`,
  ncdPatient: `${PATIENT}/ncd`,
  ncdTrends: `${PATIENT}/ncd/trends`,
  ncdConditions: `${PATIENT}/ncd/conditions`,
  ncdCondition: `${PATIENT}/ncd/conditions/:condition`,
  ncdComplications: `${PATIENT}/ncd/complications`,
  chronicCareReviews: `${PATIENT}/ncd/reviews`,

  oncologyRegistry: `${DEPARTMENT}/oncology`,
  cycles: `${PATIENT}/oncology/plans/:plan/cycles`,
  cycle: `${PATIENT}/oncology/plans/:plan/cycles/:cycle`,

  obstetricsBoard: `${DEPARTMENT}/obstetrics`,
  obstetricsMother: `${PATIENT}/obstetrics`,
  maternityHivStatus: `${PATIENT}/obstetrics/hiv-status`,
  pregnancies: `${PATIENT}/obstetrics/pregnancies`,
  ancVisits: `${PATIENT}/obstetrics/pregnancies/:pregnancy/visits`,
  pregnancyEnd: `${PATIENT}/obstetrics/pregnancies/:pregnancy/end`,
  gynecologyRecall: `${DEPARTMENT}/gynecology`,
  pediatricsBoard: `${DEPARTMENT}/pediatrics`,
  eyeBoard: `${DEPARTMENT}/ophthalmology`,

  entBoard: `${DEPARTMENT}/ent`,
  entWaitlistEntry: `${DEPARTMENT}/ent/waitlist/:entry`,
  entExams: `${PATIENT}/ent/exams`,
  audiograms: `${PATIENT}/ent/audiograms`,
  tympanograms: `${PATIENT}/ent/tympanograms`,

  psychBoard: `${DEPARTMENT}/psychiatry`,
  psychCatalogue: `${DEPARTMENT}/psychiatry/catalogue`,
  psychPatient: `${PATIENT}/psychiatry`,
  psychMeasures: `${PATIENT}/psychiatry/measures`,
  riskAssessments: `${PATIENT}/psychiatry/risk-assessments`,

  stiBoard: `${DEPARTMENT}/sti`,
  stiCatalogue: `${DEPARTMENT}/sti/catalogue`,
  stiClinicians: `${DEPARTMENT}/sti/clinicians`,
  stiReturnPdf: `${DEPARTMENT}/returns/sti/pdf`,
  stiPatient: `${PATIENT}/sti`,
  stiEpisodes: `${PATIENT}/sti/episodes`,
  stiEpisode: `${PATIENT}/sti/episodes/:episode`,
  stiEpisodeEnd: `${PATIENT}/sti/episodes/:episode/end`,
  stiEpisodeReopening: `${PATIENT}/sti/episodes/:episode/reopening`,
  stiReviews: `${PATIENT}/sti/episodes/:episode/reviews`,
  stiVisit: `${PATIENT}/sti/visits/:visit`,
  stiVisitPdf: `${PATIENT}/sti/visits/:visit/pdf`,
  stiVisitSignature: `${PATIENT}/sti/visits/:visit/signature`,
  stiVisitVoid: `${PATIENT}/sti/visits/:visit/void`,
  stiLabs: `${PATIENT}/sti/visits/:visit/labs`,
  stiLabResults: `${PATIENT}/sti/visits/:visit/labs/results`,
  stiPrescriptions: `${PATIENT}/sti/visits/:visit/prescriptions`,
  stiClinicianReview: `${PATIENT}/sti/visits/:visit/clinician-review`,

  hivBoard: `${DEPARTMENT}/hiv`,

  surgeryBoard: `${DEPARTMENT}/surgery`,
  surgeryCatalogue: `${DEPARTMENT}/surgery/catalogue`,
  surgeryPatient: `${PATIENT}/surgery`,
  surgeryWaitlist: `${PATIENT}/surgery/waitlist`,
  surgeryWaitlistEntry: `${DEPARTMENT}/surgery/waitlist/:entry`,

  emergencyBoard: `${DEPARTMENT}/emergency`,
  emergencyPatient: `${PATIENT}/emergency`,
  criticalBoard: `${DEPARTMENT}/critical-care`,
  criticalPatient: `${PATIENT}/critical-care`,
} as const;
