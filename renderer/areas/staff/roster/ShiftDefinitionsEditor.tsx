/*
 * Lists the facility's shift times and lets permitted users add, change or remove them. One piece
 * of state says whether the dialog is closed, open for a new shift or open for an existing one,
 * and the dialog picks create or update from that. Saving and removing are both given the parent's
 * loaded state to reload, since the list itself comes in as a prop and is not fetched here.
 */
import { Button, Checkbox, Group, TextInput } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { TimeInput } from '#ui/inputs/TimeInput';
import { Row, Rows } from '#ui/page/Rows';
import { rosterService, type ShiftDefinition } from '../services/rosterService';

interface ShiftDefinitionsEditorProps {
  shiftDefs: readonly ShiftDefinition[];
  canEdit: boolean;
  /**
   * Separate from canEdit, so a user may be offered one button in a row without the other.
   */
  canDelete: boolean;
  defaultTimezone: string;
  /**
   * The loaded state that holds the definitions, handed to each action so that the list can follow
   * a change.
   */
  reload: LoadedState<unknown>;
}

interface FormProps extends Pick<ShiftDefinitionsEditorProps, 'defaultTimezone' | 'reload'> {
  /**
   * Left out for a new shift; its presence decides the title, the starting values and which
   * service call is made.
   */
  definition?: ShiftDefinition;
  onClose: () => void;
}

/**
 * Mounted while a shift is being edited and unmounted on close, so every opening after a close
 * starts a new draft.
 */
function ShiftTimeDialog({ definition, defaultTimezone, reload, onClose }: FormProps) {
  // An existing shift keeps its own timezone, and an empty one falls back to the default. There is
  // no field for it, so the subtitle tells the user which zone the times are in.
  const timezone = definition?.timezone || defaultTimezone;
  const draft = useDraft({
    first: {
      code: definition?.code ?? '',
      label: definition?.label ?? '',
      startTime: definition?.startTime ?? '07:00',
      endTime: definition?.endTime ?? '19:00',
      isNight: definition?.isNight ?? false,
    },
    // Returns one message per failing field, and an empty object when the draft is fine. Text is
    // trimmed first, so a code of spaces counts as missing. An end earlier than the start passes,
    // as a night shift from 19:00 to 07:00 needs; equal times such as 07:00 and 07:00 are refused.
    check: ({ code, label, startTime, endTime }) => ({
      ...(!code.trim() && { code: 'A short code and a name are both needed.' }),
      ...(!label.trim() && { label: 'A short code and a name are both needed.' }),
      ...(!startTime && { startTime: 'When does it start?' }),
      ...(!endTime && { endTime: 'When does it end?' }),
      ...(startTime && startTime === endTime && { endTime: 'Start and end cannot be the same time.' }),
    }),
    // Code and name are taken out of the draft to be normalised, while the times and the night
    // flag pass through as they are. A typed " d12 " is sent as "D12". The timezone is added here
    // because it is not part of the draft.
    save: ({ code, label, ...form }) => {
      const body = { ...form, code: code.trim().toUpperCase(), label: label.trim(), timezone };
      return definition
        ? rosterService.updateShiftDefinition(definition._id, body)
        : rosterService.createShiftDefinition(body);
    },
    done: 'Shift saved',
    failed: 'Could not save the shift.',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={definition ? `Change ${definition.label || definition.code}` : 'New shift'}
      sub={`Times are in ${timezone}.`}
      draft={draft}
      submit="Save shift"
      onClose={onClose}
    >
      <Group grow align="start" mb="sm">
        <TextInput label="Code" withAsterisk maxLength={8} placeholder="D12" {...draft.field('code')} />
        <TextInput
          label="Name"
          withAsterisk
          maxLength={40}
          placeholder="Day (12h)"
          {...draft.field('label')}
        />
      </Group>
      <Group grow align="start" mb="sm">
        <TimeInput label="Starts" withAsterisk {...draft.field('startTime')} />
        <TimeInput label="Ends" withAsterisk {...draft.field('endTime')} />
      </Group>
      <Checkbox label="Night shift" mb="md" {...draft.tick('isNight')} />
    </FormDialog>
  );
}

/** The facility's shift times, shared by all units. */
export function ShiftDefinitionsEditor(props: ShiftDefinitionsEditorProps) {
  const { shiftDefs, canEdit, canDelete, defaultTimezone, reload } = props;
  // Undefined means the dialog is closed, 'new' means an empty form, and a definition means that
  // one is being changed.
  const [edited, setEdited] = useState<ShiftDefinition | 'new'>();
  const prompt = usePrompt();
  // The confirmation is awaited inside the action, so the action is still running while the
  // question is open. The rows disable Edit and Remove on its busy flag, and a declined question
  // ends it without a delete.
  const remove = useAction(
    async ({ _id, label }: ShiftDefinition) => {
      const isMeant = await prompt.confirm({
        title: `Remove the ${label} shift?`,
        message:
          'Existing roster shifts keep it. It will no longer be offered for new requirements or periods.',
        confirmLabel: 'Remove',
        danger: true,
      });
      if (isMeant) await rosterService.deleteShiftDefinition(_id);
    },
    { reload },
  );
  return (
    <>
      <ActionError of={remove} mx="md" />
      <Rows label="Shift times" rows={shiftDefs}>
        {definition => {
          // A title reads like "Day (D12) 07:00–19:00". The detail line drops the night mark for
          // day shifts and the timezone when it is empty, so no stray separator is left.
          const { _id, label, code, startTime, endTime, isNight, timezone, colour } = definition;
          return (
            <Row
              key={_id}
              icon={<span className="ro-colour" style={{ background: colour }} />}
              title={`${label} (${code}) ${startTime}–${endTime}`}
              detail={[isNight && 'night', timezone].filter(Boolean).join(' · ')}
            >
              {canEdit && (
                <Button
                  size="xs"
                  variant="default"
                  disabled={remove.busy}
                  onClick={() => setEdited(definition)}
                >
                  Edit
                </Button>
              )}
              {canDelete && (
                <Button
                  size="xs"
                  variant="subtle"
                  color="red"
                  disabled={remove.busy}
                  onClick={() => remove.run(definition)}
                >
                  Remove
                </Button>
              )}
            </Row>
          );
        }}
      </Rows>
      {canEdit && (
        <Button variant="default" size="xs" m="sm" onClick={() => setEdited('new')}>
          + Add a shift
        </Button>
      )}
      {edited && (
        <ShiftTimeDialog
          definition={edited === 'new' ? undefined : edited}
          defaultTimezone={defaultTimezone}
          reload={reload}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  );
}
