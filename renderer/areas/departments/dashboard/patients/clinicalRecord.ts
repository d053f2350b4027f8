/*
 * Brings a patient's records from several services into one row shape, category by category.
 * Visits, medicines and laboratory results are mapped field by field; the other categories go
 * through rowsOf with a Reader that names the fields to look in. Each `load` takes the patient's
 * id and an optional signal, and lets a failed request through to its caller.
 */
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { patientService } from '#areas/patients/services/patientService';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { referralsService } from '#areas/referrals/services/referralsService';
import { registryService } from '#areas/registries/services/registryService';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { asText, type Fields, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { text } from '#core/kit/records';

/** One record of a category, whatever it is. */
export interface ClinicalRecordRow {
  /**
   * The record's id; rowsOf falls back on the position, which holds only as long as the order
   * does.
   */
  key: string;
  /** As it came; rows are ordered by it. */
  date: string;
  /**
   * Not the same thing everywhere: a note puts its type here, and a laboratory result its flag
   * before its status.
   */
  status: string;
  title: string;
  detail: string;
  meta: string;
}

/**
 * Blank parts drop out along with their separator: "CT" and a blank body part give "CT", with no
 * space after it.
 */
const joined = (separator: string, ...parts: unknown[]) => parts.map(asText).filter(Boolean).join(separator);

const idIn = text('_id', 'id');
/**
 * Any column may be left out. rowsOf then leaves it blank, except the title, which becomes a dash.
 */
type Reader = Partial<Record<Exclude<keyof ClinicalRecordRow, 'key'>, (record: Fields) => string>>;

/** Reads records that no other screen has a reader for. */
export const rowsOf = (records: readonly Fields[], read: Reader): ClinicalRecordRow[] =>
  records.map((record, at) => ({
    key: idIn(record) || String(at),
    date: read.date?.(record) ?? '',
    status: read.status?.(record) ?? '',
    title: read.title?.(record) || '—',
    detail: read.detail?.(record) ?? '',
    meta: read.meta?.(record) ?? '',
  }));

/**
 * Gives a reader a fixed text for records in which it finds nothing.
 */
const or = (read: (record: Fields) => string, otherwise: string) => (record: Fields) =>
  read(record) || otherwise;

const series = text('seriesTotal');
const dose = text('doseNumber');
const lot = text('lotNumber');
const nextDue = text('nextDueDate');
export const IMMUNISATION: Reader = {
  date: text('administeredDate', 'occurrenceDateTime', 'date', 'createdAt'),
  status: text('status'),
  title: or(text('vaccineName', 'vaccineCode', 'name'), 'Immunisation'),
  // The dose leads: dose 2 of a series of 3 reads "Dose 2/3", dose 2 without a series reads "Dose
  // 2", and a series without a dose is not shown at all.
  detail: record =>
    joined(
      ' · ',
      dose(record) && `Dose ${joined('/', dose(record), series(record))}`,
      text('manufacturer')(record),
      lot(record) && `Lot ${lot(record)}`,
    ),
  meta: record => nextDue(record) && `Next due: ${formatDay(nextDue(record))}`,
};

const priority = text('priority');
/** "routine" says nothing. */
const priorityText = (record: Fields): string =>
  priority(record) && priority(record).toLowerCase() !== 'routine' ? `Priority: ${priority(record)}` : '';

export const IMAGING: Reader = {
  date: text('requestedAt', 'createdAt', 'date'),
  status: text('status'),
  // A description of the study goes before modality and body part, which are joined only when it
  // is missing.
  title: record =>
    text('studyDescription')(record) ||
    joined(' ', text('modality')(record), text('bodyPart')(record)) ||
    'Imaging',
  detail: text('impression', 'clinicalIndication', 'reason', 'clinicalInfo'),
  meta: priorityText,
};

/**
 * The title is the reason for the referral; where it went, facility before department, stands in
 * the detail.
 */
const REFERRAL: Reader = {
  date: text('referralDate', 'date', 'sentAt', 'createdAt'),
  status: text('status'),
  title: or(text('reasonForReferral', 'reasonShort', 'reason'), 'Referral'),
  detail: record =>
    joined(
      ' · ',
      text('referredToFacilityName', 'referredToFacility')(record),
      text('referredToDepartmentName', 'specialty', 'department')(record),
    ),
  // Stricter than priorityText, which drops only the bare word: "routine follow-up" is shown for
  // imaging but not for a referral.
  meta: record => (/routine/i.test(priority(record)) ? '' : priorityText(record)),
};

/**
 * The status column carries the kind of note. `noteType` also stands in for a missing title, so
 * the same word can appear in both.
 */
const NOTE: Reader = {
  date: text('createdAt', 'date', 'updatedAt'),
  status: text('type', 'noteType'),
  title: or(text('title', 'noteType', 'category'), 'Note'),
  detail: text('content', 'note', 'text', 'body', 'subjective'),
  meta: text('authorName', 'createdByName'),
};

/**
 * A category that can be loaded by itself; its rows have the common shape, so whoever shows them
 * need not know the service behind them.
 */
export interface RecordCategory {
  key: string;
  label: string;
  load: (patientId: string, signal?: AbortSignal) => Promise<ClinicalRecordRow[]>;
}

/** What the facility knows of a patient besides what the department wrote. */
export const CLINICAL_RECORD_CATEGORIES: readonly RecordCategory[] = [
  {
    key: 'c_visits',
    label: 'Visits',
    // The date is the start as it came, else `at` as ISO text, else blank. The doctor's name goes
    // before the facility's, which shows only when no doctor is named.
    load: async (patientId, signal) => {
      const { rows } = await patientService.getMedicalVisits(patientId, signal);
      return rows.map(visit => ({
        key: visit._id,
        date: visit.startedAt || (visit.at?.toISOString() ?? ''),
        status: visit.status,
        title: joined(' · ', visit.type, visit.reason) || 'Visit',
        detail: visit.diagnosis,
        meta: visit.doctorName || visit.facilityName,
      }));
    },
  },
  {
    key: 'c_meds',
    label: 'Medicines',
    // The undefined skips the middle argument, so that the signal arrives in third place.
    load: async (patientId, signal) =>
      (await medicationOrdersService.getByPatient(patientId, undefined, signal)).map(order => ({
        key: order._id,
        date: order.prescribedAt,
        status: order.status,
        title: order.medicationName || 'Medication',
        detail: medicineText(medicineFactsOf(order)),
        meta: order.prescriber,
      })),
  },
  {
    key: 'c_labs',
    label: 'Laboratory',
    // A flagged result shows its flag instead of its status.
    load: async (patientId, signal) =>
      (await patientService.getMedicalLabResults(patientId, signal)).map(result => ({
        key: result._id,
        date: result.resultedAt,
        status: result.flag || result.status,
        title: result.testName || 'Lab result',
        detail: joined(' ', result.value, result.unit),
        meta: result.referenceRange && `Ref: ${result.referenceRange}`,
      })),
  },
  {
    key: 'c_imaging',
    label: 'Imaging',
    load: async (patientId, signal) =>
      rowsOf(await imagingRequestsService.getPatientRequests(patientId, signal), IMAGING),
  },
  {
    key: 'c_immun',
    label: 'Immunisations',
    // The answer is not handed on as it is: listOf takes the records from it under
    // "immunizations", since rowsOf needs a list.
    load: async (patientId, signal) =>
      rowsOf(
        listOf(
          await registryService.getPatientImmunizationHistory(patientId, undefined, signal),
          'immunizations',
        ),
        IMMUNISATION,
      ),
  },
  {
    key: 'c_referrals',
    label: 'Referrals',
    load: async (patientId, signal) =>
      rowsOf(await referralsService.getPatientReferrals(patientId, {}, signal), REFERRAL),
  },
  {
    key: 'c_notes',
    label: 'Notes',
    load: async (patientId, signal) => rowsOf(await patientService.getPatientNotes(patientId, signal), NOTE),
  },
];
