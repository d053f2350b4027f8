import type { FollowUpRule, FormPlacement } from '#areas/forms/services/formPlaces';
import { isMet } from '#areas/forms/services/formula';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import { enrolmentsOf, enrolOnce } from './enrolments';
import { casesOf, tell, UNDECIDED } from './referrals/cases';

interface FilledForm {
  _id: string;
  patientId: string;
  formCode: string;
  submittedAt: string;
  departmentId?: string;
  enrolmentId?: unknown;
  data: Fields;
}

const DAY = 86_400_000;
const titleOf = ({ title = 'Follow-up' }: FollowUpRule) => title;
const typeOf = ({ type = 'visit' }: FollowUpRule) => type;

/** The rules of a place that these answers meet. */
function metBy(
  call: Call,
  { actions = [] }: Partial<FormPlacement>,
  { patientId, submittedAt, data }: FilledForm,
): FollowUpRule[] {
  const patientBirthDate = call.table<Patient>('ehr:patients').get(patientId)?.dateOfBirth;
  const facts = { patientBirthDate, now: new Date(submittedAt) };
  return actions.filter(({ when }) => isMet(when, data, facts));
}

/** What a place's rules make of the answers: the department has to see, call or visit the patient again. */
export function addFollowUps(call: Call, place: Partial<FormPlacement>, entry: FilledForm): void {
  const { patientId, departmentId, formCode, submittedAt } = entry;
  const met = metBy(call, place, entry);
  if (met.length === 0 || !departmentId) return;
  const enrolment =
    enrolmentsOf(call).get(entry.enrolmentId) ??
    enrolOnce(call, {
      patientId,
      departmentId,
      sourceType: 'internal_department',
      formEntryId: entry._id,
    });
  for (const rule of met) {
    const { dueInDays = 7, preset } = rule;
    call.table('ehr:enrolment-follow-ups').add({
      enrolmentId: enrolment._id,
      departmentId: enrolment.departmentId,
      dueAt: new Date(Date.parse(submittedAt) + dueInDays * DAY).toISOString(),
      type: typeOf(rule),
      notes: titleOf(rule),
      status: 'due',
      sourceFormCode: formCode,
      formEntryId: entry._id,
      ...(preset && { forPreset: preset }),
    });
  }
}

/** A correction asks for what the first answers did not ask for, and no more for what they alone did. */
export function correctFollowUps(
  call: Call,
  place: Partial<FormPlacement>,
  [before, entry]: readonly [FilledForm, FilledForm],
  entryIds: readonly string[],
): void {
  const [asked, asks] = [metBy(call, place, before), metBy(call, place, entry)];
  const gone = asked.filter(rule => !asks.includes(rule));
  const followUps = call.table<{ formEntryId?: string; status: string; type: string; notes?: string }>(
    'ehr:enrolment-follow-ups',
  );
  for (const { _id, status, notes, type } of entryIds.flatMap(id => followUps.by('formEntryId', id)))
    if (status === 'due' && gone.some(rule => notes === titleOf(rule) && type === typeOf(rule)))
      followUps.update(_id, { status: 'cancelled' });
  addFollowUps(call, { actions: asks.filter(rule => !asked.includes(rule)) }, entry);
}

const referralsFrom = (call: Call, entryIds: readonly string[]) =>
  casesOf(call)
    .by('facilityId', call.facilityId)
    .filter(({ formEntry }) => entryIds.includes(String((formEntry as { id?: string } | undefined)?.id)));

/** Whoever has not decided on a referral yet reads the question as it was corrected. */
export function correctQuestion(call: Call, entryIds: readonly string[], reason: string): void {
  for (const { _id, status } of referralsFrom(call, entryIds))
    if (UNDECIDED.includes(status))
      casesOf(call).update(_id, { reasonForReferral: reason, reasonShort: reason });
}

const OF_ENROLMENT = ['follow-ups', 'plans', 'contacts', 'risk-factors'];

/** Whom only this form has made a patient of a department; answers where somebody has worked with them since. */
function withdrawEnrolments(call: Call, entryIds: readonly string[], reason: string): string[] {
  const made = entryIds.flatMap(id => enrolmentsOf(call).by('formEntryId', id));
  return made.flatMap(({ _id, status, departmentId, deptRegNo, createdAt, updatedAt }) => {
    if (status !== 'active') return [];
    const isUsed = OF_ENROLMENT.some(name =>
      call
        .table<{ enrolmentId: string; formEntryId?: string }>(`ehr:enrolment-${name}`)
        .by('enrolmentId', _id)
        .some(({ formEntryId = '' }) => !entryIds.includes(formEntryId)),
    );
    if (isUsed || updatedAt !== createdAt) {
      const department = call.table<Department>('ehr:departments').get(departmentId);
      return [
        `They stay enrolled in ${department?.name} (${deptRegNo}), which knows them by now: tell its people.`,
      ];
    }
    const closedAt = new Date().toISOString();
    enrolmentsOf(call).update(_id, {
      status: 'discharged',
      closedAt,
      closeReason: `Entered in error: ${reason}`,
    });
    return [];
  });
}

/**
 * A form that was filled for the wrong patient has asked others for something. What nobody has acted on is cancelled with it;
 * answers what somebody has to be told.
 */
export function withdrawRequests(call: Call, entryIds: readonly string[], reason: string): string[] {
  const followUps = call.table<{ formEntryId?: string; status: string }>('ehr:enrolment-follow-ups');
  for (const each of entryIds.flatMap(id => followUps.by('formEntryId', id)))
    if (each.status === 'due') followUps.update(each._id, { status: 'cancelled' });
  const asked = referralsFrom(call, entryIds);
  const enrolled = withdrawEnrolments(call, entryIds, reason);
  const referred = asked.flatMap(({ _id, status, referralNumber, toDepartmentName }) => {
    if (status === 'cancelled' || status === 'declined') return [];
    if (!UNDECIDED.includes(status))
      return [`Referral ${referralNumber} was accepted already: tell ${toDepartmentName}.`];
    casesOf(call).update(_id, { status: 'cancelled' });
    tell(call, _id, 'cancel', { toStatus: 'cancelled', notes: reason });
    return [];
  });
  return [...enrolled, ...referred];
}
