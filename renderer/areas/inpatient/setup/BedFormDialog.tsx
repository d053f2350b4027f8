/*
 * Shows the form that edits one bed or adds one or several new ones to a ward, depending on
 * whether `bed` is given and on the `several` switch. `useDraft` holds the entered values,
 * starting from `bedDraftOf`; its `check` returns messages by field, and its `save` hands the
 * values to `updateBed`, `createBeds` or `createBed` in bedSave. The form and `check` both read
 * `several` and `needsTerminal`, so a field that is shown and the rule for it have to change
 * together.
 */
import {
  Checkbox,
  Group,
  MultiSelect,
  SegmentedControl,
  Select,
  SimpleGrid,
  Textarea,
  TextInput,
} from '@mantine/core';
import { useState } from 'react';
import { getCurrencySymbol } from '#core/display/money';
import { isOfflineError } from '#core/http/ApiError';
import { typedNumber } from '#core/kit/typedNumber';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { NumberText } from '#ui/inputs/NumberText';
import type { Bed, Ward } from '../services/bedManagementService';
import { needsTerminalClean } from '../shared/bedFacts';
import { BED_EQUIPMENT_OPTIONS, BED_TYPES, ED_WARD_TYPES } from '../shared/wardOptions';
import {
  BED_EQUIPMENT,
  BED_EQUIPMENT_FLAGS,
  BED_STATUSES,
  BED_STREAMS,
  bedStatusLabel,
  MANUAL_BED_STATUSES,
  PROTECTED_BED_STATUSES,
} from '../vocabulary';
import { bedDraftOf, createBed, createBeds, updateBed } from './bedSave';

/**
 * The states that can be chosen by hand. The state of a held bed may not be among them, so the
 * form then offers that one state as its only option.
 */
const STATES = MANUAL_BED_STATUSES.map(value => ({ value, label: BED_STATUSES[value].label }));
const STREAMS = Object.entries(BED_STREAMS).map(([value, { label }]) => ({ value, label }));
/** More than the largest ward has. */
const MOST = 100;

interface BedFormDialogProps {
  ward: Ward;
  /** The bed that is changed; without it new ones are made. */
  bed?: Bed;
  reload: () => Promise<void>;
  onClose: () => void;
}

/** One bed, or several new ones of a kind. */
export function BedFormDialog({ ward, bed, reload, onClose }: BedFormDialogProps) {
  // The switch is drawn only while no `bed` is given, so this stays false when a bed is edited.
  const [several, setSeveral] = useState(false);
  // Locks the state field for a protected bed. `updateBed` applies the same test again and then
  // ignores the state in the draft.
  const isHeld = bed !== undefined && PROTECTED_BED_STATUSES.includes(bed.status);
  // The first prefix is the start of the ward's name, so "Maternity" gives "MAT" with a count of
  // 5. After a failure that is not an offline error the data is reloaded, because the steps of
  // `updateBed` before the failing one may already have been stored.
  const draft = useDraft({
    first: { ...bedDraftOf(bed), prefix: ward.name.slice(0, 3).toUpperCase(), count: 5, isCleaned: false },
    // Only the shown way of numbering is checked: prefix and count for several beds, the bed
    // number for one. The count test is negated as a whole so that NaN or an empty value fails
    // too. An empty daily rate passes and is sent as 0; a text that is no number becomes -1 and is
    // refused, as is a negative amount.
    check: form => ({
      ...(several
        ? {
            ...(!form.prefix.trim() && { prefix: 'Please enter how the numbers begin.' }),
            ...(!(form.count >= 1 && form.count <= MOST) && { count: `Between 1 and ${MOST}` }),
          }
        : !form.bedNumber.trim() && { bedNumber: 'Please enter a bed number.' }),
      ...(form.dailyRate &&
        !((typedNumber(form.dailyRate) ?? -1) >= 0) && { dailyRate: 'Please enter an amount.' }),
      ...(needsTerminal(form.status) && !form.isCleaned && { isCleaned: 'Confirm that it was done.' }),
    }),
    // Prefix, count and the cleaning tick are taken out first, since they are no fields of a bed
    // and the rest is passed on as the draft. `bed` is tested before `several`, so an edit can
    // never end in creating beds.
    save: async ({ prefix, count, isCleaned, ...form }) => {
      if (bed) await updateBed(bed, form, isCleaned);
      else if (several) await createBeds(ward.id, form, prefix, Number(count));
      else await createBed(ward.id, form);
    },
    reload: { reload },
    done: bed ? `Bed ${bed.bedNumber} was saved` : several ? 'The beds were added' : 'The bed was added',
    failed: bed ? 'Could not update bed.' : several ? 'Failed to create beds.' : 'Could not add bed.',
    onDone: onClose,
    // A bed that was cleaned may have been saved in part.
    onFailed: error => !isOfflineError(error) && void reload(),
  });
  // `check` above reads this constant, so it can run only once this line has been reached, not
  // during the `useDraft` call itself.
  const needsTerminal = (status: string) => needsTerminalClean(bed, status);
  const { field, tick, values } = draft;
  // Streams are offered in emergency wards. Elsewhere the field appears only while the draft has a
  // stream, so that an old one can be seen and cleared.
  const isEmergency = ED_WARD_TYPES.includes(ward.type);
  return (
    <FormDialog
      title={bed ? `Edit bed ${bed.bedNumber}` : 'Add beds'}
      sub={ward.name}
      draft={draft}
      submit={bed ? 'Save bed' : several ? 'Add beds' : 'Add bed'}
      onClose={onClose}
    >
      {!bed && (
        <SegmentedControl
          aria-label="How many"
          mb="sm"
          value={several ? 'several' : 'one'}
          onChange={value => setSeveral(value === 'several')}
          data={[
            { value: 'one', label: 'One bed' },
            { value: 'several', label: 'Several beds' },
          ]}
        />
      )}
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        {several && !bed ? (
          <>
            <TextInput label="Numbers begin with" data-autofocus required {...field('prefix')} />
            <NumberField label="How many" min={1} max={MOST} decimals={0} required {...field('count')} />
          </>
        ) : (
          <TextInput label="Bed number" data-autofocus required {...field('bedNumber')} />
        )}
        <Select label="Bed type" data={BED_TYPES} allowDeselect={false} {...field('bedType')} />
        <Select
          label="State"
          data={isHeld ? [{ value: bed.status, label: bedStatusLabel(bed.status) }] : STATES}
          disabled={isHeld}
          description={isHeld ? 'Changes only with the patient' : undefined}
          allowDeselect={false}
          {...field('status')}
        />
        <TextInput label="Room" {...field('roomNumber')} />
        <NumberText label="Daily rate" unit={getCurrencySymbol()} {...field('dailyRate')} />
        {(isEmergency || values.stream) && (
          <Select label="Stream" data={STREAMS} clearable {...field('stream')} />
        )}
      </SimpleGrid>
      {needsTerminal(values.status) && (
        <Checkbox
          label="The terminal clean was done"
          description="An infectious patient lay there."
          mb="sm"
          {...tick('isCleaned')}
        />
      )}
      <Group gap="md" mb="sm" role="group" aria-label="Equipment">
        {BED_EQUIPMENT_FLAGS.map(flag => (
          <Checkbox key={flag} label={BED_EQUIPMENT[flag].label} {...tick(flag)} />
        ))}
      </Group>
      {!(several && !bed) && (
        <MultiSelect
          label="Further equipment"
          data={BED_EQUIPMENT_OPTIONS}
          searchable
          clearable
          mb="sm"
          {...field('equipment')}
        />
      )}
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
