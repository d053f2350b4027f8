/*
 * Turns a reviewed scan into records: the patient's details, the kept lines, the scan with its
 * images, and a care assignment when a doctor sent it in. writeReviewed leads. It finds or
 * registers the patient first, because the later rows need that id, then takes the lines in order
 * through repeatNote and writeLine, and last files the uploads and the assignment. Both line steps
 * read through valuesOf, so the check for repeats compares the same forms that are stored. The
 * result of an earlier try, in review.assignResult, decides what a retry leaves out. The new
 * result and the patient's id go back to the caller, which has to keep them for that to work.
 */
import type { AssignResult, TemplateInstance } from '#areas/patients/services/documentReviewRecord';
import {
  parsePaperBoolean,
  parsePaperDate,
  parsePaperNumber,
  parsePaperTime,
  splitDateTime,
} from '#areas/patients/services/paperValues';
import { isNoKnownAllergies, matchOption, textOf } from '#areas/patients/services/templateRules';
import { isSameText } from '#core/kit/words';
import { accountName } from '#servers/kit/accounts';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { templateOf } from '../sample/recognitionTemplates';
import { followAllergies } from './allergyNews';
import { followIllnesses } from './illnesses';
import { detailsOnPaper, detailsOnRecord, differencesOf } from './paperPatient';
import { nextPatientNumbers } from './patientNumbers';
import type { DocumentReview, StoredDocument } from './scannedDocuments';

type Item = NonNullable<AssignResult['items']>[number];

/** The kept values of one line, in the forms that the record keeps. */
function valuesOf({ templateCode, fields }: TemplateInstance): Fields {
  // An unknown template has no fields here and gives an empty object, so the caller meets no error
  // until it looks for a destination.
  const template = templateOf(templateCode);
  return Object.fromEntries(
    (template?.fields ?? []).flatMap(field => {
      // Goes by the template's fields, not the paper's: a code that the template does not know is
      // dropped, and a blank field gets no key at all, which lets callers test for undefined.
      const written = textOf(fields.find(({ code }) => code === field.code)).trim();
      if (!written) return [];
      const { date, time } = splitDateTime(written);
      // Without a readable time the day starts at midnight. The text carries no zone, so Date
      // reads it in the server's local time before toISOString turns it into UTC.
      const moment = `${parsePaperDate(date)}T${parsePaperTime(time) ?? '00:00'}:00`;
      // These are functions so that only the parser of the field's own type runs: toISOString
      // throws on an invalid date, which would otherwise break plain text fields too.
      const read: Record<string, () => unknown> = {
        integer: () => parsePaperNumber(written),
        number: () => parsePaperNumber(written),
        date: () => parsePaperDate(written),
        datetime: () => new Date(moment).toISOString(),
        boolean: () => parsePaperBoolean(written),
        choice: () => matchOption(field, written) ?? written,
      };
      // What a parser cannot read (null or undefined), and any type without a parser, stays as the
      // written text rather than being lost.
      return [[field.code, read[field.type]?.() ?? written]];
    }),
  );
}

/** Each reading is a record of its own, as if it had been measured here. */
const READINGS: Record<string, { kind: string; field: string; unit: string }> = {
  temperature: { kind: 'temperature', field: 'temperature', unit: 'C' },
  heartRate: { kind: 'heart-rate', field: 'rate', unit: 'bpm' },
  respiratoryRate: { kind: 'respiratory-rate', field: 'rate', unit: 'breaths/min' },
  oxygenSaturation: { kind: 'oxygen-saturation', field: 'saturation', unit: '%' },
  weight: { kind: 'weight', field: 'weight', unit: 'kg' },
};

/**
 * Splits one form into several rows that share the same recordedAt. The two halves of the blood
 * pressure are taken out of the rest because they make one reading together.
 */
function addVitals(call: Call, common: Fields, { recordedAt, systolic, diastolic, ...values }: Fields): void {
  const add = (reading: Fields) => call.table('patient-vitals').add({ ...common, recordedAt, ...reading });
  // Half a blood pressure is not saved. 120 and 80 become one row with the value "120/80" and both
  // numbers beside it.
  if (systolic && diastolic) {
    const value = `${systolic}/${diastolic}`;
    add({ kind: 'blood-pressure', unit: 'mmHg', systolic, diastolic, value });
  }
  for (const [code, { kind, field, unit }] of Object.entries(READINGS)) {
    // Compares with undefined, so a reading of 0 is still saved. The number is kept twice:
    // heartRate 72 gives value 72 and rate 72.
    const value = values[code];
    if (value !== undefined) add({ kind, unit, value, [field]: value });
  }
}

/** Why a line is not saved again: the record holds it already. */
export function repeatNote(call: Call, patientId: string, instance: TemplateInstance): string | undefined {
  const { allergen, condition } = valuesOf(instance);
  // Compares by isSameText within this patient's rows. A line without the value never counts as a
  // repeat, and templates other than these two are not checked at all.
  const has = (table: string, field: string, value: unknown) =>
    value !== undefined &&
    call
      .table(table)
      .by('patientId', patientId)
      .some(row => isSameText(row[field], value));
  if (instance.templateCode === 'ALLERGY' && has('allergies', 'allergen', allergen))
    return `${allergen} is on the list of allergies`;
  if (instance.templateCode === 'CONDITION' && has('conditions', 'condition', condition))
    return `${condition} is on the list of conditions`;
  return undefined;
}

/**
 * Saves one line where its template's destination says and returns the status for the result. It
 * throws when it cannot, and writeReviewed turns that into a failed item.
 */
function writeLine(call: Call, patientId: string, instance: TemplateInstance, documentId: string): string {
  const values = valuesOf(instance);
  const common = {
    patientId,
    facilityId: call.facilityId,
    recordedBy: call.user._id,
    recordedByName: accountName(call.user),
    sourceDocumentId: documentId,
  };
  switch (templateOf(instance.templateCode)?.destination) {
    case 'vitals':
      addVitals(call, common, values);
      return 'saved';
    case 'allergies': {
      // This has to be called before the row is added and the function it returns afterwards, so
      // that the two calls stand on either side of the change.
      const tellNews = followAllergies(call, patientId);
      // The paper's values are spread last, so a field coded status or name on the template wins
      // over the defaults before it.
      call.table('allergies').add({ ...common, status: 'active', name: values.allergen, ...values });
      tellNews();
      return 'saved';
    }
    case 'conditions':
      call
        .table('conditions')
        .add({ ...common, type: 'chronic', status: 'active', name: values.condition, ...values });
      // Runs after the add, so that the new condition is already in the table.
      followIllnesses(call, patientId);
      return 'saved';
    case 'registrations': {
      // Only the choice 'update' links the new row to an earlier registration. The earlier row
      // itself is not touched here, and without an id to link to the line counts as plainly saved.
      const updates = instance.registryChoice === 'update' ? instance.registryUpdateOf : undefined;
      call.table('cancer-registrations').add({ ...common, ...values, updates });
      return updates ? 'updated' : 'saved';
    }
    case 'clinical-forms':
      call.table('clinical-form-entries').add({ ...common, formCode: instance.templateCode, data: values });
      return 'saved';
    default:
      throw new Error('This form is not in use at this facility');
  }
}

/**
 * A document without a patient registers a new one from the paper. With one, the paper only fills
 * gaps, and what differs is reported instead of overwritten.
 */
function writePatient(call: Call, document: StoredDocument, review: DocumentReview) {
  const paper = detailsOnPaper(review.draft);
  const patients = call.table<Patient>('patients');
  const { facilityId } = call;
  if (!document.patientId) {
    const { mrn, veltoId } = nextPatientNumbers(call);
    const patient = patients.add({
      ...paper,
      fullName: `${paper.firstName ?? ''} ${paper.lastName ?? ''}`.trim(),
      veltoId,
      mrn,
      allergies: [],
      isActive: true,
      isDeceased: false,
      facilityId,
      currentFacilityIds: [facilityId],
    });
    return { patient, registered: true, filledPatientFields: [], patientConflicts: [] };
  }
  const patient = patients.need(document.patientId);
  const record = detailsOnRecord(patient);
  // A detail is added only where the record has nothing: a phone number on paper fills an empty
  // one, but a different number stays a matter for patientConflicts.
  const added = Object.entries(paper).filter(([code]) => !record[code]);
  if (added.length > 0) patients.update(patient._id, Object.fromEntries(added));
  return {
    patient,
    registered: false,
    filledPatientFields: added.map(([code]) => code),
    patientConflicts: differencesOf(paper, record).map(({ field, onPaper }) => ({ field, onPaper })),
  };
}

/**
 * Files the scan first and then each extracted image as uploads of their own, all pointing back to
 * the document. Only the categories are returned, in that same order.
 */
function fileUploads(call: Call, patientId: string, document: StoredDocument, { draft }: DocumentReview) {
  const uploads = call.table('previous-uploads');
  const common = {
    patientId,
    facilityId: call.facilityId,
    source: 'ocr',
    uploadedBy: document.uploadedBy,
    uploadedByName: document.uploadedByName,
    uploadedAt: new Date().toISOString(),
    assignments: [],
    sourceDocumentId: document._id,
  };
  // A file that is not in the store counts as 0 bytes instead of stopping the filing.
  const size = (key: unknown) => Number(call.table('files:objects').get(key)?.size ?? 0);
  const scan = {
    key: document.fileKey,
    fileName: document.originalFileName,
    category: draft.documentCategory ?? 'other',
    kind: 'document',
    mimeType: 'application/pdf',
    fileSize: size(document.fileKey),
  };
  const images = (draft.extractedImages ?? []).map(image => ({
    key: image.s3Key,
    fileName: `Image from page ${image.page}.png`,
    category: image.suggestedCategory ?? 'other',
    kind: 'image',
    mimeType: 'image/png',
    sourcePage: image.page,
    takenAt: parsePaperDate(image.takenAt ?? '') ?? null,
    fileSize: size(image.s3Key),
  }));
  const files = [scan, ...images];
  for (const file of files) uploads.add({ ...common, ...file });
  return files.map(({ category }) => ({ category }));
}

/** A doctor's own patients grow by those whose papers the doctor has sent in. */
function giveToDoctor(
  call: Call,
  patientId: string,
  document: StoredDocument,
): AssignResult['doctorAssignment'] {
  // An uploader who is unknown or is no doctor gets no assignment, and the result then holds
  // undefined.
  const uploader = call.table('accounts').get(document.uploadedBy);
  if (!Array.isArray(uploader?.roles) || !uploader.roles.includes('doctor')) return undefined;
  const about = { patientId, doctorId: document.uploadedBy, facilityId: call.facilityId };
  // An assignment that has ended does not count, so a doctor who once had this patient gets a new
  // one. With an open one nothing is added, but the answer is the same.
  const has = call
    .table<Row>('care-assignments')
    .by('patientId', patientId)
    .some(each => each.doctorId === about.doctorId && !each.unassignedAt);
  if (!has)
    call
      .table('care-assignments')
      .add({ ...about, role: 'doctor', assignedAt: new Date().toISOString(), isPrimary: false });
  return { status: 'saved', doctorName: document.uploadedByName };
}

/** Writes what the reviewer kept. What an earlier try has saved is not saved again. */
export function writeReviewed(call: Call, document: StoredDocument, review: DocumentReview) {
  const before = review.assignResult;
  // Files in the earlier result mean that the patient was written then, so the patient is only
  // looked up. This needs document.patientId to be set by that time; otherwise a retry could not
  // find whom it registered.
  const { patient, ...written } = before?.files
    ? { patient: call.table<Patient>('patients').need(document.patientId), ...before }
    : writePatient(call, document, review);
  // Failed items are left out of the map, which is what makes a retry take them up again.
  const done = new Map(
    before?.items?.filter(({ status }) => status !== 'failed').map(item => [item.instanceId, item]),
  );
  const items = review.draft.instances
    .filter(({ included, templateCode }) => included && templateCode !== 'PATIENT_DETAILS')
    .map((instance): Item => {
      const { instanceId, templateCode } = instance;
      const item = { instanceId, templateCode };
      // Comes before the check for repeats: a line saved by an earlier try would otherwise find
      // its own row and change from saved to on_record.
      const earlier = done.get(instanceId);
      if (earlier) return earlier;
      if (isNoKnownAllergies(instance)) return { ...item, status: 'skipped' };
      // Lines are written in order, so of two equal allergies in one draft the first is saved and
      // the second finds it on the record.
      const repeat = repeatNote(call, patient._id, instance);
      if (repeat) return { ...item, status: 'on_record', message: repeat };
      // A line that fails is noted with its message and the others go on, so one bad form does not
      // cost the rest.
      try {
        return { ...item, status: writeLine(call, patient._id, instance, document._id) };
      } catch (error) {
        return { ...item, status: 'failed', message: (error as Error).message };
      }
    });
  // The earlier files and assignment are carried over, so a retry does not file the scan twice.
  // With no lines at all the result is complete.
  const result: AssignResult = {
    registered: written.registered,
    filledPatientFields: written.filledPatientFields,
    patientConflicts: written.patientConflicts,
    complete: items.every(({ status }) => status !== 'failed'),
    items,
    files: before?.files ?? fileUploads(call, patient._id, document, review),
    doctorAssignment: before?.doctorAssignment ?? giveToDoctor(call, patient._id, document),
  };
  return { result, patientId: patient._id };
}
