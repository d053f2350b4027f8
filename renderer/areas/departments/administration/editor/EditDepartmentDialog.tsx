/*
 * Edits a stored department and sends only the fields that differ from what was stored. A
 * department without a specialty opens with one guessed from its name, laid over the stored form.
 * That guess is kept apart from the stored values throughout, so that saving can count it as a
 * change and the field can mark it as a guess.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { type Department, departmentOf } from '../../services/department';
import { departmentsService } from '../../services/departmentsService';
import { changeDepartment } from '../../services/unsentDepartments';
import { DepartmentFields, type Leaders } from './DepartmentFields';
import { DepartmentSpecialtyFields } from './DepartmentSpecialtyFields';
import {
  changesOf,
  checkDepartment,
  type DepartmentEditorForm,
  guessedSpecialty,
  storedForm,
} from './editorRules';

interface EditDepartmentDialogProps extends Leaders {
  department: Department;
  onClose: () => void;
}

export function EditDepartmentDialog({ department, onClose, ...leaders }: EditDepartmentDialogProps) {
  const { _id } = department;
  // Worked out once, when the dialog opens, so it stays the same while the name is being edited.
  const [guess] = useState(() => guessedSpecialty(department));
  const draft = useDraft<DepartmentEditorForm, boolean>({
    first: { ...storedForm(department), ...guess },
    check: checkDepartment,
    // Later spreads win: the stored form, then `known`, then the stored specialty and forms again
    // if there was a guess. With '' stored and CARDIOLOGY guessed, `before` holds '' and the code
    // is sent; if `before` held the guess, the two would be equal and it would be left out.
    save: (form, known) => {
      // A guess that was left standing is an answer too, though nobody has changed the field.
      const before = {
        ...storedForm(department),
        ...known,
        ...(guess.specialtyCode && storedGuess(department)),
      };
      return changeDepartment(_id, changesOf(form, before));
    },
    meanwhile: {
      // A local department is read from the record at hand instead of the server. The guess is
      // laid over both, as in `first`, so it doesn't itself show up as a difference.
      read: async () =>
        department._isLocal
          ? { ...storedForm(department), ...guess }
          : { ...storedForm(departmentOf(await departmentsService.getById(_id))), ...guess },
      onlyClashes: true,
    },
    failed: reason => `Failed to update department: ${reason || 'Unknown error'}`,
    done: false,
    onDone: (isSent, waits) => {
      // Either sign that the change has not reached the server yet gives the offline message.
      if (waits || !isSent) Toast.info('Department updated offline. Will sync when back online.');
      else Toast.success('Department updated successfully.');
      onClose();
    },
  });
  // The note goes as soon as another specialty is chosen, and returns if the guessed one is chosen
  // again.
  const isGuess = guess.specialtyCode !== undefined && draft.values.specialtyCode === guess.specialtyCode;
  return (
    <FormDialog
      title="Edit Department"
      sub={department.name}
      size={680}
      draft={draft}
      submit="Update Department"
      onClose={onClose}
    >
      <TextInput
        label="Department"
        placeholder="Enter Department"
        withAsterisk
        mb="md"
        {...draft.field('name')}
      />
      <DepartmentFields draft={draft} department={department} {...leaders} />
      <DepartmentSpecialtyFields department={draft.values} setDepartment={draft.change} isGuess={isGuess} />
    </FormDialog>
  );
}

/**
 * Exactly the two fields that a guess may fill, with their stored values.
 */
const storedGuess = ({ specialtyCode, requiredIntakeForms }: Department) => ({
  specialtyCode,
  requiredIntakeForms,
});
