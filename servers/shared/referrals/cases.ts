import { accountName, hasRole, isAdmin } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { isSameName } from '#servers/kit/searchText';
import type { Fields, Row } from '#servers/kit/table';
import type { NetworkPlace } from '#servers/sample/network';
import type { Patient } from '#servers/sample/patients';
import type { Department } from '#servers/sample/places';
import type { StaffMember } from '#servers/sample/staff';
import { accessIn, decidesIn } from '../departmentAccess';
import { directionOf } from './directory';
import type { Scope } from './scope';

/** A referral as the server holds it; each side is shown its own of it. */
export interface StoredReferral {
  _id: string;
  referralNumber: string;
  patientId: string;
  status: string;
  priority: string;
  /** "internal", "back_referral", "overseas", or nothing between facilities. */
  pathway?: string;
  channel?: string;
  referredFromFacility: string;
  referredFromFacilityName: string;
  referredToFacility?: string;
  referredToFacilityName: string;
  referringClinician?: { id?: string; name?: string };
  referredToDepartmentId?: string;
  assignedToUserId?: string;
  reasonForReferral: string;
  reasonShort?: string;
  sentAt?: string;
  createdAt: string;
  [more: string]: unknown;
}

export type Case = StoredReferral & Row;

export const CLOSED = [
  'completed',
  'discharged',
  'declined',
  'rejected',
  'cancelled',
  'expired',
  'closed',
  'redirected',
  'advice_given',
];
/** Over for whoever received it; the sender has yet to read how it ended, and to look further after a refusal. */
export const TO_ACKNOWLEDGE = ['completed', 'discharged', 'declined', 'advice_given'];
export const UNDECIDED = ['sent', 'pending', 'received', 'seen', 'delegated'];

const HOUR = 3_600_000;
/** Within how many hours somebody has to answer. */
const ANSWER_WITHIN: Record<string, number> = { emergency: 1, urgent: 24, routine: 7 * 24 };
const OUTCOME_WITHIN = 21 * 24;

export const casesOf = (call: Call) => call.table<StoredReferral>('referrals');
export const now = () => new Date().toISOString();
const after = (moment: string, hours: number) => new Date(Date.parse(moment) + hours * HOUR).toISOString();

export function deadlinesOf({ status, priority, channel, sentAt }: StoredReferral): Fields {
  if (!sentAt) return {};
  if (channel === 'external') {
    const outcomeDueAt = after(sentAt, OUTCOME_WITHIN);
    return { outcomeDueAt, overdue: UNDECIDED.includes(status) && outcomeDueAt < now() };
  }
  const slaDueAt = after(sentAt, ANSWER_WITHIN[priority] ?? ANSWER_WITHIN.routine!);
  return { slaDueAt, overdue: UNDECIDED.includes(status) && slaDueAt < now() };
}

const staffOf = (call: Call, userId: string) => call.table<StaffMember>('staff').first('userId', userId);

/** On which side of it somebody stands: within one facility the department decides. */
export function sidesOf(call: Call, row: StoredReferral): { sends: boolean; receives: boolean } {
  const { facilityId, user } = call;
  const sends = row.referredFromFacility === facilityId;
  const receives = row.channel !== 'external' && row.referredToFacility === facilityId;
  if (!sends || !receives) return { sends, receives };
  if (isAdmin(user)) return { sends, receives };
  const departmentId = staffOf(call, user._id)?.departmentId;
  const isTheirs =
    departmentId === row.referredToDepartmentId ||
    decidesIn(call, row.referredToDepartmentId) ||
    [row.referredToClinicianId, row.assignedToUserId].includes(user._id);
  return { sends: !isTheirs || row.referringClinician?.id === user._id, receives: isTheirs };
}

/** By its name of now, or of the day of a referral. */
export const isCalled = ({ name, formerNames = [] }: Department, said: unknown): boolean =>
  [name, ...formerNames].some(each => isSameName(each, said));

/** Departments that keep their patients to themselves, on either side of a referral. */
const confidentialOf = (call: Call, row: StoredReferral): (Department & Row)[] => {
  const departments = call.table<Department>('ehr:departments');
  const at = (facilityId: unknown, id: unknown, named: unknown) =>
    departments
      .by('facilityId', facilityId)
      .filter(each => each.confidential && (each._id === id || isCalled(each, named)));
  return [
    ...at(row.referredFromFacility, row.referralFromDepartment, row.fromDepartmentName),
    ...at(row.referredToFacility, row.referredToDepartmentId, row.toDepartmentName),
  ];
};

/** That somebody was referred by an HIV clinic tells as much as its record: devices keep no copy of such a referral. */
export const isConfidential = (call: Call, row: StoredReferral): boolean =>
  confidentialOf(call, row).length > 0;

/** Whether somebody may know of it: everybody, or those of the confidential clinic, the sender and the receiver. */
function mayKnow(call: Call, row: StoredReferral): boolean {
  const { user, facilityId } = call;
  const people = [row.referringClinician?.id, row.referredToClinicianId, row.assignedToUserId];
  const closed = confidentialOf(call, row);
  if (closed.length === 0 || people.includes(user._id)) return true;
  const isFromElsewhere = row.referredToFacility === facilityId && row.referredFromFacility !== facilityId;
  // What names nobody here is for whoever works the inbox: else it would wait before nobody.
  if (isFromElsewhere && !row.referredToDepartmentId && !row.referredToClinicianId) return true;
  const asked = call.table<Department>('ehr:departments').by('_id', row.referredToDepartmentId);
  return [...closed, ...asked].some(
    each =>
      each.facilityId === facilityId &&
      (each.confidential || /member|department/.test(accessIn(call, each).source)) &&
      accessIn(call, each).tabs.followup !== 'none',
  );
}

/** What waits for an approval is nobody's business yet but the sender's. */
export function isVisible(call: Call, row: StoredReferral): boolean {
  if (!mayKnow(call, row)) return false;
  if (row.referredFromFacility === call.facilityId) return true;
  const isSent = !['draft', 'pending_share_approval'].includes(row.status);
  return isSent && row.channel !== 'external' && row.referredToFacility === call.facilityId;
}

export function caseOf(call: Call<'id'>): Case {
  const row = casesOf(call).get(call.params.id);
  return row && isVisible(call, row) ? row : refuse(404, 'Referral not found');
}

/** How much more of the history clinicians want to share with a referral that was sent: it waits for an Admin, unseen elsewhere. */
export const askedScopes = (call: Call) => call.table<{ scope: Scope }>('referral-asked-scopes');

export function askForMore(call: Call, { _id }: StoredReferral, scope: Scope): void {
  if (askedScopes(call).get(_id)) askedScopes(call).update(_id, { scope });
  else askedScopes(call).add({ _id, scope });
}

const RECEIVING: Record<string, readonly string[]> = {
  ...Object.fromEntries(
    UNDECIDED.map(status => [
      status,
      ['accept', 'request_info', 'give_advice', 'decline', 'redirect', 'assign'],
    ]),
  ),
  info_requested: ['accept', 'decline', 'assign'],
  accepted: ['schedule', 'assign', 'arrive', 'redirect'],
  scheduled: ['schedule', 'assign', 'arrive', 'no_show'],
  arrived: ['start_care', 'complete', 'assign'],
  in_care: ['complete', 'assign'],
  no_show: ['schedule', 'mark_lost'],
};
const SENDING: Record<string, readonly string[]> = {
  ...Object.fromEntries(UNDECIDED.map(status => [status, ['cancel']])),
  pending_share_approval: ['approve_share', 'cancel'],
  info_requested: ['answer_info', 'cancel'],
  accepted: ['cancel'],
  scheduled: ['cancel'],
  completed: ['close'],
  discharged: ['close'],
  declined: ['close'],
  advice_given: ['convert_to_referral', 'close'],
};
const CLINICAL = ['doctor', 'nurse', 'head nurse', 'department admin'];
/** Whoever is at the desk plans visits, and decides about nobody's treatment. */
const AT_THE_DESK = ['assign', 'schedule', 'arrive', 'no_show', 'acknowledge'];
const NEEDS: Record<string, readonly string[]> = { approve_share: [], give_advice: ['doctor'] };

function mayTake(call: Call, action: string): boolean {
  const roles = NEEDS[action] ?? (AT_THE_DESK.includes(action) ? [...CLINICAL, 'receptionist'] : CLINICAL);
  return hasRole(call.user, roles);
}

/** The steps that this person may take now. */
export function actionsFor(call: Call, row: StoredReferral): string[] {
  const { sends, receives } = sidesOf(call, row);
  const { status } = row;
  const hasDied = call.table('referral-transfers').get(row._id)?.conditionOnArrival === 'died';
  const abroad = call.table<Row & { stage: string }>('overseas-cases').get(row._id)?.stage;
  // Treatment abroad has no outcome before the patient is back home.
  const decided = abroad && abroad !== 'returned' ? ['cancel'] : ['record_outcome', 'mark_lost', 'cancel'];
  const outside = UNDECIDED.includes(status) && abroad !== 'abroad' ? decided : [];
  const offered = [
    ...(receives && ['sent', 'pending'].includes(status) ? ['acknowledge'] : []),
    ...(receives ? (RECEIVING[status] ?? []) : []),
    ...(sends && row.channel === 'external' && status !== 'pending_share_approval'
      ? status === 'completed'
        ? ['close']
        : outside
      : sends
        ? (SENDING[status] ?? [])
        : []),
    ...(sends && !CLOSED.includes(status) && askedScopes(call).get(row._id) ? ['approve_share'] : []),
  ];
  return [...new Set(offered)].filter(
    action => mayTake(call, action) && !(hasDied && action === 'start_care'),
  );
}

const tierOf = (call: Call, id: string) => call.table<NetworkPlace>('referral-network').get(id)?.tier;

/** A row of a box: whose it is, and what the list says of it. */
export function boxRow(call: Call, row: StoredReferral): Fields {
  const patient = call.table<Patient>('patients').get(row.patientId);
  return {
    ...row,
    id: row._id,
    ...(isConfidential(call, row) && { confidential: true }),
    ...deadlinesOf(row),
    patientName: patient?.fullName,
    patientMrn: patient?.mrn,
    patient: patient && {
      id: patient._id,
      _id: patient._id,
      name: patient.fullName,
      firstName: patient.firstName,
      lastName: patient.lastName,
      mrn: patient.mrn,
      veltoId: patient.veltoId,
      dateOfBirth: patient.dateOfBirth,
      gender: patient.gender,
      isDeceased: patient.isDeceased,
    },
    fromFacilityName: row.referredFromFacilityName,
    toFacilityName: row.referredToFacilityName,
    reason: row.reasonShort ?? row.reasonForReferral,
    openQuestion: row.status === 'info_requested',
    direction:
      row.referredToFacility &&
      directionOf(tierOf(call, row.referredFromFacility), tierOf(call, row.referredToFacility)),
  };
}

export const shownCase = (call: Call, row: StoredReferral): Fields => ({
  ...boxRow(call, row),
  reason: row.reasonForReferral,
  availableActions: actionsFor(call, row),
});

export interface StoredEvent {
  _id: string;
  referralId: string;
  action: string;
  toStatus?: string;
  notes?: string;
  actorName?: string;
  facilityName?: string;
  metadata?: Fields;
  createdAt: string;
  /** The facility that alone sees it. */
  onlyFor?: string;
}

export const eventsOf = (call: Call) => call.table<StoredEvent>('referral-events');

export function tell(call: Call, referralId: string, action: string, more: Partial<StoredEvent> = {}): void {
  const { name = '' } = call.table<{ name: string }>('facilities').get(call.facilityId) ?? {};
  eventsOf(call).add({ referralId, action, actorName: accountName(call.user), facilityName: name, ...more });
}

export function nextNumber(call: Call): string {
  const numbers = casesOf(call)
    .all()
    .map(each => Number(/\d+$/.exec(each.referralNumber ?? '')?.[0]) || 0);
  return `REF-${Math.max(1000, ...numbers) + 1}`;
}
