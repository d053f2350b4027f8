import { openPdf } from '#areas/forms/services/pdfWindow';
import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, writtenRecord } from '#core/kit/answers';
import { fillPath, queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { saveFile } from '#ui/files/saveFile';
import { getSupportFacility, type Ids, readDepartment, writeDepartment } from '../departmentCalls';
import { DEPARTMENT_ROUTES, type DepartmentRoute } from '../departmentRoutes';

/** A clinic's register, board or catalogue. */
const ofDepartment =
  (route: DepartmentRoute) =>
  async (departmentId: string, query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readDepartment(route, [departmentId], query, signal));

/** What a clinic keeps of one enrolled patient. */
const ofPatient =
  (route: DepartmentRoute) =>
  async (
    departmentId: string,
    enrolmentId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Fields> =>
    expectRecord(await readDepartment(route, [departmentId, enrolmentId], query, signal));

/** The entries of one kind that a clinic keeps of an enrolled patient. */
const entriesOf =
  (route: DepartmentRoute) =>
  async (departmentId: string, enrolmentId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readDepartment(route, [departmentId, enrolmentId], undefined, signal));

type Given = readonly [departmentId: string, ...records: string[], body: object];

/** A write: the department, the records that it is about, and last what is sent. */
const writes =
  (method: 'post' | 'patch', route: DepartmentRoute) =>
  async (...given: Given): Promise<Partial<Fields>> =>
    writtenRecord(
      await writeDepartment(method, route, given.slice(0, -1) as unknown as Ids, given.at(-1) as object),
    );

const adds = (route: DepartmentRoute) => writes('post', route);
const changes = (route: DepartmentRoute) => writes('patch', route);

/** Adds a record of a patient, or changes the one that is named. */
const saves =
  (all: DepartmentRoute, one: DepartmentRoute) =>
  (departmentId: string, enrolmentId: string, id: string | undefined, body: object) =>
    id ? changes(one)(departmentId, enrolmentId, id, body) : adds(all)(departmentId, enrolmentId, body);

/** Marks a record as entered in error; it stays, with the reason. */
const voids =
  (route: DepartmentRoute) => (departmentId: string, enrolmentId: string, id: string, reason: string) =>
    adds(route)(departmentId, enrolmentId, id, { reason });

export interface Month {
  year: number;
  /** 1 to 12 */
  month: number;
}

/** A month's return as the clinic has it so far. */
const monthly =
  (clinic: string) =>
  async (departmentId: string, month: Month, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await readDepartment('clinicReturn', [departmentId, clinic], { ...month }, signal));
const submits = (clinic: string) => (departmentId: string, report: Month & Fields) =>
  adds('clinicReturn')(departmentId, clinic, report);
const approves = (clinic: string) => (departmentId: string, approval: Month & Fields) =>
  adds('clinicReturnApproval')(departmentId, clinic, approval);

/** Shows a paper that the server draws; where no window opens, it is saved. */
export async function printDepartmentPdf(address: string, name: string): Promise<void> {
  const supportFacilityId = getSupportFacility();
  const and = address.includes('?') ? '&' : '?';
  const asked = address + queryOf({ supportFacilityId }).replace('?', and);
  const file = await apiClient.getBlob(asked, status => `Print failed (${status})`);
  if (!openPdf(file)) await saveFile({ name, content: file, type: 'application/pdf' });
}

/** The clinics' own calls. Each panel reads its answers with a reader of its own. */
export const clinicCalls = {
  dentalRegister: ofDepartment('dentalRegister'),
  dentalChart: ofPatient('dentalChart'),
  addDentalEntry: adds('dentalEntries'),
  voidDentalEntry: voids('dentalEntryVoid'),
  listPeriodontal: entriesOf('periodontal'),
  addPeriodontal: adds('periodontal'),
  dentalTreatmentPlan: ofPatient('dentalTreatmentPlan'),
  updateDentalEntry: changes('dentalEntry'),
  completeDentalVisit: adds('dentalVisit'),
  captureDentalConsent: adds('dentalConsent'),
  dentalMonthly: monthly('dental'),
  submitDentalMonthly: submits('dental'),
  approveDentalMonthly: approves('dental'),

  ncdRegister: ofDepartment('ncdRegister'),
  ncdCatalogue: ofDepartment('ncdCatalogue'),
  ncdPatient: ofPatient('ncdPatient'),
  ncdTrends: ofPatient('ncdTrends'),
  addNcdCondition: adds('ncdConditions'),
  updateNcdCondition: changes('ncdCondition'),
  voidNcdCondition: (...[departmentId, enrolmentId, id, reason]: readonly [string, string, string, string]) =>
    writeDepartment('delete', 'ncdCondition', [departmentId, enrolmentId, id], { reason }),
  addNcdComplication: adds('ncdComplications'),
  saveChronicCareReview: adds('chronicCareReviews'),
  ncdMonthly: monthly('ncd'),
  submitNcdMonthly: submits('ncd'),

  oncologyRegistry: ofDepartment('oncologyRegistry'),
  oncologyCatalogue: ofDepartment('oncologyCatalogue'),
  oncologyPatient: ofPatient('oncologyPatient'),
  saveTumour: saves('tumours', 'tumour'),
  saveTreatmentCourse: saves('treatmentCourses', 'treatmentCourse'),
  oncologyMonthly: monthly('oncology'),
  submitOncologyMonthly: submits('oncology'),
  approveOncologyMonthly: approves('oncology'),
  addCycle: adds('cycles'),
  updateCycle: changes('cycle'),

  obstetricsBoard: ofDepartment('obstetricsBoard'),
  obstetricsMother: ofPatient('obstetricsMother'),
  maternityHivStatus: ofPatient('maternityHivStatus'),
  registerPregnancy: adds('pregnancies'),
  recordAncVisit: adds('ancVisits'),
  closePregnancy: adds('pregnancyEnd'),
  gynecologyRecall: ofDepartment('gynecologyRecall'),
  pediatricsBoard: ofDepartment('pediatricsBoard'),
  eyeBoard: ofDepartment('eyeBoard'),

  entBoard: ofDepartment('entBoard'),
  entPatient: ofPatient('entPatient'),
  entExamCatalogue: ofDepartment('entCatalogue'),
  addEntExam: adds('entExams'),
  addAudiogram: adds('audiograms'),
  addTympanogram: adds('tympanograms'),
  addToEntWaitlist: adds('entWaitlist'),
  updateEntWaitlist: changes('entWaitlistEntry'),
  entMonthly: monthly('ent'),
  submitEntMonthly: submits('ent'),
  approveEntMonthly: approves('ent'),

  psychBoard: ofDepartment('psychBoard'),
  psychCatalogue: ofDepartment('psychCatalogue'),
  psychPatient: ofPatient('psychPatient'),
  addPsychMeasure: adds('psychMeasures'),
  addRiskAssessment: adds('riskAssessments'),

  stiBoard: ofDepartment('stiBoard'),
  stiCatalogue: ofDepartment('stiCatalogue'),
  /** The members who can be booked for a review. */
  stiClinicians: async (departmentId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await readDepartment('stiClinicians', [departmentId], undefined, signal),
      'clinicians',
      'members',
    ),
  stiPatient: ofPatient('stiPatient'),
  openStiEpisode: adds('stiEpisodes'),
  updateStiEpisode: changes('stiEpisode'),
  closeStiEpisode: adds('stiEpisodeEnd'),
  reopenStiEpisode: adds('stiEpisodeReopening'),
  addStiReview: adds('stiReviews'),
  updateStiVisit: changes('stiVisit'),
  signStiVisit: adds('stiVisitSignature'),
  voidStiVisit: adds('stiVisitVoid'),
  orderStiLabs: adds('stiLabs'),
  syncStiLabs: adds('stiLabResults'),
  prescribeSti: adds('stiPrescriptions'),
  bookStiClinicianReview: adds('stiClinicianReview'),
  printStiVisit: (departmentId: string, enrolmentId: string, visitId: string) =>
    printDepartmentPdf(
      fillPath(DEPARTMENT_ROUTES.stiVisitPdf, departmentId, enrolmentId, visitId),
      'sti-visit.pdf',
    ),
  stiMonthly: monthly('sti'),
  submitStiMonthly: submits('sti'),
  /** `more` asks for the paper layout or one version. */
  printStiMonthly: (departmentId: string, month: Month, more: Readonly<Record<string, string>> = {}) =>
    printDepartmentPdf(
      `${fillPath(DEPARTMENT_ROUTES.stiReturnPdf, departmentId)}${queryOf({ ...month, ...more })}`,
      `sti-return-${month.year}-${month.month}.pdf`,
    ),

  hivBoard: ofDepartment('hivBoard'),
  hivCatalogue: ofDepartment('hivCatalogue'),
  hivPatient: ofPatient('hivPatient'),
  saveHivVisit: saves('hivVisits', 'hivVisit'),
  signHivVisit: adds('hivVisitSignature'),
  voidHivVisit: voids('hivVisitVoid'),
  prescribeHiv: adds('hivPrescriptions'),
  addHivLab: adds('hivLabs'),
  reviewHivLab: adds('hivLabReview'),
  voidHivLab: voids('hivLabVoid'),
  orderHivLabs: adds('hivLabOrders'),
  syncHivLabs: adds('hivLabResults'),
  saveHivInfant: saves('hivInfants', 'hivInfant'),
  voidHivInfant: voids('hivInfantVoid'),
  saveHivContact: saves('hivContacts', 'hivContact'),
  voidHivContact: voids('hivContactVoid'),
  hivMonthly: monthly('hiv'),
  submitHivMonthly: submits('hiv'),
  approveHivMonthly: approves('hiv'),

  surgeryBoard: ofDepartment('surgeryBoard'),
  surgeryCatalogue: ofDepartment('surgeryCatalogue'),
  surgeryPatient: ofPatient('surgeryPatient'),
  surgeryPatientWaitlist: ofPatient('surgeryWaitlist'),
  addToSurgeryWaitlist: adds('surgeryWaitlist'),
  updateSurgeryWaitlist: changes('surgeryWaitlistEntry'),
  surgeryMonthly: monthly('surgery'),
  submitSurgeryMonthly: submits('surgery'),
  approveSurgeryMonthly: approves('surgery'),

  emergencyBoard: ofDepartment('emergencyBoard'),
  emergencyPatient: ofPatient('emergencyPatient'),
  edMonthly: monthly('emergency'),
  submitEdMonthly: submits('emergency'),
  approveEdMonthly: approves('emergency'),

  /** Of intensive care or the newborn unit: `{ unit: 'icu' }`. */
  criticalBoard: ofDepartment('criticalBoard'),
  criticalPatient: ofPatient('criticalPatient'),
};
