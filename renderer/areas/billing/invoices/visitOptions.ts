/*
 * Collects the stays and visits that an invoice can be for and turns them into choices for a
 * select. Three kinds of records are brought into one shape, `VisitOption`, so that sorting,
 * grouping and labels needn't know where a visit came from. `loadVisits` asks for the list of all
 * visits first and goes to the departments only if that fails. `visitChoices` then groups what was
 * found.
 */
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { type Encounter, encounterOf } from '#areas/frontdesk/services/encounter';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import type { Stay } from '#areas/inpatient/services/stay';
import { counted } from '#core/display/counts';
import { asText } from '#core/kit/answers';
import { type DateValue, formatDay } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { getFacilityId } from '#core/session/sessionStore';
import type { BillingPatient } from '../services/facilityPatients';

export type VisitKind = 'IPD' | 'OPD' | 'ED';

/** A stay or visit that an invoice can be for. */
export interface VisitOption {
  id: string;
  type: VisitKind;
  status: string;
  date: string;
  refNumber: string;
  department: string;
  doctorId: string;
  doctorName: string;
}

/**
 * Also sets the order in which the groups are shown.
 */
const GROUPS: [type: VisitKind, name: string][] = [
  ['IPD', 'Inpatient'],
  ['OPD', 'Outpatient'],
  ['ED', 'Emergency'],
];

/** "in" and "em" begin the long words of servers; everything else is an outpatient. */
export function visitKind(type: unknown): VisitKind {
  // "Inpatient" gives `IPD`, "emergency" and "ED" give `ED`, and an empty type ends up as `OPD`.
  const text = asText(type).trim().toLowerCase();
  if (text.startsWith('in') || text === 'ipd') return 'IPD';
  return text.startsWith('em') || text === 'ed' ? 'ED' : 'OPD';
}

/**
 * `type` can be set by the caller, as `fromDepartments` does for the outpatient list, whatever the
 * record says.
 */
export const visitOptionOf = (visit: Encounter, type = visit.type): VisitOption => ({
  id: visit._id,
  type,
  status: visit.status,
  date: visit.startedAt,
  refNumber: visit.number,
  department: visit.department,
  doctorId: visit.doctorId,
  doctorName: visit.doctorName,
});

const ofStay = (stay: Stay): VisitOption => ({
  id: stay._id,
  type: 'IPD',
  status: stay.status,
  date: stay.admissionDate,
  refNumber: stay.admissionNumber,
  department: stay.department,
  doctorId: stay.doctorId,
  doctorName: stay.attendingDoctor,
});

const ofEmergencyVisit = (visit: EmergencyVisit): VisitOption => ({
  id: visit._id,
  type: 'ED',
  status: visit.status,
  date: visit.arrivalDate,
  refNumber: visit.visitNumber,
  department: '',
  doctorId: visit.doctorId,
  doctorName: visit.doctorName,
});

/** Where the list of all visits fails, each department still knows its own. */
async function fromDepartments(patient: BillingPatient, signal?: AbortSignal): Promise<VisitOption[]> {
  // The most exact name that the patient has goes first. A search can also find others, which
  // `isOwn` sorts out afterwards.
  const query = { search: patient.veltoId || patient.mrn || patient.patientName, limit: 50, page: 1 };
  // A record that names no patient is kept; only one that names somebody else is dropped.
  const isOwn = ({ patientId }: { patientId: string }) => !patientId || patientId === patient._id;
  // `allSettled` waits for all three, so one department that fails doesn't take the visits of the
  // others with it.
  const answers = await Promise.allSettled([
    inpatientAdmissionsService
      .getAll({ patientId: patient._id, limit: 50 }, signal)
      .then(stays => stays.filter(isOwn).map(ofStay)),
    outpatientVisitsService
      .getAllV2(query, signal)
      .then(answer => encounterOf.list(answer).filter(isOwn))
      .then(visits => visits.map(visit => visitOptionOf(visit, 'OPD'))),
    emergencyService.getAllV2(query, signal).then(visits => visits.filter(isOwn).map(ofEmergencyVisit)),
  ]);
  // Only when all three have failed is it an error, and the first reason is passed on. An empty
  // list would look like a patient without visits.
  if (answers.every(answer => answer.status === 'rejected'))
    throw (answers[0] as PromiseRejectedResult).reason;
  return answers.flatMap(answer => (answer.status === 'rejected' ? [] : answer.value));
}

/** The patient's stays and visits, the newest first. */
export async function loadVisits(patient: BillingPatient, signal?: AbortSignal): Promise<VisitOption[]> {
  const facilityId = getFacilityId();
  // The arrow around `visitOptionOf` is needed: given to `map` directly, it would get the row's
  // index as its `type`.
  const found = await encountersService
    .getPatientEncounters(patient._id, { facilityId }, signal)
    .then(rows => rows.map(row => visitOptionOf(row)))
    .catch(error => {
      // A request that was called off isn't a failed list, so the departments aren't asked.
      if (signal?.aborted) throw error;
      return fromDepartments(patient, signal);
    });
  // Visits without an identifier couldn't be chosen and are dropped. The dates are compared as
  // text, with b before a for the newest first; an empty date sorts last.
  return found.filter(visit => visit.id).sort((a, b) => b.date.localeCompare(a.date));
}

/**
 * A missing date leaves a dash, while a missing number or status is left out together with its
 * separator.
 */
const visitLabel = ({ type, date, refNumber, status }: VisitOption): string =>
  [type, date ? formatDay(date as DateValue) : '—', refNumber, inCapitals(status)]
    .filter(Boolean)
    .join(' · ');

/** For a `Select`: by kind, each group with its count. The one that the invoice names is always there. */
export function visitChoices(visits: readonly VisitOption[], saved?: { id: string; type: VisitKind }) {
  const groups = GROUPS.map(([type, name]) => {
    const own = visits.filter(visit => visit.type === type);
    const count = counted(own.length, 'record');
    return {
      group: `${name} · ${count}`,
      items: own.map(visit => ({ value: visit.id, label: visitLabel(visit) })),
    };
  }).filter(({ items }) => items.length > 0);
  // Nothing is added if the invoice names no visit or the visit is listed already, as the same
  // value would then be there twice.
  if (!saved?.id || visits.some(visit => visit.id === saved.id)) return groups;
  // Only its identifier and kind are known here, so the label can't show a date or number.
  const own = { value: saved.id, label: `${saved.type} — saved visit` };
  return [{ group: 'Saved', items: [own] }, ...groups];
}
