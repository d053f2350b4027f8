/*
 * Moves a referral from one status to the next. takeStep finds the step by the name of the action,
 * lets it through only where actionsFor offers it, and runs it to get the fields that change; then
 * it saves them and sees to the shared history, a held bed, the event and the messages. Some steps
 * write to other tables themselves before the referral is saved, and follow makes a second
 * referral where one goes back, goes on or is converted.
 */
import { accountName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { zoneOf } from '#servers/kit/wallClock';
import type { Patient } from '#servers/sample/patients';
import type { StaffMember } from '#servers/sample/staff';
import { noteActivity } from '../activity';
import { isDoctor } from '../carers';
import { needOpenDepartment } from '../departmentFigures';
import { enrolOnce } from '../enrolments';
import type { AppointmentRow } from '../openAppointments';
import { facilitiesOf, isRegisteredAt } from '../patientHere';
import { needAlive } from '../patientNow';
import { hospitalClock } from '../roster/hospitalClock';
import { followReferral, giveAppointment } from './appointments';
import {
  actionsFor,
  askedScopes,
  type Case,
  casesOf,
  nextNumber,
  now,
  type StoredReferral,
  shownCase,
  tell,
} from './cases';
import { endShare, shareWithReferral } from './history';
import { tellOf, tellOfNew, tellReceiver, tellReferrer } from './news';
import { saveReply } from './reply';
import type { Scope } from './scope';
import { letBedGo, mayTravel, moveTransfer } from './transfers';

type Step = (call: Call, row: Case, body: Fields) => Partial<StoredReferral>;

/** Somebody at the former place has nothing to do with the next one. */
const NOBODY_YET = { referredToClinicianId: undefined, referredToClinicianName: undefined };

/** A new referral that follows from another one. */
function follow(call: Call, row: Case, fields: Partial<StoredReferral>): Case {
  // What belongs to the former record or to its people stays behind: with the old identifier,
  // times or assignee the copy would clash with its origin or seem to be assigned already.
  const { _id, id, createdAt, updatedAt, assignedToUserId, assigneeName, acceptedBy, ...former } =
    row as Case & Fields;
  const moment = now();
  // The order of the spreads matters: first the copy, then the values that start anew, then the
  // caller's fields, which win over both. A field given as undefined wins as well and replaces
  // what was copied.
  const made = casesOf(call).add({
    ...former,
    referralNumber: nextNumber(call),
    status: 'sent',
    parentReferralId: row._id,
    currentPacketId: undefined,
    scheduledAt: undefined,
    scheduledZone: undefined,
    acceptedAt: undefined,
    adviceText: undefined,
    referralDate: moment,
    sentAt: moment,
    createdAt: moment,
    ...fields,
  });
  tell(call, made._id, 'created', { toStatus: 'sent' });
  tellOfNew(call, made);
  return made;
}

const facilityOf = (call: Call, id: unknown) =>
  call.table<{ name: string }>('referral-network').get(id) ?? refuse(422, 'Choose the facility');
const text = (value: unknown) => String(value ?? '').trim();
const need = (value: unknown, message: string): string => text(value) || refuse(422, message);
/**
 * An empty text is no date either, so a missing moment is refused as well. The text goes back as
 * it was sent, only trimmed, not turned into another format.
 */
const moment = (value: unknown, message: string): string =>
  Number.isNaN(Date.parse(text(value))) ? refuse(422, message) : text(value);

/** The patient now has a record at the facility that looks after them: who took them in can be looked up. */
export function register(call: Call, patientId: string): void {
  const patients = call.table<Patient>('patients');
  const patient = patients.need(patientId);
  const known = facilitiesOf(patient);
  // Accepting, scheduling and arriving all come through here, so a second call for the same
  // facility ends at this line and writes nothing.
  if (known.includes(call.facilityId)) return;
  // A record that was set aside is found by no search: nobody could treat them.
  patients.update(patientId, { currentFacilityIds: [...known, call.facilityId], isActive: true });
  if (isRegisteredAt(patient, call.facilityId)) return;
  noteActivity(call, {
    action: 'create',
    module: 'patients',
    resource: 'Patient of another facility',
    resourceId: patient._id,
    summary: patient.fullName,
  });
}

/** Whoever is accepted by a department is its patient from then on. */
const enrolmentBy = (row: Case) => ({
  patientId: row.patientId,
  departmentId: String(row.referredToDepartmentId),
  sourceType: row.pathway === 'internal' ? 'internal_department' : 'external_facility',
  sourceRecordType: 'referral',
  referralId: row._id,
  sourceDepartmentName: row.fromDepartmentName as string | undefined,
  sourceFacilityName: row.pathway === 'internal' ? undefined : row.referredFromFacilityName,
  referringOfficerName: row.referringClinician?.name,
});

const to =
  (status: string): Step =>
  () => ({ status });

/**
 * The keys are the action names that takeStep looks up. What a step checks should come before its
 * own writes, since takeStep itself undoes none of them when a step refuses.
 */
const STEPS: Record<string, Step> = {
  acknowledge: to('received'),
  // Serves two consents. A referral that waits for the first one is sent; for any other, the scope
  // asked for under its identifier replaces the agreed one, and the request is removed so that it
  // is not approved twice.
  approve_share: (call, { _id, status }) => {
    if (status === 'pending_share_approval') return { status: 'sent', sentAt: now() };
    const asked = askedScopes(call).need(_id);
    askedScopes(call).remove(_id);
    return { requestedScope: asked.scope };
  },
  accept: (call, row, { notes }) => {
    // Of some hospitals the directory knows departments by their names alone: these enrol nobody.
    if (call.table('departments').get(row.referredToDepartmentId)) {
      needOpenDepartment(call, row.referredToDepartmentId, row.patientId);
      // The department opens their record before they come.
      register(call, row.patientId);
      enrolOnce(call, enrolmentBy(row));
    }
    // A doctor who accepts a referral that nobody has takes it over. Where somebody is assigned,
    // or the one accepting is no doctor, the spread below adds nothing and the assignee stays.
    const isTheirs = isDoctor(call.user) && !row.assignedToUserId;
    return {
      status: 'accepted',
      acceptedAt: now(),
      acceptedBy: call.user._id,
      acceptNotes: notes,
      ...(isTheirs && { assignedToUserId: call.user._id, assigneeName: accountName(call.user) }),
    };
  },
  decline: (_call, _row, { reasonCode }) => ({
    status: 'declined',
    declineReason: need(reasonCode, 'Choose a reason.'),
  }),
  request_info: (_call, _row, { question }) => ({
    status: 'info_requested',
    question: need(question, 'Write the question.'),
  }),
  answer_info: (_call, _row, { answer }) => ({
    status: 'received',
    answer: need(answer, 'Write the answer.'),
  }),
  assign: (call, row, { assigneeId }) => {
    const staff = call.table<StaffMember>('staff');
    // The identifier may be that of a user or of a staff entry; the user is tried first. Somebody
    // unknown fails the next check just like somebody of another facility.
    const person = staff.first('userId', assigneeId) ?? staff.get(assigneeId);
    if (!person?.facilityIds.includes(call.facilityId)) refuse(422, 'Choose somebody of this facility');
    return {
      assignedToUserId: person.userId,
      assigneeName: person.name,
      ...(['sent', 'pending'].includes(row.status) && { status: 'received' }),
    };
  },
  schedule: (call, row, body) => {
    const scheduledAt = moment(body.scheduledAt, 'Give the appointment date and time.');
    // The desk opens their record when they come.
    register(call, row.patientId);
    giveAppointment(call, row, scheduledAt);
    return { status: 'scheduled', scheduledAt, scheduledZone: zoneOf(hospitalClock(call)) };
  },
  give_advice: (_call, _row, { notes, teleconsultLink, teleconsultAt }) => ({
    status: 'advice_given',
    adviceText: need(notes, 'Write the advice.'),
    adviceGivenAt: now(),
    teleconsultLink: teleconsultLink as string,
    teleconsultAt: teleconsultAt as string,
  }),
  arrive: (call, row) => {
    register(call, row.patientId);
    // A time of arrival that is already there is kept, so that arriving twice does not move it.
    return { status: 'arrived', arrivedAt: row.arrivedAt ?? now() };
  },
  start_care: to('in_care'),
  no_show: to('no_show'),
  close: to('closed'),
  mark_lost: to('closed'),
  cancel: (_call, _row, { notes }) => {
    // The reason is demanded here but not returned as a change: takeStep passes the same notes on
    // to the event.
    need(notes, 'Give the reason for cancelling.');
    return { status: 'cancelled' };
  },
  record_outcome: (_call, _row, { outcomeCode, outcomeSource }) => ({
    status: 'completed',
    outcomeCode: need(outcomeCode, 'Choose the outcome.'),
    outcomeSource: outcomeSource as string,
  }),
  complete: (call, row, { counterReferral }) => {
    // The reply is saved first because it decides about the rest: only with returnForFollowUp does
    // a second referral go back.
    const reply = saveReply(call, row, counterReferral as Fields);
    if (reply.returnForFollowUp) {
      // Sender and receiver change places, departments included: what went from A to B now goes
      // from B to A, with whoever completes it as the referring clinician.
      const back = follow(call, row, {
        ...NOBODY_YET,
        pathway: 'back_referral',
        priority: 'routine',
        tag: undefined,
        referredFromFacility: row.referredToFacility!,
        referredFromFacilityName: row.referredToFacilityName,
        referredToFacility: row.referredFromFacility,
        referredToFacilityName: row.referredFromFacilityName,
        referredToDepartmentId: row.referralFromDepartment as string | undefined,
        toDepartmentName: row.fromDepartmentName,
        referralFromDepartment: row.referredToDepartmentId,
        fromDepartmentName: row.toDepartmentName,
        referringClinician: { id: call.user._id, name: accountName(call.user) },
        reasonShort: 'Follow-up after treatment',
        reasonForReferral: text(reply.followUpPlan),
      });
      tell(call, row._id, 'back_referred', { metadata: { toReferralNumber: back.referralNumber } });
    }
    return { status: 'completed', completedAt: now() };
  },
  redirect: (call, row, { toFacilityId, toDepartmentId, notes, bypassReasonCode, bypassNote }) => {
    const { name } = facilityOf(call, toFacilityId);
    const department = call.table<{ name: string }>('departments').get(toDepartmentId);
    const isHere = toFacilityId === row.referredToFacility;
    const scope = row.requestedScope as Scope | undefined;
    // A referral from A to B that is sent on to A becomes 'internal', since it is back where it
    // began; sent on to C it has no pathway set. An unknown department leaves both its fields
    // undefined.
    const next = follow(call, row, {
      ...NOBODY_YET,
      pathway: row.referredFromFacility === toFacilityId ? 'internal' : undefined,
      // The patient agreed to this facility; another one gets the history only where it may be passed on.
      requestedScope: isHere || scope?.onwardSharing ? scope : undefined,
      referredToFacility: String(toFacilityId),
      referredToFacilityName: name,
      referredToDepartmentId: department?._id,
      toDepartmentName: department?.name,
      bypassReasonCode,
      bypassNote,
      notes: [text(row.notes), text(notes)].filter(Boolean).join('\n') || undefined,
    });
    // The new referral must exist before a history can be shared with it. The share of the old one
    // is ended by takeStep afterwards.
    if (next.requestedScope && next.pathway !== 'internal') shareWithReferral(call, next, scope!);
    // Has to run within the step, because takeStep then lets go of the bed of a redirected
    // referral. Where the facility stays the same, the held bed already belongs to the new
    // referral by then and is not freed.
    moveTransfer(call, row, next);
    return { status: 'redirected' };
  },
  convert_to_referral: (call, row) => {
    follow(call, row, { requestType: undefined });
    return { status: 'closed' };
  },
};

/** What an event tells besides its words. */
function factsOf(call: Call, action: string, row: Case, body: Fields): Fields {
  const { question, answer, outcomeCode, outcomeSource } = body;
  const isSentOn = action === 'redirect' || action === 'convert_to_referral';
  // Works because the step has run by now: the referral that it made names this one as its parent.
  // For other actions this is false and adds no number.
  const next = isSentOn && casesOf(call).by('parentReferralId', row._id).at(-1);
  return {
    ...(question !== undefined && { question }),
    ...(answer !== undefined && { answer }),
    ...(action === 'decline' && { reasonCode: body.reasonCode }),
    ...(body.scheduledAt !== undefined && {
      scheduledAt: body.scheduledAt,
      scheduledZone: zoneOf(hospitalClock(call)),
    }),
    ...(body.teleconsultAt !== undefined && { teleconsultAt: body.teleconsultAt }),
    ...(outcomeCode !== undefined && { outcomeCode, outcomeSource }),
    ...(next && { toReferralNumber: next.referralNumber }),
  };
}

/** The step that leads to a status: whoever only names where a referral stands takes it like anybody else. */
export const STEP_TO: Readonly<Record<string, string>> = {
  received: 'acknowledge',
  accepted: 'accept',
  scheduled: 'schedule',
  arrived: 'arrive',
  in_care: 'start_care',
  no_show: 'no_show',
  completed: 'complete',
  declined: 'decline',
  rejected: 'decline',
  cancelled: 'cancel',
  closed: 'close',
};

export const ASSIGNED = 'You look after a referral';

/** Whoever sees a referred patient looks after the referral, too, where nobody does any more. */
export function assignReferral(call: Call, { referralId, providerId }: AppointmentRow): void {
  // actionsFor is asked beforehand, so that a referral for which assigning is not open is passed
  // over; takeStep would refuse and stop the caller's work.
  const row = casesOf(call).get(referralId);
  if (row && !row.assignedToUserId && actionsFor(call, row).includes('assign'))
    takeStep(call, row, { action: 'assign', assigneeId: providerId });
}

/** Takes one step of a referral, if it is this person's to take. */
export function takeStep(call: Call, row: Case, { action, ...body }: Fields = call.body): Fields {
  const name = String(action ?? '');
  const step = STEPS[name] ?? refuse(400, `There is no step "${name}"`);
  if (!actionsFor(call, row).includes(name))
    refuse(422, `This referral is ${row.status.replaceAll('_', ' ')}: that step is not open to you`, {
      code: 'ACTION_NOT_AVAILABLE',
    });
  if (name === 'accept' || name === 'schedule') needAlive(call, row.patientId);
  const changes = step(call, row, body);
  const changed = casesOf(call).update(row._id, changes);
  followReferral(call, changed, name);
  if (['decline', 'cancel', 'redirect'].includes(name)) endShare(call, row._id);
  // Nobody comes any more for whom a bed was kept.
  if (!mayTravel(changed.status) && !['arrived', 'in_care', 'completed'].includes(changed.status))
    letBedGo(call, changed);
  // Needs row as it was before the update. Assigning an 'accepted' referral gives undefined here,
  // assigning a 'sent' one gives 'received'.
  const toStatus = changed.status === row.status ? undefined : changed.status;
  const notes = text(body.notes) || undefined;
  tell(call, row._id, name, { toStatus, notes, metadata: factsOf(call, name, row, body) });
  tellReferrer(call, changed, name);
  tellReceiver(call, changed, name);
  if (name === 'assign') tellOf(call, changed, [changed.assignedToUserId], ASSIGNED);
  // Just the first consent sends the referral; agreeing to another scope changes no status and
  // announces nothing new.
  if (name === 'approve_share' && toStatus === 'sent') tellOfNew(call, changed);
  return shownCase(call, changed);
}
