/*
 * Builds the calls for clinic registers, patient charts and monthly returns from a few small
 * factories, each bound to a route or clinic name. Reads go through `readDepartment` and then
 * `expectRecord` or `expectList`; what `writes` makes goes through `writeDepartment` and then
 * `writtenRecord`. `saves`, `voids`, `submits` and `approves` only arrange arguments for `writes`;
 * in `saves` an undefined or empty id means a new record. Papers take another path: their address
 * is built first, and `printDepartmentPdf` fetches it to show or save. Answers stay plain
 * `Fields`, so callers have to read them before they rely on a value.
 */
import { openPdf } from '#areas/forms/services/pdfWindow';
import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, writtenRecord } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { saveFile } from '#ui/files/saveFile';
import { departmentAddress, getSupportFacility, readDepartment, writeDepartment } from '../departmentCalls';
import type { DepartmentRoute } from '../departmentRoutes';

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

/**
 * A tuple with an open middle: the department comes first, the body last, and any number of record
 * ids may stand between them, in the order in which the route gets them. `updateCycle('d1', 'e1',
 * 'c1', body)` passes ['d1', 'e1', 'c1'] on and sends `body`. The type fixes neither how many ids
 * there are nor what they mean, so a caller has to know which ones the route needs, and may never
 * leave out the body, since the last argument is always taken for it.
 */
type Given = readonly [departmentId: string, ...records: string[], body: object];

/** A write: the department, the records that it is about, and last what is sent. */
const writes =
  (route: DepartmentRoute) =>
  async (...given: Given): Promise<Partial<Fields>> =>
    writtenRecord(await writeDepartment(route, given.slice(0, -1) as string[], given.at(-1) as object));

/** Adds a record of a patient, or changes the one that is named. */
const saves =
  (add: DepartmentRoute, update: DepartmentRoute) =>
  (departmentId: string, enrolmentId: string, id: string | undefined, body: object) =>
    id ? writes(update)(departmentId, enrolmentId, id, body) : writes(add)(departmentId, enrolmentId, body);

/** Marks a record as entered in error; it stays, with the reason. */
const voids =
  (route: DepartmentRoute) => (departmentId: string, enrolmentId: string, id: string, reason: string) =>
    writes(route)(departmentId, enrolmentId, id, { reason });

/**
 * Names the month of a return wherever one is read, submitted, approved or printed. Reading and
 * printing put both numbers into the query, while submitting and approving carry them in the body.
 * `Date.getMonth()` counts from 0, so its value needs one added: March is 3 here. The number is
 * not padded either, which makes the file name of a printed return `sti-return-2025-3.pdf`.
 */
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
/**
 * The clinic's name takes the place of a record id, so `submits('dental')('d1', report)` gives the
 * route ['d1', 'dental']. The report goes out whole, with its year and month beside the figures,
 * because nothing else in the call tells the server which month is meant.
 */
const submits = (clinic: string) => (departmentId: string, report: Month & Fields) =>
  writes('submitClinicReturn')(departmentId, clinic, report);
/**
 * Takes the same shape as a submission but has its own route. Not every clinic below offers it:
 * the returns of 'ncd' and 'sti' can be submitted here, but have no call that approves them.
 */
const approves = (clinic: string) => (departmentId: string, approval: Month & Fields) =>
  writes('approveClinicReturn')(departmentId, clinic, approval);

/** Shows a paper that the server draws; where no window opens, it is saved. */
export async function printDepartmentPdf(address: string, name: string): Promise<void> {
  // Added here for every paper, so the callers that build an address need not think of it.
  const supportFacilityId = getSupportFacility();
  // An address may already carry a query, as that of the monthly STI return does with its year and
  // month. A second '?' would not start a new query but become part of the last value.
  const and = address.includes('?') ? '&' : '?';
  // `queryOf` starts its text with '?', which is exchanged for the sign that fits. With an address
  // ending in '?year=2025&month=3', '?supportFacilityId=f1' becomes '&supportFacilityId=f1'; with
  // a bare address it keeps its '?'. `replace` with a string touches the first match only, and
  // leaves an empty text as it is.
  const asked = address + queryOf({ supportFacilityId }).replace('?', and);
  // Waited for before anything is shown: a failed fetch rejects here with the status in its
  // message, and neither a window nor a file follows.
  const file = await apiClient.getBlob(asked, status => `Print failed (${status})`);
  // `name` matters only on this second way, as the file's name. Saving is awaited, so the caller's
  // promise settles once the file has been dealt with, and a failure to save reaches the caller
  // too.
  if (!openPdf(file)) await saveFile({ name, content: file, type: 'application/pdf' });
}

/** The clinics' own calls. Each panel reads its answers with a reader of its own. */
export const clinicCalls = {
  dentalRegister: ofDepartment('dentalRegister'),
  dentalChart: ofPatient('dentalChart'),
  addDentalEntry: writes('addDentalEntry'),
  voidDentalEntry: voids('voidDentalEntry'),
  listPeriodontal: entriesOf('periodontal'),
  addPeriodontal: writes('addPeriodontal'),
  dentalTreatmentPlan: ofPatient('dentalTreatmentPlan'),
  updateDentalEntry: writes('updateDentalEntry'),
  completeDentalVisit: writes('completeDentalVisit'),
  captureDentalConsent: writes('captureDentalConsent'),
  dentalMonthly: monthly('dental'),
  submitDentalMonthly: submits('dental'),
  approveDentalMonthly: approves('dental'),

  ncdRegister: ofDepartment('ncdRegister'),
  ncdCatalogue: ofDepartment('ncdCatalogue'),
  ncdPatient: ofPatient('ncdPatient'),
  ncdTrends: ofPatient('ncdTrends'),
  addNcdCondition: writes('addNcdCondition'),
  updateNcdCondition: writes('updateNcdCondition'),
  // Sends the reason just as `voids` does, but hands back what `writeDepartment` answers without
  // passing it through `writtenRecord`. Whoever swaps one for the other changes what callers
  // receive.
  voidNcdCondition: (...[departmentId, enrolmentId, id, reason]: readonly [string, string, string, string]) =>
    writeDepartment('voidNcdCondition', [departmentId, enrolmentId, id], { reason }),
  addNcdComplication: writes('addNcdComplication'),
  saveChronicCareReview: writes('saveChronicCareReview'),
  ncdMonthly: monthly('ncd'),
  submitNcdMonthly: submits('ncd'),

  oncologyRegistry: ofDepartment('oncologyRegistry'),
  oncologyCatalogue: ofDepartment('oncologyCatalogue'),
  oncologyPatient: ofPatient('oncologyPatient'),
  saveTumour: saves('addTumour', 'updateTumour'),
  saveTreatmentCourse: saves('addTreatmentCourse', 'updateTreatmentCourse'),
  oncologyMonthly: monthly('oncology'),
  submitOncologyMonthly: submits('oncology'),
  approveOncologyMonthly: approves('oncology'),
  addCycle: writes('addCycle'),
  updateCycle: writes('updateCycle'),

  obstetricsBoard: ofDepartment('obstetricsBoard'),
  obstetricsMother: ofPatient('obstetricsMother'),
  maternityHivStatus: ofPatient('maternityHivStatus'),
  registerPregnancy: writes('registerPregnancy'),
  recordAncVisit: writes('recordAncVisit'),
  closePregnancy: writes('closePregnancy'),
  gynecologyRecall: ofDepartment('gynecologyRecall'),
  pediatricsBoard: ofDepartment('pediatricsBoard'),
  eyeBoard: ofDepartment('eyeBoard'),

  entBoard: ofDepartment('entBoard'),
  entPatient: ofPatient('entPatient'),
  entExamCatalogue: ofDepartment('entCatalogue'),
  addEntExam: writes('addEntExam'),
  addAudiogram: writes('addAudiogram'),
  addTympanogram: writes('addTympanogram'),
  addToEntWaitlist: writes('addToEntWaitlist'),
  updateEntWaitlist: writes('updateEntWaitlist'),
  entMonthly: monthly('ent'),
  submitEntMonthly: submits('ent'),
  approveEntMonthly: approves('ent'),

  psychBoard: ofDepartment('psychBoard'),
  psychCatalogue: ofDepartment('psychCatalogue'),
  psychPatient: ofPatient('psychPatient'),
  addPsychMeasure: writes('addPsychMeasure'),
  addRiskAssessment: writes('addRiskAssessment'),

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
  openStiEpisode: writes('openStiEpisode'),
  updateStiEpisode: writes('updateStiEpisode'),
  closeStiEpisode: writes('closeStiEpisode'),
  reopenStiEpisode: writes('reopenStiEpisode'),
  addStiReview: writes('addStiReview'),
  updateStiVisit: writes('updateStiVisit'),
  signStiVisit: writes('signStiVisit'),
  voidStiVisit: writes('voidStiVisit'),
  orderStiLabs: writes('orderStiLabs'),
  syncStiLabs: writes('syncStiLabs'),
  prescribeSti: writes('prescribeSti'),
  bookStiClinicianReview: writes('bookStiClinicianReview'),
  // Needs all three ids, since the paper is of one visit and not of the enrolment. The file name
  // is the same for every visit, so it doesn't tell two saved papers apart.
  printStiVisit: (departmentId: string, enrolmentId: string, visitId: string) =>
    printDepartmentPdf(
      departmentAddress('stiVisitPdf', [departmentId, enrolmentId, visitId]),
      'sti-visit.pdf',
    ),
  stiMonthly: monthly('sti'),
  submitStiMonthly: submits('sti'),
  /** `more` asks for the paper layout or one version. */
  printStiMonthly: (departmentId: string, month: Month, more: Readonly<Record<string, string>> = {}) =>
    printDepartmentPdf(
      `${departmentAddress('stiReturnPdf', [departmentId])}${queryOf({ ...month, ...more })}`,
      `sti-return-${month.year}-${month.month}.pdf`,
    ),

  hivBoard: ofDepartment('hivBoard'),
  hivCatalogue: ofDepartment('hivCatalogue'),
  hivPatient: ofPatient('hivPatient'),
  saveHivVisit: saves('addHivVisit', 'updateHivVisit'),
  signHivVisit: writes('signHivVisit'),
  voidHivVisit: voids('voidHivVisit'),
  prescribeHiv: writes('prescribeHiv'),
  addHivLab: writes('addHivLab'),
  reviewHivLab: writes('reviewHivLab'),
  voidHivLab: voids('voidHivLab'),
  orderHivLabs: writes('orderHivLabs'),
  syncHivLabs: writes('syncHivLabs'),
  saveHivInfant: saves('addHivInfant', 'updateHivInfant'),
  voidHivInfant: voids('voidHivInfant'),
  saveHivContact: saves('addHivContact', 'updateHivContact'),
  voidHivContact: voids('voidHivContact'),
  hivMonthly: monthly('hiv'),
  submitHivMonthly: submits('hiv'),
  approveHivMonthly: approves('hiv'),

  surgeryBoard: ofDepartment('surgeryBoard'),
  surgeryCatalogue: ofDepartment('surgeryCatalogue'),
  surgeryPatient: ofPatient('surgeryPatient'),
  surgeryPatientWaitlist: ofPatient('surgeryWaitlist'),
  addToSurgeryWaitlist: writes('addToSurgeryWaitlist'),
  updateSurgeryWaitlist: writes('updateSurgeryWaitlist'),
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
