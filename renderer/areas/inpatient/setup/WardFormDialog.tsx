/*
 * Shows the form that adds or edits a ward and, when the saved ward has fewer beds than its
 * capacity, goes on to the dialog that makes the rest. The draft is checked by `checkWard` and
 * stored by `saveWard`, which returns the ward together with its beds. `onDone` compares these
 * with the typed capacity through `missingBeds` and either closes the dialog or sets `saved`,
 * which swaps the form for `BedBatchDialog`.
 */
import { MultiSelect, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentsOf, departmentsService } from '#areas/departments/services/departmentsService';
import { statusOf } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { getFacilityType } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type Bed, bedManagementService, type Ward } from '../services/bedManagementService';
import { isHeld } from '../shared/bedFacts';
import { GENDER_POLICIES, WARD_TYPES } from '../shared/wardOptions';
import { BedBatchDialog } from './BedBatchDialog';
import { checkWard, missingBeds, type WardDraft, wardBody, wardDraftOf } from './wardRules';

const STATES = [
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive' },
];
/**
 * A function and not a constant, so the facility type is read from the session at each call. An
 * unknown type counts as no clinic.
 */
const isClinic = () => getFacilityType()?.toLowerCase() === 'clinic';

interface WardFormDialogProps {
  /** The ward that is changed; without it a new one is made. */
  ward?: Ward;
  /** Of a new one. */
  type?: string;
  reload: () => Promise<void>;
  onClose: () => void;
}

/**
 * What the second step needs: the ward as it now is and the beds it already has, from which the
 * missing ones are counted and numbered.
 */
interface Saved {
  ward: Ward;
  beds: Bed[];
}

async function createWard(draft: WardDraft): Promise<Ward> {
  // A clinic may have one ward, so the existing ones are fetched first and the throw keeps the
  // create request from being sent. Other facilities skip this request.
  if (isClinic() && (await bedManagementService.getWards()).length > 0)
    throw new Error('Clinic facilities are restricted to a single ward.');
  try {
    return await bedManagementService.createWard(wardBody(draft, true));
  } catch (error) {
    // Only a 403 for a clinic is put into other words; every other error goes on unchanged to the
    // caller.
    if (isClinic() && statusOf(error) === 403)
      throw new Error(
        'This feature is currently not available for clinic facilities in the backend. Please contact support to enable ward management.',
      );
    throw error;
  }
}

/**
 * A new ward has no beds, so an empty list is returned without asking for it. For an existing one
 * the beds are read before the update, because a ward with held beds must not be set inactive and
 * the throw has to come before anything is stored.
 */
async function saveWard(ward: Ward | undefined, draft: WardDraft): Promise<Saved> {
  if (!ward) return { ward: await createWard(draft), beds: [] };
  const beds = await bedManagementService.getBedTiles(ward.id);
  // Patients of a ward that is not in use would stand on no screen.
  if (draft.status !== 'active' && beds.some(isHeld))
    throw new Error('Patients lie in this ward. Discharge or transfer them before it is closed.');
  await bedManagementService.updateWard(ward.id, wardBody(draft, false));
  // The new name and type are laid over the old ward because `missingBeds` makes the prefix and
  // the bed type from them; the old values would number the beds after the former name.
  return { ward: { ...ward, name: draft.name.trim(), type: draft.type }, beds };
}

/** A ward, and right after it the beds that it still lacks. */
export function WardFormDialog({ ward, type, reload, onClose }: WardFormDialogProps) {
  const [saved, setSaved] = useState<Saved>();
  // The choices for the departments field. Until they arrive, or if they fail to load, the list is
  // empty and the field says why, while the rest of the form stays usable.
  const departments = useLoaded({
    load: async signal =>
      departmentsOf(await departmentsService.getAll({}, signal)).map(each => ({
        value: idOf(each),
        label: asText(each.name),
      })),
  });
  const draft = useDraft({
    first: { ...wardDraftOf(ward), ...(type && { type }) },
    // The count of existing beds is the lowest capacity allowed: with 12 beds, 10 or an empty
    // field is refused. A new ward passes 0, which turns that rule off.
    check: form => checkWard(form, ward?.totalBeds ?? 0),
    save: form => saveWard(ward, form),
    reload: { reload },
    done: `The ward was ${ward ? 'saved' : 'added'}`,
    failed: 'Could not save ward.',
    onDone: made => {
      // With a capacity of 20 and 12 beds the count is '8' and the second step follows. An empty
      // capacity counts as 0, so nothing is missing and the dialog closes.
      const isShort = missingBeds(made.ward, draft.values.capacity, made.beds).count !== '0';
      if (isShort && made.ward.id) setSaved(made);
      else onClose();
    },
  });
  // This return must stay below all hooks, so that they run in the same order on each render. The
  // draft outlives the swap, which is why the typed capacity can still be read here.
  if (saved)
    return (
      <BedBatchDialog
        ward={saved.ward}
        first={missingBeds(saved.ward, draft.values.capacity, saved.beds)}
        reload={reload}
        onClose={onClose}
      />
    );
  const { field } = draft;
  return (
    <FormDialog
      title={ward ? `Edit ${ward.name}` : 'Add ward'}
      draft={draft}
      submit={ward ? 'Save ward' : 'Add ward'}
      onClose={onClose}
    >
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        <TextInput label="Ward name" data-autofocus required {...field('name')} />
        <Select label="Type" data={WARD_TYPES} searchable required {...field('type')} />
        <TextInput
          label="Capacity"
          description="How many beds it has room for"
          inputMode="numeric"
          {...field('capacity')}
        />
        <Select
          label="For"
          description="Who may lie there"
          data={GENDER_POLICIES}
          allowDeselect={false}
          {...field('genderPolicy')}
        />
        <TextInput label="Floor" {...field('floor')} />
        <TextInput label="Building" {...field('building')} />
        <Select label="Status" data={STATES} allowDeselect={false} {...field('status')} />
      </SimpleGrid>
      <MultiSelect
        label="Departments"
        data={departments.data ?? []}
        placeholder={departments.loading ? 'Loading…' : undefined}
        description={departments.error ? 'The departments could not be loaded.' : undefined}
        searchable
        required
        mb="sm"
        {...field('departmentIds')}
      />
      <Textarea label="Description" autosize minRows={2} mb="md" {...field('description')} />
    </FormDialog>
  );
}
