import type {
  ConsultationRequest,
  ConsultationResponse,
} from '#areas/doctor/services/consultationRequestsService';
import { CONSULTATION_STATUSES, consultationStatusOf, consultationUrgencyOf } from '#areas/doctor/vocabulary';
import type { ClinicalFormSummary } from '#areas/forms/services/clinicalFormsService';
import { type Specialty, specialtyOfDepartment } from '#areas/specialty/vocabulary';
import type { StaffMember } from '#areas/staff/services/staffMember';
import { asText, idOf, inside } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';

/** The tabs of the list; what is transferred or cancelled stands among all. */
export const CONSULTATION_STATUS_TABS = [
  'all',
  'pending',
  'under_review',
  'accepted',
  'declined',
  'completed',
] as const;
export type ConsultationTab = (typeof CONSULTATION_STATUS_TABS)[number];

export interface ConsultationFilters {
  departmentId: string;
  urgency: string;
  tab: ConsultationTab;
}

const departmentIdOf = ({ departmentId, department }: ConsultationRequest): string =>
  asText(departmentId) || idOf(department);

export const canAnswer = ({ status }: ConsultationRequest): boolean =>
  ['pending', 'under_review'].includes(consultationStatusOf(status));

/** What the filters leave, and how many of those are in each state. */
export function sortRequests(requests: readonly ConsultationRequest[], filters: ConsultationFilters) {
  const { departmentId, urgency, tab } = filters;
  const found = requests.filter(
    each =>
      (!departmentId || departmentIdOf(each) === departmentId) &&
      (!urgency || consultationUrgencyOf(each.urgency) === urgency),
  );
  const inTab = (wanted: ConsultationTab) =>
    wanted === 'all' ? found : found.filter(each => consultationStatusOf(each.status) === wanted);
  const tabs = CONSULTATION_STATUS_TABS.map(value => ({
    value,
    label: value === 'all' ? 'All' : CONSULTATION_STATUSES[value].label,
    count: inTab(value).length || null,
  }));
  return { tabs, rows: inTab(tab) };
}

/** How many wait in each department. */
export function pendingByDepartment(requests: readonly ConsultationRequest[]): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const request of requests) {
    if (consultationStatusOf(request.status) !== 'pending') continue;
    const id = departmentIdOf(request);
    counts[id] = (counts[id] ?? 0) + 1;
  }
  return counts;
}

export const specialtyOf = (request: ConsultationRequest): Specialty | undefined =>
  specialtyOfDepartment({
    specialtyCode: inside(request.department).specialtyCode,
    name: request.departmentName,
  });

export interface FormRow {
  formCode: string;
  formName: string;
  isTicked: boolean;
  assignee: 'consultant' | 'requesting';
}

const titled = (form: string) =>
  form
    .replaceAll('_', ' ')
    .toLowerCase()
    .replace(/\b\p{L}/gu, letter => letter.toUpperCase());

/** A request ends with its last form: one that the facility does not have would keep it open for ever. */
export const formRowsOf = (
  request: ConsultationRequest,
  known?: readonly Pick<ClinicalFormSummary, 'formCode'>[],
): FormRow[] =>
  (specialtyOf(request)?.defaultIntakeForms ?? [])
    .filter(code => !known || known.some(({ formCode }) => formCode === code))
    .map(formCode => ({ formCode, formName: titled(formCode), isTicked: true, assignee: 'consultant' }));

const CONSULTANT = /doctor|physician|consultant|^(super[ _])?admin$/;

/** Who can take a case over: requests name a doctor by the account, so nobody without one is offered. */
export const consultantsOf = (staff: readonly StaffMember[]): { value: string; label: string }[] =>
  staff
    .filter(({ userId, roles }) => userId && roles.some(role => CONSULTANT.test(normalizeRoleName(role))))
    .map(({ userId, name, role }) => ({ value: userId, label: `${name || 'Staff'} — ${role || 'Doctor'}` }));

export interface Review {
  decision: 'accept' | 'decline';
  consultantId: string;
  notes: string;
  reason: string;
  forms: FormRow[];
}

export const checkReview = ({ decision, consultantId, notes, reason }: Omit<Review, 'forms'>) =>
  decision === 'accept'
    ? {
        ...(!consultantId && { consultantId: 'Please assign a consultant' }),
        ...(!notes.trim() && { notes: 'Please provide a consultant report' }),
      }
    : { ...(!reason.trim() && { reason: 'Please provide a reason for declining' }) };

export function responseOf(review: Review, request: ConsultationRequest): ConsultationResponse {
  const reason = review.reason.trim();
  if (review.decision === 'decline')
    return { acceptanceDecision: false, consultantReport: reason, declineReason: reason };
  const { consultantId } = review;
  const requesting = asText(request.requestingDoctorId);
  const formAssignments = review.forms
    .filter(({ isTicked }) => isTicked)
    .map(({ formCode, formName, assignee }) => ({
      formCode,
      formName,
      required: true,
      assignedToId: assignee === 'consultant' ? consultantId : requesting,
    }));
  return {
    acceptanceDecision: true,
    consultantReport: review.notes.trim(),
    consultantId,
    ...(formAssignments.length > 0 && { formAssignments }),
  };
}
