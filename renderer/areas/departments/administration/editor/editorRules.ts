import { resolveSpecialtyCode, SPECIALTY_BY_CODE } from '#areas/specialty/vocabulary';
import type { Department } from '../../services/department';

/** What somebody enters of a department. */
export interface DepartmentEditorForm {
  name: string;
  specialtyCode: string;
  requiredIntakeForms: string[];
  optionalIntakeForms: string[];
  acceptsConsultations: boolean;
  consultationInstructions: string;
  /** The account of a Department Admin. */
  headOfDepartmentId: string;
  /** The record of a doctor. */
  headDoctorId: string;
  /** Without one the name decides. */
  careSetting: string;
  status: string;
  description: string;
  /** The name that the last specialty wrote; never sent. */
  _autoFilledName: string;
}

export const NEW_DEPARTMENT: DepartmentEditorForm = {
  name: '',
  specialtyCode: '',
  requiredIntakeForms: [],
  optionalIntakeForms: [],
  acceptsConsultations: true,
  consultationInstructions: '',
  headOfDepartmentId: '',
  headDoctorId: '',
  careSetting: '',
  status: 'active',
  description: '',
  _autoFilledName: '',
};

/** The record as its server holds it. */
export const storedForm = (department: Department): DepartmentEditorForm => ({
  name: department.name,
  specialtyCode: department.specialtyCode,
  requiredIntakeForms: department.requiredIntakeForms,
  optionalIntakeForms: department.optionalIntakeForms,
  acceptsConsultations: department.acceptsConsultations,
  consultationInstructions: department.consultationInstructions,
  headOfDepartmentId: department.headOfDepartmentId,
  headDoctorId: department.headDoctorId,
  careSetting: department.careSetting,
  status: department.status,
  description: department.description,
  _autoFilledName: '',
});

const formsOf = (code: string): string[] => [...(SPECIALTY_BY_CODE.get(code)?.defaultIntakeForms ?? [])];

/** What the editor proposes for a department that was made before specialties were. */
export function guessedSpecialty(department: Department): Partial<DepartmentEditorForm> {
  const specialtyCode = department.specialtyCode ? undefined : resolveSpecialtyCode(department.name);
  if (!specialtyCode) return {};
  const forms = formsOf(specialtyCode);
  return {
    specialtyCode,
    ...(department.requiredIntakeForms.length === 0 && forms.length > 0 && { requiredIntakeForms: forms }),
  };
}

/** A new department takes its name from its specialty, until somebody has typed one. */
export function withSpecialty(
  { name, _autoFilledName }: DepartmentEditorForm,
  specialtyCode: string,
  isPrimary: boolean,
): Partial<DepartmentEditorForm> {
  const isOwnName = name !== '' && name !== _autoFilledName;
  const filled = SPECIALTY_BY_CODE.get(specialtyCode)?.name ?? '';
  return {
    specialtyCode,
    requiredIntakeForms: formsOf(specialtyCode),
    ...(specialtyCode === '' && { optionalIntakeForms: [] }),
    ...(isPrimary && !isOwnName && { name: filled, _autoFilledName: filled }),
  };
}

export const checkDepartment = ({ name }: DepartmentEditorForm): Partial<Record<'name', string>> =>
  name.trim() ? {} : { name: 'Department name is required.' };

type Sent = Record<string, unknown>;

/** Everything that was entered; what is empty is left to the server. */
export function newDepartment({ _autoFilledName, ...form }: DepartmentEditorForm): Sent {
  const given = Object.entries({ ...form, name: form.name.trim() }).filter(([, value]) => value !== '');
  return Object.fromEntries(given);
}

/** Only what was changed, so that a colleague's other changes stay; what was emptied is taken away. */
export function changesOf(form: DepartmentEditorForm, before: DepartmentEditorForm): Sent {
  const { _autoFilledName, ...entered } = { ...form, name: form.name.trim() };
  const changed = Object.entries(entered).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name as keyof typeof entered]),
  );
  return Object.fromEntries(changed.map(([name, value]) => [name, value === '' ? null : value]));
}
