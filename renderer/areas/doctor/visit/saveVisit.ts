import { ingestDiagnosisEvent } from '#areas/doctor/services/diagnosisEvents';
import { openVisitService, outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { namedVisitOf } from '#areas/patients/services/patient';
import { patientVitals, recordReadings } from '#areas/patients/services/patientVitals';
import { multiVitalsEntries, type VitalEntry } from '#areas/patients/services/vitalTypes';
import { serverNow } from '#core/http/serverTime';
import { asText, type Fields, idOf, isRecord, recordOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getServerIdForLocalId } from '#core/offline/database';
import { isLocalId } from '#core/offline/localIds';
import {
  type LineOutcome,
  type PrescribingMemory,
  prescribeAndSign,
  type Signature,
  withdrawUnsigned,
} from '../prescribing/prescribeAndSign';
import type { PrescriptionLine } from '../prescribing/prescriptionDraft';
import { diagnosesOf, type MeasuredVitals, toVisitRequest, type VisitNotes } from './visitRecord';

/**
 * How far the save of a visit has come. A visit is many writes that depend on each other; called again, the save goes
 * on where it got stuck and repeats nothing that its server, or the queue of this device, has.
 */
export interface VisitProgress {
  /** When the doctor first pressed "Save": the time of all that belongs to the visit. */
  savedAt?: string;
  /** The visit that is open on the server, where there is one. */
  openId?: string;
  /** The notes of a save that may have arrived without an answer. */
  sentNotes?: VisitNotes;
  /** The visit that this very save has ended, as its record shows. */
  arrivedId?: string;
  isVisitSaved?: true;
  /** Whether it was saved as one that goes on: what is left is saved later, by another button. */
  isKeptOpen?: boolean;
  /** Missing where the server gave none: then nothing can name it. */
  visitId?: string;
  unsavedReadings?: VitalEntry[];
  unsavedBody?: MeasuredVitals;
  medicines: PrescribingMemory;
  signed: number;
}

export interface VisitPlan {
  patientId: string;
  clinicianId: string;
  notes: VisitNotes;
  measured: MeasuredVitals;
  accepted: ReadonlySet<string>;
  keepOpen: boolean;
  lines: readonly PrescriptionLine[];
  /** Present whenever there are lines. */
  signature?: Signature;
  /** The patient's row, which says whether they are in the emergency department. */
  row: Fields;
  /** Diagnoses that an earlier save of the same visit has counted. */
  reported?: readonly string[];
  /** The appointment for which the patient is seen; empty where the server has to find it. */
  appointmentId?: string;
}

export interface VisitOutcome {
  medicines: LineOutcome[];
  /** What is still to be saved, in words. */
  problems: string[];
}

/** Of a booking that waits on this device nobody knows whether it will be taken: the visit must not depend on it. */
const knownThere = async (id: string | undefined): Promise<string | undefined> =>
  isLocalId(id) ? ((await getServerIdForLocalId(id)) ?? undefined) : id;

async function saveRecord(plan: VisitPlan, progress: VisitProgress): Promise<void> {
  const { patientId, clinicianId, notes, measured, keepOpen, accepted, reported = [] } = plan;
  if (keepOpen && !progress.openId) {
    const opened = await openVisitService.open({ patientId, clinicianId, visitType: 'new_consultation' });
    progress.openId = idOf(opened);
  }
  const appointmentId = await knownThere(plan.appointmentId);
  const frame = { patientId, clinicianId, visitId: progress.openId, appointmentId, keepOpen, accepted };
  const { arrivedId } = progress;
  if (!arrivedId) progress.sentNotes = notes;
  const answer = arrivedId
    ? { _id: arrivedId }
    : await outpatientVisitsService.create(toVisitRequest(notes, measured, frame));
  progress.isVisitSaved = true;
  progress.isKeptOpen = keepOpen;
  progress.visitId = idOf(recordOf(answer)) || idOf(answer) || progress.openId;
  for (const diagnosis of diagnosesOf(notes)) {
    const { diagnosisText, icdCode, codeSetKey, secondaryCode } = diagnosis;
    if (reported.includes(asText(diagnosisText))) continue;
    const event = {
      diagnosisText,
      icd10Code: icdCode,
      codeSetKey,
      secondaryCode,
      patientId,
      eventDate: today(),
    };
    void ingestDiagnosisEvent(event).catch(() => {});
  }
  const { weight, height, ...vitals } = measured;
  progress.unsavedReadings = multiVitalsEntries({
    value: vitals,
    measurementType: 'Clinical',
    unit: '°C',
    recordedAt: progress.savedAt,
  });
  progress.unsavedBody = {
    ...(weight !== undefined && { weight }),
    ...(height !== undefined && { height }),
  };
}

/** What was measured, each value for itself; the names of those that failed. */
async function saveMeasured({ patientId }: VisitPlan, progress: VisitProgress): Promise<string[]> {
  const link = progress.visitId ? { encounterId: progress.visitId, encounterType: 'outpatient' } : {};
  const failed: string[] = [];
  const { unsavedReadings = [], unsavedBody = {} } = progress;
  if (unsavedReadings.length > 0) {
    const linked = unsavedReadings.map(({ slug, body }) => ({ slug, body: { ...body, ...link } }));
    const { results, notSaved } = await recordReadings(patientId, linked);
    progress.unsavedReadings = unsavedReadings.filter((_, at) => results[at]?.status === 'rejected');
    failed.push(...notSaved);
  }
  if (Object.keys(unsavedBody).length > 0) {
    const saved = await patientVitals
      .recordBodyMetrics(patientId, { ...unsavedBody, ...link })
      .catch(() => ({ notSaved: ['Weight', 'Height'] }));
    progress.unsavedBody = Object.fromEntries(
      Object.entries(unsavedBody).filter(([name]) =>
        saved.notSaved.some(each => each.toLowerCase() === name),
      ),
    );
    failed.push(...saved.notSaved.filter(each => each.toLowerCase() in unsavedBody));
  }
  return failed;
}

/** Only who waits to be treated begins to be treated: not somebody who has gone to a ward since. */
const BEFORE_TREATMENT = ['arrived', 'triaged', 'observation'];

async function beginTreatment({ row, clinicianId }: VisitPlan): Promise<void> {
  const { type, emergencyVisitId, _id } = namedVisitOf(isRecord(row) ? row : {});
  const id = emergencyVisitId || _id;
  if (type.toUpperCase() !== 'ED' || !id) return;
  const visit = await emergencyService.getById(id);
  const status = asText(visit.status).toLowerCase();
  const isWaiting = BEFORE_TREATMENT.includes(status);
  // Registered in haste, nobody has a doctor: results and alarms need somebody who hears them.
  if (!visit.doctorId && (isWaiting || status === 'treatment_in_progress'))
    await emergencyService.assignDoctor(id, { doctorId: clinicianId });
  if (isWaiting) await emergencyService.updateStatus(id, { status: 'treatment_in_progress' });
}

const MEASURED_AS: Partial<Record<VitalEntry['slug'], readonly string[]>> = {
  'heart-rate': ['heartRate'],
  'blood-pressure': ['systolicBP', 'diastolicBP'],
  temperature: ['temperature'],
  'oxygen-saturation': ['oxygenSaturation'],
  'respiratory-rate': ['respiratoryRate'],
};

/** What was measured and is in nobody's chart yet, as it was typed. */
function unsavedVitals({ measured }: VisitPlan, progress: VisitProgress): Record<string, string> {
  const { unsavedReadings = [], unsavedBody = {} } = progress;
  const names = [
    ...unsavedReadings.flatMap(({ slug }) => MEASURED_AS[slug] ?? []),
    ...Object.keys(unsavedBody),
  ];
  return Object.fromEntries(
    names.filter(name => measured[name] !== undefined).map(name => [name, String(measured[name])]),
  );
}

/**
 * The next save of an open visit sends its notes whole again, so they have to be there to go on with; a medicine that
 * was signed must not, or it would be prescribed a second time.
 */
async function keepDraft(
  plan: VisitPlan,
  progress: VisitProgress,
  medicines: readonly LineOutcome[],
): Promise<void> {
  const { notes, reported = [], appointmentId } = plan;
  const { openId, isKeptOpen } = progress;
  if (!openId || !isKeptOpen) return;
  const left = medicines.filter(({ state }) => state === 'failed').map(({ line }) => line);
  const counted = diagnosesOf(notes).map(({ diagnosisText }) => asText(diagnosisText));
  await openVisitService.saveDraft(openId, {
    notes,
    vitals: unsavedVitals(plan, progress),
    medicines: left.map(line => (line.id === 'form' ? { ...line, id: String(Date.now()) } : line)),
    reported: [...reported, ...counted],
    appointmentId,
  });
}

/** Saves a visit, what was measured in it, and its prescriptions. Fails as long as the visit itself is not saved. */
export async function saveVisit(plan: VisitPlan, progress: VisitProgress): Promise<VisitOutcome> {
  progress.savedAt ??= serverNow().toISOString();
  if (!progress.isVisitSaved) await saveRecord(plan, progress);
  const problems: string[] = [];
  const unmeasured = await saveMeasured(plan, progress).catch(error => [
    apiErrorMessage(error, 'Vital signs'),
  ]);
  if (unmeasured.length > 0) problems.push(`vital signs (${unmeasured.join(', ')})`);

  const { patientId, lines, signature } = plan;
  const visit = progress.visitId ? { encounterId: progress.visitId, encounterType: 'outpatient' } : undefined;
  if (lines.length === 0) await withdrawUnsigned(progress.medicines);
  const medicines =
    lines.length > 0 && signature
      ? await prescribeAndSign(lines, { patientId, visit, signature, memory: progress.medicines })
      : [];
  const failed = medicines.filter(({ state }) => state !== 'signed');
  progress.signed += medicines.length - failed.length;
  if (failed.length > 0)
    problems.push(`${failed.length} prescription(s): ${failed.map(({ problem }) => problem).join('; ')}`);
  if (problems.length === 0) void beginTreatment(plan).catch(() => {});
  await keepDraft(plan, progress, medicines).catch(() => problems.push('the draft to go on with'));
  return { medicines, problems };
}
