/*
 * Shows who works a repeating roster line and lets somebody with edit rights add or remove people.
 * The panel loads the assignments for the line's id and hands that one loaded state to both the
 * add dialog and the remove action as the thing to reload, so neither keeps a list of its own.
 * Adding goes through a draft that is checked and then sent with the start date moved to a Monday.
 * Removing asks first and then deletes the assignment by its own id, not by the staff id.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { hospitalDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { Row, Rows } from '#ui/page/Rows';
import { type LineAssignment, ROSTERS, type RosterLine, rosterService } from '../services/rosterService';
import { memberPosition, mondayOfWeek } from './lineRules';
import { shortDay } from './rosterRules';

/**
 * An empty name falls back as well as a missing one, because of the `||`. The row then shows the
 * first eight characters of the staff id and an ellipsis, so two unnamed people can still be told
 * apart.
 */
const memberName = ({ staffName, staffId }: LineAssignment) => staffName || `${staffId.slice(0, 8)}…`;

interface AddMemberProps {
  template: RosterLine;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

function AddMemberDialog({ template, reload, onClose }: AddMemberProps) {
  // The draft opens with nobody chosen and today's hospital date. `check` returns one message per
  // faulty field; spreading `false` adds nothing, so a complete draft gives an empty object.
  const draft = useDraft({
    first: { staff: null as FoundStaff | null, from: hospitalDay() },
    check: ({ staff, from }) => ({
      ...(!staff && { staff: 'Choose somebody.' }),
      ...(!from && { from: 'Choose the week in which they start.' }),
    }),
    // Whatever day was picked, the Monday of its week is what gets sent: choosing a Wednesday
    // sends the date two days earlier. The field's description shows the same Monday through the
    // same function, so the two must stay in step.
    save: ({ staff, from }) =>
      rosterService.assignToTemplate({
        templateId: template._id,
        staffId: idOf(staff),
        anchorDate: mondayOfWeek(from),
      }),
    done: 'On the line',
    reload,
    onDone: onClose,
  });
  // Read out here for the description of the date field, which is left out while the field is
  // empty so that no Monday is worked out from an empty date.
  const { from } = draft.values;
  return (
    <FormDialog title="Add somebody" sub={template.name} draft={draft} submit="Add to line" onClose={onClose}>
      <StaffSearch label="Staff" required placeholder="Search staff…" mb="sm" {...draft.field('staff')} />
      <DateInput
        label="Starts the week of"
        max=""
        mb="md"
        description={
          from &&
          `Snaps to the Monday of that week — ${shortDay(mondayOfWeek(from))}.${template.cycleWeeks > 1 ? ' Offsetting people by a week each is how one line covers every day.' : ''}`
        }
        {...draft.field('from')}
      />
    </FormDialog>
  );
}

/** Who works by a repeating line. */
export function LineMembersPanel({ template, canEdit = true }: { template: RosterLine; canEdit?: boolean }) {
  // The dialog is mounted only while this is true, so closing it also drops whatever was typed
  // into its draft.
  const [isAdding, setAdding] = useState(false);
  const prompt = usePrompt();
  // The template id is the choice the list depends on, and the roster topic is named as a source
  // of changes to it.
  const members = useLoaded({
    choice: [template._id],
    load: signal => rosterService.getTemplateAssignments(template._id, signal),
    changes: [ROSTERS],
  });
  const remove = useAction(
    async (member: LineAssignment) => {
      // The question is put inside the action itself. Declining simply ends the run without
      // calling the service, and is not treated as an error.
      const isMeant = await prompt.confirm({
        title: `Take ${memberName(member)} off ${template.name}?`,
        message:
          'Shifts already generated from this line stay as they are. They simply will not be placed on it again.',
        confirmLabel: 'Remove',
        danger: true,
      });
      if (isMeant) await rosterService.removeTemplateAssignment(member._id);
    },
    { reload: members },
  );
  return (
    <>
      <ActionError of={remove} mx="md" />
      <Loaded
        from={members}
        failed="Who is on this line could not be loaded."
        empty="Nobody is on this line yet, so it places nothing. Add staff and each will be rostered on their own position in the cycle."
      >
        {rows => (
          <>
            <p className="ro-hint">{rows.length} on this line</p>
            <Rows label={`On ${template.name}`} rows={rows}>
              {member => (
                <Row
                  key={member._id}
                  title={memberName(member)}
                  detail={memberPosition(member, rows, template.cycleWeeks)}
                >
                  {canEdit && (
                    <Button
                      size="xs"
                      variant="subtle"
                      color="red"
                      disabled={remove.busy}
                      onClick={() => remove.run(member)}
                    >
                      Remove
                    </Button>
                  )}
                </Row>
              )}
            </Rows>
          </>
        )}
      </Loaded>
      {canEdit && (
        <Button variant="default" size="xs" m="sm" onClick={() => setAdding(true)}>
          Add someone
        </Button>
      )}
      {isAdding && <AddMemberDialog template={template} reload={members} onClose={() => setAdding(false)} />}
    </>
  );
}
