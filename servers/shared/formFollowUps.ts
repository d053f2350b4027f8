import type { FormPlacement } from '#areas/forms/services/formPlaces';
import { isMet } from '#areas/forms/services/formula';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';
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

/** What a place's rules make of the answers: the department has to see, call or visit the patient again. */
export function addFollowUps(call: Call, { actions = [] }: Partial<FormPlacement>, entry: FilledForm): void {
  const { patientId, departmentId, formCode, submittedAt, data } = entry;
  const patientBirthDate = call.table<Patient>('ehr:patients').get(patientId)?.dateOfBirth;
  const facts = { patientBirthDate, now: new Date(submittedAt) };
  const met = actions.filter(({ when }) => isMet(when, data, facts));
  if (met.length === 0 || !departmentId) return;
  const enrolment =
    enrolmentsOf(call).get(entry.enrolmentId) ??
    enrolOnce(call, { patientId, departmentId, sourceType: 'internal_department' });
  for (const { title = 'Follow-up', type = 'visit', dueInDays = 7, preset } of met)
    call.table('ehr:enrolment-follow-ups').add({
      enrolmentId: enrolment._id,
      departmentId: enrolment.departmentId,
      dueAt: new Date(Date.parse(submittedAt) + dueInDays * DAY).toISOString(),
      type,
      notes: title,
      status: 'due',
      sourceFormCode: formCode,
      formEntryId: entry._id,
      ...(preset && { forPreset: preset }),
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
  const asked = casesOf(call)
    .by('facilityId', call.facilityId)
    .filter(({ formEntry }) => entryIds.includes(String((formEntry as { id?: string } | undefined)?.id)));
  return asked.flatMap(({ _id, status, referralNumber, toDepartmentName }) => {
    if (status === 'cancelled' || status === 'declined') return [];
    if (!UNDECIDED.includes(status))
      return [`Referral ${referralNumber} was accepted already: tell ${toDepartmentName}.`];
    casesOf(call).update(_id, { status: 'cancelled' });
    tell(call, _id, 'cancel', { toStatus: 'cancelled', notes: reason });
    return [];
  });
}
