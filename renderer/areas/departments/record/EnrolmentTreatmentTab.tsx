/*
 * Lists the treatments recommended for a patient, lets editors move each one to another status or
 * add a new one, and shows the patient's history in the department below. The loaded plans are the
 * source for the rows; nothing is changed in them locally. Both a status change and a new
 * recommendation go to the service and then use the same `reload` list, which refreshes the plans
 * and the enrolment together.
 */
import { Button, Group, Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';
import { InlineForm } from '#ui/record/InlineForm';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { DepartmentPatientHistory } from './DepartmentPatientHistory';
import { ClosedNote, Part } from './Part';
import type { RecordTabProps } from './recordTabs';
import { TREATMENT_ITEM_TYPES, TREATMENT_PLAN_STATUSES } from './recordWords';

/** What the department recommends for a patient, and what it has done so far. */
export function EnrolmentTreatmentTab({ departmentId, enrolment, canEdit, onChanged }: RecordTabProps) {
  // Not enough to show the form: `mayAdd` must hold too, so an enrolment that is closed in the
  // meantime takes an open form away.
  const [adding, setAdding] = useState(false);
  const patient = patientName(enrolment);
  // Any status other than 'active' counts as closed here.
  const isClosed = enrolment.status !== 'active';
  // Guards new recommendations only. The status of an existing plan can still be changed on a
  // closed enrolment, because the rows ask for `canEdit` alone. An editor sees the closed note in
  // place of the button, but not for a patient who has died, since the note suggests reopening.
  const mayAdd = canEdit && !enrolment.isDeceased && !isClosed;
  // The choice names both ids, as plans belong to one enrolment within one department.
  const plans = useLoaded({
    choice: [departmentId, enrolment._id],
    load: signal => departmentWorkspaceService.listTreatmentPlans(departmentId, enrolment._id, signal),
    changes: ['enrolments'],
  });
  // The plans come with a `reload` of their own, so they fit in the list beside the wrapped
  // `onChanged`.
  const reload = [plans, { reload: onChanged }];
  // Shared by all rows: while one change is on its way, every status field is disabled, so a
  // second can't be started from another row. The field shows `plan.status` and not the pick, so a
  // new status appears once the plans have been loaded again.
  const move = useAction(
    (planId: string, status: string) =>
      departmentWorkspaceService.updateTreatmentPlan(departmentId, enrolment._id, planId, status),
    { reload, done: `${patient}: treatment updated` },
  );
  return (
    <>
      <Part
        title="Recommended treatment"
        tools={
          mayAdd &&
          !adding && (
            <Button size="xs" variant="subtle" onClick={() => setAdding(true)}>
              + Recommend treatment
            </Button>
          )
        }
      >
        <ActionError of={move} />
        {canEdit && !enrolment.isDeceased && isClosed && <ClosedNote />}
        {mayAdd && adding && (
          <AddTreatment
            departmentId={departmentId}
            enrolmentId={enrolment._id}
            patient={patient}
            reload={reload}
            onClose={() => setAdding(false)}
          />
        )}
        <Loaded
          from={plans}
          failed="The treatments could not be loaded."
          empty={
            <Text size="sm" c="dimmed" px="md" py="sm">
              No treatment recommended yet.
            </Text>
          }
        >
          {rows => (
            <Rows label="Recommended treatment" rows={rows} pageSize={8}>
              {plan => (
                <Row
                  key={plan._id}
                  title={plan.item}
                  detail={
                    <>
                      {TREATMENT_ITEM_TYPES.label(plan.itemType)}
                      {plan.targetDate && ` · by ${formatDay(plan.targetDate)}`}
                      {plan.notes && <div>{plan.notes}</div>}
                    </>
                  }
                >
                  {canEdit ? (
                    <Select
                      aria-label={`${plan.item} status`}
                      size="xs"
                      w={140}
                      data={TREATMENT_PLAN_STATUSES.options}
                      value={plan.status}
                      disabled={move.busy}
                      onChange={status => status && void move.run(plan._id, status)}
                      allowDeselect={false}
                    />
                  ) : (
                    <TREATMENT_PLAN_STATUSES.Badge of={plan.status} />
                  )}
                </Row>
              )}
            </Rows>
          )}
        </Loaded>
      </Part>
      <Below of={[plans]}>
        <DepartmentPatientHistory departmentId={departmentId} enrolmentId={enrolment._id} />
      </Below>
    </>
  );
}

interface AddTreatmentProps {
  departmentId: string;
  enrolmentId: string;
  /**
   * The name to show, used in the message after saving.
   */
  patient: string;
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/**
 * Mounted when the user asks to add and unmounted by `onClose`, so each opening starts from blank
 * fields.
 */
function AddTreatment({ departmentId, enrolmentId, patient, reload, onClose }: AddTreatmentProps) {
  const draft = useDraft({
    first: { item: '', itemType: '', targetDate: '' },
    // Returns one message for each field at fault; spreading `false` adds nothing, so an empty
    // object means the form may be saved. The name is measured after trimming: ' a ' counts as one
    // character and is refused, 'ab' passes. The target date is optional and has no check.
    check: ({ item, itemType }) => ({
      ...(item.trim().length < 2 && { item: 'Name the treatment.' }),
      ...(!itemType && { itemType: 'Choose its kind.' }),
    }),
    // An empty date goes out as `undefined`, so that no date is given, rather than as empty text.
    // The name is trimmed here again because the check leaves the draft itself untouched.
    save: ({ item, itemType, targetDate }) =>
      departmentWorkspaceService.createTreatmentPlan(departmentId, enrolmentId, {
        item: item.trim(),
        itemType,
        targetDate: targetDate || undefined,
      }),
    done: `${patient}: treatment recommended`,
    reload,
    onDone: onClose,
  });
  return (
    <div className="de-box" data-form>
      <InlineForm draft={draft} submit="Add" onClose={onClose}>
        <Group gap="xs" align="flex-start" mb="sm" grow>
          <TextInput
            label="Treatment"
            placeholder="e.g. Scaling and polishing"
            withAsterisk
            {...draft.field('item')}
          />
          <Select
            label="Kind"
            placeholder="Choose"
            withAsterisk
            data={TREATMENT_ITEM_TYPES.options}
            {...draft.field('itemType')}
          />
          <DateInput label="Target date" max="" {...draft.field('targetDate')} />
        </Group>
      </InlineForm>
    </div>
  );
}
