import type { Call } from '#servers/kit/routes';
import type { Patient } from '#servers/sample/patients';
import type { Department } from '#servers/sample/places';
import { administratorsOf, notify, worksHere } from '../notifications';
import { isConfidential, type StoredReferral } from './cases';

/** Tells people of a referral, which opens from the notice; whoever acts knows already. */
export function tellOf(
  call: Call,
  row: StoredReferral,
  people: readonly unknown[],
  title: string,
  facilityId = call.facilityId,
): void {
  const patient = call.table<Patient>('patients').get(row.patientId);
  // Devices show it to whoever stands beside: nothing ties a name to a confidential clinic.
  const name = isConfidential(call, row) ? 'A patient' : (patient?.fullName ?? 'The patient');
  for (const userId of new Set(people.filter(Boolean).map(String)))
    if (userId !== call.user._id)
      notify(call, userId, {
        title,
        message: `${name} · ${row.referralNumber}`,
        type: 'referral',
        data: { referralId: row._id, departmentId: row.referredToDepartmentId },
        facilityId,
      });
}

/** What an Admin of the referring facility has to decide before anything goes on. */
export const tellDeciders = (call: Call, row: StoredReferral, title: string): void =>
  tellOf(call, row, administratorsOf(call, row.referredFromFacility), title, row.referredFromFacility);

const NEWS: Record<string, string> = {
  accept: 'Referral accepted',
  decline: 'Referral declined',
  redirect: 'Referral sent on to another place',
  schedule: 'A referred patient has an appointment',
  appointment_cancelled: 'The appointment of a referred patient was cancelled',
  request_info: 'A question about your referral',
  complete: 'A reply to your referral',
  give_advice: 'Advice on your referral',
  no_show: 'A referred patient did not come',
  died: 'A referred patient died on the way',
};

/** Tells whoever referred the patient. */
export function tellReferrer(call: Call, row: StoredReferral, action: string): void {
  const title = NEWS[action];
  if (title) tellOf(call, row, [row.referringClinician?.id], title, row.referredFromFacility);
}

/** Who looks after it on the receiving side; before anybody does, the head of the department, or the administrators. */
function receiversOf(call: Call, row: StoredReferral): unknown[] {
  const { referredToFacility: facilityId } = row;
  // Places outside have nobody here.
  if (!facilityId) return [];
  const staff = call.table<{ userId?: string }>('ehr:staff');
  const named = row.referredToClinicianId;
  const people = [row.assignedToUserId, staff.get(named)?.userId ?? named, row.acceptedBy].filter(
    id => id && worksHere(call, id, facilityId),
  );
  if (people.length > 0) return people;
  const head = call.table<Department>('ehr:departments').get(row.referredToDepartmentId)?.headOfDepartmentId;
  return head ? [head] : administratorsOf(call, facilityId);
}

const NEWS_OF_SENDER: Record<string, string> = {
  cancel: 'A referral was cancelled',
  answer_info: 'Your question about a referral was answered',
};

export function tellReceiver(call: Call, row: StoredReferral, action: string): void {
  const title = NEWS_OF_SENDER[action];
  if (title) tellOf(call, row, receiversOf(call, row), title, row.referredToFacility);
}

/** A patient is sent: somebody has to decide, in an emergency at once. */
export function tellOfNew(call: Call, row: StoredReferral): void {
  if (row.channel === 'external') return;
  const title =
    row.priority === 'emergency' ? 'An emergency is referred to you' : 'A patient is referred to you';
  tellOf(call, row, receiversOf(call, row), title, row.referredToFacility);
}
