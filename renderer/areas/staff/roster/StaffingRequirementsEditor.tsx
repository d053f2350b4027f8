/*
 * Edits how many staff of each role a unit needs per shift and day type. Shift definitions and
 * requirements are loaded together for the unit, then each requirement gets its own row with its
 * own save and remove actions, and a form below adds another. Every change is given that same
 * loaded state to reload, so the rows and the form's duplicate test work from what the server
 * returns. Without edit rights the rows are plain text and the form is absent.
 */
import { Button, Select } from '@mantine/core';
import { useState } from 'react';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { NumberField } from '#ui/inputs/NumberField';
import { Row, Rows } from '#ui/page/Rows';
import {
  ROSTERS,
  rosterService,
  type ShiftDefinition,
  type StaffingRequirement,
  type UnitType,
} from '../services/rosterService';
import { DAY_TYPE_OPTIONS, STAFFING_ROLE_OPTIONS } from '../vocabulary';

interface StaffingRequirementsEditorProps {
  unitId: string;
  /**
   * Stored with new requirements; the editor uses 'ward' when it is left out.
   */
  unitType?: UnitType;
  canEdit?: boolean;
}

/**
 * Narrows the field's value to a number. An emptied field holds '', which Number.isInteger
 * rejects, as it does 2.5; 0 and 100 fail on the range. Both save paths run this, so the limits do
 * not depend on the input control alone.
 */
const isCount = (count: number | ''): count is number =>
  Number.isInteger(count) && Number(count) >= 1 && Number(count) <= 99;
const NO_COUNT = 'Enter how many staff are needed — a whole number from 1 to 99.';

interface NeedProps {
  need: StaffingRequirement;
  /**
   * Undefined when no loaded definition matches the requirement's shift id; the row is then named
   * "Shift".
   */
  shift: ShiftDefinition | undefined;
  canEdit: boolean;
  reload: LoadedState<unknown>;
}

/** Keyed by what the server holds: a typed number goes once it is saved. */
function Need({ need, shift, canEdit, reload }: NeedProps) {
  // The initial value is read at mount only. The parent puts the count in the key, so when a
  // reload changes 3 to 4 the row mounts again with 4 instead of keeping the old number in state.
  const [count, setCount] = useState<number | ''>(need.requiredCount);
  const save = useAction(
    async () => {
      // Thrown inside the action so that a bad number surfaces in the row like a failed request,
      // before anything is sent. It also narrows count to a number for the call below.
      if (!isCount(count)) throw new Error(NO_COUNT);
      await rosterService.updateRequirement(need._id, { requiredCount: count });
    },
    { reload, done: 'Requirement saved', failed: 'Could not change the requirement.' },
  );
  const remove = useAction(() => rosterService.deleteRequirement(need._id), {
    reload,
    done: 'Requirement removed',
    failed: 'Could not remove the requirement.',
  });
  // Shared by both buttons, so a removal cannot be started while a save of the same requirement is
  // running, or the other way round.
  const busy = save.busy || remove.busy;
  const name = shift?.label || shift?.code || 'Shift';
  // Readers without edit rights see the number in the title, as in "Day — 3 Nurse". Editors see
  // "Day — Nurse", because the number is in the field beside it.
  return (
    <Row
      title={`${name} — ${canEdit ? '' : `${need.requiredCount} `}${need.roleRequired}`}
      detail={
        <>
          {DAY_TYPE_OPTIONS.label(need.dayType)}
          <ActionErrors of={[save, remove]} />
        </>
      }
    >
      {canEdit && (
        <>
          <NumberField
            aria-label={`How many: ${name}, ${need.roleRequired}`}
            w={72}
            min={1}
            max={99}
            decimals={0}
            value={count}
            onChange={setCount}
          />
          {count !== need.requiredCount && (
            <Button size="xs" loading={save.busy} disabled={busy} onClick={() => save.run()}>
              Save
            </Button>
          )}
          <Button size="xs" variant="subtle" color="red" disabled={busy} onClick={() => remove.run()}>
            Remove
          </Button>
        </>
      )}
    </Row>
  );
}

interface NewNeedProps {
  unitId: string;
  unitType: UnitType;
  shifts: readonly ShiftDefinition[];
  /**
   * The requirements already loaded for this unit, used to refuse a duplicate before it is sent.
   */
  needs: readonly StaffingRequirement[];
  reload: LoadedState<unknown>;
}

function NewNeed({ unitId, unitType, shifts, needs, reload }: NewNeedProps) {
  // Empty means that the user has not picked a shift yet.
  const [chosen, setChosen] = useState('');
  const [roleRequired, setRole] = useState('Nurse');
  const [dayType, setDayType] = useState('any');
  const [count, setCount] = useState<number | ''>(1);
  // Derived on each render instead of stored, so the first shift is preselected without an effect.
  // The last fallback applies to an empty list, for which the parent does not render this form.
  const shiftDefinitionId = chosen || shifts[0]?._id || '';
  const add = useAction(
    async () => {
      if (!isCount(count)) throw new Error(NO_COUNT);
      // Shift, role and day type together identify a requirement here. The unit is not compared
      // because the list was loaded for this unit alone. A Nurse need for 'any' day does not clash
      // with one for another day type on the same shift.
      const isThere = needs.some(
        need =>
          need.shiftDefinitionId === shiftDefinitionId &&
          need.roleRequired === roleRequired &&
          need.dayType === dayType,
      );
      if (isThere)
        throw new Error(
          'That shift, role and day type already has a requirement — change its number instead.',
        );
      await rosterService.createRequirement({
        unitId,
        unitType,
        shiftDefinitionId,
        roleRequired,
        dayType,
        requiredCount: count,
      });
    },
    {
      reload,
      done: 'Requirement added',
      failed: 'Could not save the requirement.',
      // Shift, role and day type stay as chosen, which makes it quick to add a similar requirement
      // next.
      onDone: () => setCount(1),
    },
  );
  return (
    <>
      <ActionErrors of={[add]} />
      <div className="ro-new-need">
        <Select
          label="Shift"
          allowDeselect={false}
          data={shifts.map(({ _id, label, code }) => ({ value: _id, label: label || code }))}
          value={shiftDefinitionId}
          onChange={value => setChosen(value ?? '')}
        />
        <Select
          label="Role"
          allowDeselect={false}
          data={STAFFING_ROLE_OPTIONS}
          value={roleRequired}
          onChange={value => setRole(value ?? 'Nurse')}
        />
        <Select
          label="Which days"
          allowDeselect={false}
          data={DAY_TYPE_OPTIONS.options}
          value={dayType}
          onChange={value => setDayType(value ?? 'any')}
        />
        <NumberField label="How many" min={1} max={99} decimals={0} value={count} onChange={setCount} />
        <Button variant="default" loading={add.busy} onClick={() => add.run()}>
          Add
        </Button>
      </div>
    </>
  );
}

/** How many people of which role a unit needs on each shift. */
export function StaffingRequirementsEditor(props: StaffingRequirementsEditorProps) {
  const { unitId, unitType = 'ward', canEdit = true } = props;
  // The unit id is the choice that the load depends on, and an empty id holds the load back. The
  // result is also passed down as the reload target for every row and for the form.
  const loaded = useLoaded({
    choice: [unitId],
    load: async signal => {
      // Both requests run at once and share the abort signal. If either fails the whole load
      // fails, so the rows never appear without the definitions that name them.
      const [shifts, needs] = await Promise.all([
        rosterService.getShiftDefinitions(signal),
        rosterService.getRequirements({ unitId }, signal),
      ]);
      return { shifts, needs };
    },
    changes: [ROSTERS],
    when: unitId !== '',
  });
  // The add form is keyed by unit, so switching units discards a half-filled form. It needs at
  // least one shift definition to attach to; without any, editors get a hint in its place.
  return (
    <Loaded from={loaded} failed="The staffing needs could not be loaded.">
      {({ shifts, needs }) => (
        <>
          {needs.length === 0 && (
            <p className="ro-hint">None set. Without a requirement, generating produces no shifts.</p>
          )}
          <Rows label="Staffing needs" rows={needs}>
            {need => (
              <Need
                key={`${need._id} ${need.requiredCount}`}
                need={need}
                shift={shifts.find(({ _id }) => _id === need.shiftDefinitionId)}
                canEdit={canEdit}
                reload={loaded}
              />
            )}
          </Rows>
          {canEdit && shifts.length > 0 && (
            <NewNeed
              key={unitId}
              unitId={unitId}
              unitType={unitType}
              shifts={shifts}
              needs={needs}
              reload={loaded}
            />
          )}
          {canEdit && shifts.length === 0 && (
            <p className="ro-hint">
              No shifts are defined yet. Create them on the Roster Board before setting requirements — a
              requirement has to attach to a shift.
            </p>
          )}
        </>
      )}
    </Loaded>
  );
}
