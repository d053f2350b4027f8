/*
 * Pins what the department editor proposes and what it sends: names that follow the specialty,
 * changes compared with the stored form, and the body of a new department.
 */
import { expect, test } from 'vitest';
import { departmentOf } from '../../services/department';
import {
  changesOf,
  guessedSpecialty,
  NEW_DEPARTMENT,
  newDepartment,
  storedForm,
  withSpecialty,
} from './editorRules';

test('a specialty names a new department until somebody has typed a name', () => {
  // Merges the partial result into the form, as the dialog's draft does, so that several choices
  // can be made in a row.
  const choose = (form: typeof NEW_DEPARTMENT, code: string) => ({
    ...form,
    ...withSpecialty(form, code, true),
  });
  const heart = choose(NEW_DEPARTMENT, 'CARDIOLOGY');
  expect(heart).toMatchObject({ name: 'Cardiology', requiredIntakeForms: ['CARDIAC_ASSESSMENT'] });
  // The name still equals the one that was filled in, so it is replaced; "Heart Clinic" below
  // differs from it and stays.
  expect(choose(heart, 'UROLOGY').name).toBe('Urology');
  expect(choose(heart, '')).toMatchObject({ name: '', requiredIntakeForms: [] });
  expect(choose({ ...heart, name: 'Heart Clinic' }, 'UROLOGY').name).toBe('Heart Clinic');
  // Outside a new department the name is not among the changes at all, even when it is empty.
  expect(withSpecialty({ ...NEW_DEPARTMENT, name: '' }, 'UROLOGY', false).name).toBeUndefined();
});

test('what was emptied is sent as nothing, what nobody touched is not sent', () => {
  const heart = departmentOf({
    _id: 'd1',
    name: 'Heart Clinic',
    headDoctorId: 's1',
    description: 'Ground floor',
  });
  const before = storedForm(heart);
  const guess = guessedSpecialty(heart);
  // The name is trimmed before it is compared, so the trailing space is no change, while the
  // emptied doctor is sent as null.
  expect(changesOf({ ...before, headDoctorId: '', name: 'Heart Clinic ' }, before)).toEqual({
    headDoctorId: null,
  });
  expect(guess).toEqual({});
  const cardiac = departmentOf({ _id: 'd1', name: 'Cardiac Unit' });
  // The guess counts as a change because it is compared with the stored form, which has no
  // specialty.
  expect(changesOf({ ...storedForm(cardiac), ...guessedSpecialty(cardiac) }, storedForm(cardiac))).toEqual({
    specialtyCode: 'CARDIOLOGY',
    requiredIntakeForms: ['CARDIAC_ASSESSMENT'],
  });
});

test('a new department is sent without what is empty and without the notes of its form', () => {
  // Only empty strings are dropped: `false` and empty lists are answers and stay.
  expect(newDepartment({ ...NEW_DEPARTMENT, name: ' Dental ', acceptsConsultations: false })).toEqual({
    name: 'Dental',
    requiredIntakeForms: [],
    optionalIntakeForms: [],
    acceptsConsultations: false,
    status: 'active',
  });
});
