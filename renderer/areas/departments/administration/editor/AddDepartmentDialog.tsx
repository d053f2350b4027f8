import { TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { departmentsService } from '../../services/departmentsService';
import { DepartmentFields, type Leaders } from './DepartmentFields';
import { DepartmentSpecialtyFields } from './DepartmentSpecialtyFields';
import { checkDepartment, NEW_DEPARTMENT, newDepartment } from './editorRules';

interface AddDepartmentDialogProps extends Leaders {
  onClose: () => void;
}

export function AddDepartmentDialog({ onClose, ...leaders }: AddDepartmentDialogProps) {
  const draft = useDraft<typeof NEW_DEPARTMENT, unknown>({
    first: NEW_DEPARTMENT,
    check: checkDepartment,
    save: form => departmentsService.create(newDepartment(form)),
    failed: 'Failed to create department. Please try again.',
    done: false,
    onDone: (_made, waits) => {
      if (waits) Toast.info('Department saved offline. Will sync when back online.');
      else Toast.success('Department created successfully.');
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
