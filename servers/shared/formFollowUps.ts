import type { FormPlacement } from '#areas/forms/services/formPlaces';
import { isMet } from '#areas/forms/services/formula';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';
import { enrolmentsOf, enrolOnce } from './enrolments';

interface FilledForm {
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
      ...(preset && { forPreset: preset }),
    });
}
