/*
 * Draws the fields that adding and editing a department share, all bound to the draft it is given.
 * It keeps no state of its own: values come from the draft and each input writes back through
 * `change` or `field`. The stored department is passed only when editing, where it supplies the
 * names of the present heads and decides whether the status can be chosen here.
 */
import { Select, SimpleGrid, Text, Textarea } from '@mantine/core';
import type { useDraft } from '#ui/dialogs/useDraft';
import type { Department } from '../../services/department';
import { CARE_SETTINGS } from '../../vocabulary';
import type { DepartmentEditorForm } from './editorRules';
import { type LoadedList, PersonPicker, type PickedPerson } from './PersonPicker';

/** Who may lead a department. */
export interface Leaders {
  doctorsList: readonly PickedPerson[];
  /**
   * Offered as Head of Department, while `doctorsList` is offered as Head Doctor. Without it the
   * list is empty, and the picker can still show a head who is already stored.
   */
  deptAdminsList?: readonly PickedPerson[];
  /** How far each of the lists was loaded. */
  doctorsFrom?: LoadedList;
  /**
   * Left out, the picker can't tell that a list is still loading: it stays enabled and shows
   * whatever list it has.
   */
  adminsFrom?: LoadedList;
}

interface DepartmentFieldsProps extends Leaders {
  /**
   * The result type is `unknown` because the two dialogs save to different results, a department
   * and a boolean, and nothing here reads it.
   */
  draft: ReturnType<typeof useDraft<DepartmentEditorForm, unknown>>;
  /** The one that is changed. */
  department?: Department;
}

/** What a new and an old department have in common. */
export function DepartmentFields({
  draft,
  department,
  doctorsList,
  deptAdminsList = [],
  doctorsFrom,
  adminsFrom,
}: DepartmentFieldsProps) {
  const { values, change, field } = draft;
  // A department with a `templateCode` shows a pointer to the catalogue in place of the status
  // field, so its status can't be changed here. The form holds "no care setting" as '' but Select
  // wants null, hence the conversion both ways: clearing the field gives null, which is stored as
  // ''.
  return (
    <>
      <PersonPicker
        label="Head of Department"
        placeholder="Select Head of Department (Optional)"
        value={values.headOfDepartmentId}
        onChange={headOfDepartmentId => change({ headOfDepartmentId })}
        doctorsList={deptAdminsList}
        from={adminsFrom}
        chosenName={department?.headName}
        emptyText="No department admins found"
        hint="Appoints this Department Admin to run the department. A Department Admin can head only one department."
      />
      <SimpleGrid cols={{ base: 1, xs: 2 }} my="md">
        <PersonPicker
          label="Head Doctor"
          placeholder="Select Head Doctor (Optional)"
          value={values.headDoctorId}
          onChange={headDoctorId => change({ headDoctorId })}
          doctorsList={doctorsList}
          from={doctorsFrom}
          chosenName={department?.headDoctorName}
          emptyText="No doctors found"
        />
        {department?.templateCode ? (
          <div>
            <Text size="sm" fw={500}>
              Status
            </Text>
            <Text size="sm" c="dimmed">
              Switch this department on or off from the Departments → Catalogue tab.
            </Text>
          </div>
        ) : (
          <Select
            label="Status"
            placeholder="Select Status"
            allowDeselect={false}
            data={[
              { value: 'active', label: 'Active' },
              { value: 'inactive', label: 'Inactive' },
            ]}
            {...field('status')}
          />
        )}
      </SimpleGrid>
      <Select
        label="Care Setting"
        description="Decides which tab this department appears under. Leave as Auto to classify by name."
        placeholder="Auto (detect from name)"
        data={[...CARE_SETTINGS]}
        value={values.careSetting || null}
        onChange={careSetting => change({ careSetting: careSetting ?? '' })}
        clearable
        mb="md"
      />
      <Textarea
        label="Description"
        placeholder="Enter department description..."
        autosize
        minRows={2}
        mb="md"
        {...field('description')}
      />
    </>
  );
}
