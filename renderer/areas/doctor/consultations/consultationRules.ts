import type { DepartmentRecord } from '#areas/departments/services/departmentsService';
import { presetOf } from '#areas/departments/services/memberRoles';
import { specialtyOfDepartment } from '#areas/specialty/vocabulary';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { normalizeUserRoles } from '#core/kit/roles';
import type { ConsultationFormLink, ConsultationRequest } from '../services/consultationRequestsService';
import { consultationFormStatusOf } from '../vocabulary';

/** Only departments at work that take requests are offered. */
export const takesConsultations = ({ status, acceptsConsultations }: DepartmentRecord): boolean =>
  asText(status).toLowerCase() === 'active' && acceptsConsultations !== false;

/** The badge of a department's specialty: "CARD". */
export const specialtyOf = (department: Fields): string =>
  specialtyOfDepartment(department)?.abbreviation ??
  asText(firstOf(department.specialtyCode, department.specialtyName));

export const headOf = ({ headDoctorName, head }: DepartmentRecord): string =>
  asText(firstOf(headDoctorName, isRecord(head) ? head.name : undefined));

const formLabel = (code: string): string => code.replaceAll('_', ' ');

/** The forms that a department wants filled in once it has accepted. */
export function intakeFormsOf(department: DepartmentRecord): string[] {
  const { defaultIntakeForms, requiredIntakeForms } = department;
  const usual = specialtyOfDepartment(department)?.defaultIntakeForms;
  const forms = [defaultIntakeForms, requiredIntakeForms, usual].find(
    (each): each is unknown[] => Array.isArray(each) && each.length > 0,
  );
  return (forms ?? [])
    .map(form => asText(isRecord(form) ? firstOf(form.formCode, form.code, form.name) : form))
    .filter(Boolean)
    .map(formLabel);
}

export function searchDepartments(
  departments: readonly DepartmentRecord[],
  text: string,
): DepartmentRecord[] {
  const wanted = text.trim().toLowerCase();
  return departments.filter(department => {
    // Searched by the specialty that it was given; one that only its name tells is found by the name.
    const own = department.specialtyCode ? specialtyOfDepartment(department) : undefined;
    return [department.name, department.specialtyCode, department.specialtyName, own?.name, own?.abbreviation]
      .map(asText)
      .some(each => each.toLowerCase().includes(wanted));
  });
}

export interface ConsultationForm {
  provisionalDiagnosis: string;
  objectOfConsultation: string[];
  urgency: string;
  clinicalNotes: string;
}

export const isComplete = ({
  provisionalDiagnosis,
  objectOfConsultation,
  clinicalNotes,
}: ConsultationForm): boolean =>
  provisionalDiagnosis.trim() !== '' && objectOfConsultation.length > 0 && clinicalNotes.trim() !== '';

export const isDone = ({ status }: ConsultationFormLink): boolean =>
  ['completed', 'signed'].includes(consultationFormStatusOf(status));

/** A request ends by itself with its last form; one that is closed stays as it is. */
export const endsWith = (links: readonly ConsultationFormLink[], status: unknown): boolean =>
  links.length > 0 &&
  !['completed', 'cancelled'].includes(asText(status).toLowerCase()) &&
  links.every(isDone);

export const formName = ({ formName: name, formCode }: ConsultationFormLink): string =>
  name || (formCode && formLabel(formCode)) || 'Form';

type Person = { roles?: unknown; role?: unknown } | null | undefined;

/** Doctors cover for each other: each may take a request back or pass it on. */
export const mayCancel = (person: Person): boolean =>
  normalizeUserRoles(person).some(role => presetOf(role) === 'doctor');

/** That it is done is said by whoever was asked: a doctor of the department, or its head. */
export const mayComplete = (person: Person, { source }: { source: string }): boolean =>
  source === 'head_of_department' || (['member', 'department_admin'].includes(source) && mayCancel(person));

/** What became of a request, with who did it. */
export const stepsOf = (request: ConsultationRequest): [label: string, text: string][] =>
  (
    [
      ['Transferred', request.transferredByName, request.transferredAt],
      ['Completed', request.completedByName, request.completedAt],
      ['Cancelled', request.cancelledByName, request.cancelledAt],
    ] as const
  ).flatMap(([label, name, at]) =>
    name ? [[label, [`by ${name}`, formatDateTime(at, 'short', '')].filter(Boolean).join(' · ')]] : [],
  );
