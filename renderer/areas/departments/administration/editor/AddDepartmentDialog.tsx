/*
 * Collects a new department in a draft, creates it through the service and hands the result to the
 * caller. The draft starts from the empty form, and the specialty fields come first because
 * choosing a specialty can fill in the name below them. Both groups of fields write into the same
 * draft, so one check and one save cover them.
 */
import { TextInput } from '@mantine/core';
import { recordOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { type Department, departmentOf } from '../../services/department';
import { departmentsService } from '../../services/departmentsService';
import { DepartmentFields, type Leaders } from './DepartmentFields';
import { DepartmentSpecialtyFields } from './DepartmentSpecialtyFields';
import { checkDepartment, NEW_DEPARTMENT, newDepartment } from './editorRules';

interface AddDepartmentDialogProps extends Leaders {
  onClose: () => void;
  /** The list may stand elsewhere, where nobody would see it. */
  onAdded: (department: Department) => void;
}

export function AddDepartmentDialog({ onClose, onAdded, ...leaders }: AddDepartmentDialogProps) {
  const draft = useDraft<typeof NEW_DEPARTMENT, Department>({
    first: NEW_DEPARTMENT,
    check: checkDepartment,
    save: async form => {
      // Trims the name and drops empty strings and the note about the auto-filled name.
      const sent = newDepartment(form);
      const made = await departmentsService.create(sent);
      // Fields of the answer win over those sent, and what the answer leaves out is kept from the
      // form, so the caller gets a full department.
      return departmentOf({ ...sent, ...recordOf(made) });
    },
    failed: 'Failed to create department. Please try again.',
    done: false,
    onDone: (made, waits) => {
      if (waits) Toast.info('Department saved offline. Will sync when back online.');
      else Toast.success('Department created successfully.');
      // The caller receives the department before the dialog is closed.
      onAdded(made);
      onClose();
    },
  });
  return (
    <FormDialog
      title="Add new Department"
      size={680}
      draft={draft}
      submit="Save Department"
      onClose={onClose}
    >
      <DepartmentSpecialtyFields department={draft.values} setDepartment={draft.change} isPrimary />
      <TextInput
        label="Department Name"
        placeholder="Enter Department Name"
        description={
          draft.values.specialtyCode && 'Auto-filled from template. You can customise the display name.'
        }
        withAsterisk
        mb="md"
        {...draft.field('name')}
      />
      <DepartmentFields draft={draft} {...leaders} />
    </FormDialog>
  );
}
