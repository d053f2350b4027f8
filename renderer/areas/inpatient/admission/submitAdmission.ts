/*
 * Sends a checked admission form to the service that fits its mode: a new emergency visit, an
 * admission, or a move to another bed. submitAdmission first stops a second admission while one
 * waits on the device, then ends a present stay where a new one replaces it, and then branches by
 * mode. The caller keeps one AdmissionSteps object across tries; the helpers write into it what
 * they have made or ended, so that pressing again goes on from there. Errors reach the caller,
 * except those of the emergency visit that merely accompanies an admission.
 */
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { ApiError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { filledFields } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { patientName } from '#ui/people/patientFacts';
import type { Ward } from '../services/bedManagementService';
import { inpatientAdmissionsService, type NewAdmission } from '../services/inpatientAdmissionsService';
import { isPlacementWaiting } from '../services/waitingPlacements';
import type { InpatientPerson } from '../shared/admissionTypes';
import { isOpenTo } from '../shared/bedFacts';
import { readPresentBed } from '../shared/occupant';
import { personId } from '../shared/personId';
import {
  type AdmissionForm,
  type AdmissionState,
  getsFirstBed,
  isTransfer,
  needsBed,
} from './admissionRules';

export interface AdmissionRequest extends Pick<AdmissionState, 'form' | 'open' | 'isManual' | 'doctorId'> {
  patient: InpatientPerson;
  ward: Pick<Ward, 'name'> | undefined;
  bedNumber: string;
  /** The department where nobody chose one. */
  usualDepartment: string;
}

/** What an earlier try has made already: a second one must not make it again. */
export interface AdmissionSteps {
  /** The stay that the new one takes the place of. */
  endedId?: string;
  emergencyVisitId?: string;
  admissionId?: string;
}

/**
 * Handed over beside the request body by the calls that place somebody in a bed. A condition that
 * nobody chose becomes undefined instead of an empty text.
 */
const placed = ({ patient, form }: AdmissionRequest) => ({
  patientId: personId(patient),
  patientName: patientName(patient),
  condition: form.condition || undefined,
});

interface Defaults {
  admissionType: NewAdmission['admissionType'];
  /** Nobody is stable whom nobody has judged. */
  condition?: string;
  department: string;
}

/**
 * Builds the full record for admissions that no visit supplies. The form's choice goes before the
 * defaults: for the department it is the chosen one, then the usual one of the ward, then that of
 * the mode. The one complaint fills both the diagnosis and the complaint, and an unknown ward or
 * bed gets a plain word as its name.
 */
function newAdmission(request: AdmissionRequest, usual: Defaults): NewAdmission {
  const { form, ward, bedNumber, doctorId, usualDepartment, patient } = request;
  const complaint = form.chiefComplaint.trim();
  return filledFields({
    patientId: personId(patient),
    admissionDate: serverNow().toISOString(),
    admissionType: usual.admissionType,
    condition: form.condition || usual.condition,
    department: form.department || usualDepartment || usual.department,
    ward: ward?.name || 'Ward',
    wardId: form.wardId,
    bedNumber: bedNumber || 'Bed',
    bedId: form.bedId,
    provisionalDiagnosis: complaint,
    chiefComplaint: complaint,
    admittingDoctorId: doctorId,
    admissionNotes: form.notes.trim(),
    facilityId: getFacilityId(),
  });
}

const emergencyVisit = (request: AdmissionRequest, priority: string) =>
  filledFields({
    patientId: personId(request.patient),
    arrivalDate: serverNow().toISOString(),
    chiefComplaint: request.form.chiefComplaint.trim(),
    priority,
    assignedDoctorId: request.doctorId,
    facilityId: getFacilityId(),
  });

async function sendToEmergency(request: AdmissionRequest): Promise<unknown> {
  const { form, open, isManual } = request;
  const notes = form.notes.trim() || undefined;
  // A transfer needs the id of an outpatient visit. It sends that id and the notes, while a new
  // emergency visit also carries the complaint, priority and doctor.
  if (isManual || !open.outpatientVisitId)
    return emergencyService.create(filledFields({ ...emergencyVisit(request, form.priority), notes }));
  return emergencyService.transferFromOutpatient(
    filledFields({ outpatientVisitId: open.outpatientVisitId, notes }),
  );
}

/** They lie in a ward, where the look-up before could not be asked: no other bed helps. */
export const isAdmittedAlready = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.data?.code === 'ALREADY_ADMITTED';

/** The visit is only the way in: without it the admission is made all the same. */
async function admitFromTheDoor(request: AdmissionRequest, steps: AdmissionSteps): Promise<unknown> {
  // An empty id is turned into undefined here, because ??= on the next statement would take '' for
  // an answer and create no visit. On a second try the id kept in steps wins over both.
  steps.emergencyVisitId ??= request.open.emergencyVisitId || undefined;
  // A failed creation leaves the id undefined, so the admission goes on without a visit and a
  // later try asks for one again.
  steps.emergencyVisitId ??= await emergencyService
    .create(emergencyVisit(request, request.form.priority || 'level_2'))
    .then(
      visit => visit._id || undefined,
      () => undefined,
    );
  const usual = { admissionType: 'emergency', condition: 'critical', department: 'Emergency' } as const;
  // Reads the id at the time of the call and swallows a failure: the admission stands even if the
  // visit could not be updated.
  const endVisit = async () => {
    const visitId = steps.emergencyVisitId;
    if (visitId) await emergencyService.updateStatus(visitId, { status: 'admitted' }).catch(() => {});
  };
  try {
    const made = await inpatientAdmissionsService.create(newAdmission(request, usual), placed(request));
    // Comes after the admission, so that a refused one leaves the visit open for the next try.
    await endVisit();
    return made;
  } catch (error) {
    // Nobody in the emergency department waits for somebody who lies in a ward.
    if (isAdmittedAlready(error) && !request.open.emergencyVisitId) await endVisit();
    throw error;
  }
}

/**
 * A move needs a stay to move. Where none is known, an admission is made first and its id kept in
 * steps, so a transfer that fails can be tried again without a second admission.
 */
async function moveToBed(request: AdmissionRequest, steps: AdmissionSteps): Promise<unknown> {
  const { form, open } = request;
  const reason = getsFirstBed(request) ? 'Had no bed' : form.reason.trim();
  if (!open.admissionId && !steps.admissionId) {
    const usual = { admissionType: 'elective', department: 'General' } as const;
    // The ward and bed ids are taken out, so this admission names no bed by id; the transfer below
    // does. newAdmission reads the complaint from the form, which is why the reason is put there:
    // a blank one becomes 'Ward Transfer'.
    const { wardId, bedId, ...admission } = newAdmission(
      { ...request, form: { ...form, chiefComplaint: reason || 'Ward Transfer', notes: '' } },
      usual,
    );
    const made = await inpatientAdmissionsService.create({
      ...admission,
      bedNumber: request.bedNumber || 'Pending Transfer',
    });
    steps.admissionId = made._id;
    // Without an id the transfer below would have no stay to name.
    if (!steps.admissionId) throw new Error('Failed to create admission record for transfer.');
  }
  const notes = form.notes.trim();
  return inpatientAdmissionsService.createTransfer(
    {
      admissionId: open.admissionId || steps.admissionId || '',
      toWardId: form.wardId,
      toBedId: form.bedId,
      reason,
      ...(notes && { notes }),
      isRequest: false,
    },
    placed(request),
    open.bedNumber,
  );
}

/**
 * Nobody has two stays: the present one ends first. The bed is looked at before that, or a refusal would leave the patient
 * without either.
 */
async function endPresentStay(
  { form, open, doctorId }: AdmissionRequest,
  steps: AdmissionSteps,
): Promise<void> {
  const { admissionId } = open;
  // Compares ids instead of asking whether anything was ended: a different stay found on a later
  // try still has to end.
  if (!admissionId || steps.endedId === admissionId) return;
  // Has the same status as a conflict from the server, so useAdmission treats both alike: it drops
  // the bed and asks for another. Nothing has been ended at this point.
  if (!isOpenTo(await readPresentBed(form.bedId))) throw new ApiError('', { status: 409, code: 'BED_TAKEN' });
  const ended = {
    ...(doctorId && { dischargingDoctorId: doctorId }),
    dischargeOutcome: 'unknown',
    dischargeSummary: 'Ended by a new admission.',
  };
  // If this throws, endedId stays unset and no admission is sent; the next try starts with the bed
  // again.
  await inpatientAdmissionsService.discharge(admissionId, ended, { noOffline: true });
  // Besides sparing a second discharge, this tells useAdmission to warn that the patient has no
  // stay until the admission is saved.
  steps.endedId = admissionId;
}

/**
 * Enough where an existing visit is named: the destination and notes, without the complaint,
 * condition or department of newAdmission.
 */
const target = ({ wardId, bedId, notes }: AdmissionForm) =>
  filledFields({ toWardId: wardId, toBedId: bedId, notes: notes.trim() });

/** Sends an admission or transfer that was checked before. */
export async function submitAdmission(request: AdmissionRequest, steps: AdmissionSteps): Promise<unknown> {
  const { form, open, isManual, patient } = request;
  // No look-up finds an admission that was not sent: a second one would hold a second bed.
  if (needsBed(form.mode) && !isTransfer(form.mode) && (await isPlacementWaiting(personId(patient))))
    throw new Error(
      `${patientName(patient)} was given a bed on this device already, which was not sent yet. Take that back under Beds & Wards to choose another.`,
    );
  // Stands after the check for a waiting admission, so that its refusal leaves the present stay
  // untouched. A transfer is left out because it moves that stay.
  if (needsBed(form.mode) && !isTransfer(form.mode)) await endPresentStay(request, steps);
  switch (form.mode) {
    case 'opd-to-ed':
      return sendToEmergency(request);
    case 'emergency-admit':
      return admitFromTheDoor(request, steps);
    case 'ipd-transfer':
      return moveToBed(request, steps);
    case 'ed-to-ipd': {
      const usual = { admissionType: 'emergency', department: 'Emergency' } as const;
      // By hand there may be no visit to name, so the whole record is sent. Otherwise the
      // emergency visit is named and only the destination goes with it.
      return isManual
        ? inpatientAdmissionsService.create(newAdmission(request, usual), placed(request))
        : inpatientAdmissionsService.admitFromEmergency(
            { emergencyVisitId: open.emergencyVisitId, ...target(form) },
            placed(request),
          );
    }
    // Takes the modes without a case of their own and treats them as coming from an outpatient
    // visit, or as a planned admission when entered by hand.
    default: {
      const usual = { admissionType: 'elective', department: 'General' } as const;
      return isManual
        ? inpatientAdmissionsService.create(newAdmission(request, usual), placed(request))
        : inpatientAdmissionsService.admitFromOutpatient(
            { outpatientVisitId: open.outpatientVisitId, ...target(form) },
            placed(request),
          );
    }
  }
}
