/*
 * Lets the user edit a copy of the task filters and gives the complete set back to the caller. The
 * fields write to the draft only, so the list behind does not change while they are being filled
 * in. Applying and clearing both go through `apply`, which hands over the filters and then closes;
 * closing the dialog in another way drops the draft.
 */
import { Checkbox, Select } from '@mantine/core';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { useDepartmentNames } from '../shared/useDepartmentNames';
import { SHIFT_OPTIONS } from '../vocabulary';
import { NO_TASK_FILTERS, type TaskFilters } from './taskFilterRules';

interface TaskFilterDialogProps {
  currentFilters: TaskFilters;
  onApply: (filters: TaskFilters) => void;
  onClose: () => void;
}

/** Narrows a list of tasks to a person, a department, a shift or a patient. */
export function TaskFilterDialog({ currentFilters, onApply, onClose }: TaskFilterDialogProps) {
  const departments = useDepartmentNames();
  // Picks the six fields this dialog edits, because the object passed in may hold more.
  // `TaskListPanel` passes its register filters, which include `which`; that value must not enter
  // the draft and come back with the answer.
  const { assignee, department, shiftDate, shiftType, patient, unassignedOnly } = currentFilters;
  const apply = (filters: TaskFilters) => {
    onApply(filters);
    onClose();
  };
  const draft = useDraft<TaskFilters, void>({
    first: { assignee, department, shiftDate, shiftType, patient, unassignedOnly },
    // `apply` runs at once and nothing is awaited; the function is async because the draft expects
    // a promise from `save`.
    save: async filters => apply(filters),
    done: false,
  });
  // The cancel button serves as "Clear All": it applies the empty filters at once, without a
  // submit and whatever the draft holds. Leaving without a change is what `onClose` is for.
  return (
    <FormDialog
      title="Filter Tasks"
      size={480}
      draft={draft}
      submit="Apply Filters"
      cancel="Clear All"
      onCancel={() => apply(NO_TASK_FILTERS)}
      onClose={onClose}
    >
      <div className="tm-fields">
        <StaffSearch label="Assignee" placeholder="Search staff..." {...draft.field('assignee')} />
        <Select
          label="Department"
          placeholder="--"
          data={departments}
          clearable
          searchable
          {...choiceOf(draft, 'department')}
        />
        <DateInput label="Shift Date" max="" {...draft.field('shiftDate')} />
        <Select
          label="Shift Type"
          placeholder="--"
          data={SHIFT_OPTIONS}
          clearable
          {...choiceOf(draft, 'shiftType')}
        />
        <PatientSearch label="Patient" placeholder="Search patients..." {...draft.field('patient')} />
        <Checkbox label="Unassigned Only" {...draft.tick('unassignedOnly')} />
      </div>
    </FormDialog>
  );
}
