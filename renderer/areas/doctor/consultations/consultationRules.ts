import type { DepartmentRecord } from '#areas/departments/services/departmentsService';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import type { ConsultationFormLink } from '../services/consultationRequestsService';
import { consultationFormStatusOf } from '../vocabulary';

/** Only departments at work that take requests are offered. */
export const takesConsultations = ({ status, acceptsConsultations }: DepartmentRecord): boolean =>
  asText(status).toLowerCase() === 'active' && acceptsConsultations !== false;

export const specialtyOf = ({ specialtyCode, specialtyName }: Fields): string =>
  asText(firstOf(specialtyCode, specialtyName));

export const headOf = ({ headDoctorName, head }: DepartmentRecord): string =>
  asText(firstOf(headDoctorName, isRecord(head) ? head.name : undefined));

export const formLabel = (code: string): string => code.replaceAll('_', ' ');

/** The forms that a department wants filled in once it has accepted. */
export function intakeFormsOf({ defaultIntakeForms, requiredIntakeForms }: DepartmentRecord): string[] {
  const forms = [defaultIntakeForms, requiredIntakeForms].find(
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
  return departments.filter(department =>
    [asText(department.name), specialtyOf(department)].some(each => each.toLowerCase().includes(wanted)),
  );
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
