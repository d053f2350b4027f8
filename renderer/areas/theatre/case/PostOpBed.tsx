/*
 * Lets the user choose a ward and then a bed in it for the time after an operation. The chosen
 * place belongs to the parent: each choice is reported through onChange and comes back as value.
 * The ward decides which beds are loaded, and the note on the ward's gender is shown for the same
 * ward.
 */
import { Select, SimpleGrid } from '@mantine/core';
import { bedManagementService, type Ward } from '#areas/inpatient/services/bedManagementService';
import { byBedNumber, isFree, isOpenTo } from '#areas/inpatient/shared/bedFacts';
import { WardGenderNote } from '#areas/inpatient/shared/WardGenderNote';
import { BedPicker } from '#ui/clinical/BedPicker';
import { bedOptionOf } from '#ui/clinical/bedChoice';
import { useLoaded } from '#ui/data/useLoaded';
import type { PostOpPlace } from '../shared/postOpPlace';

interface PostOpBedProps {
  value: PostOpPlace;
  onChange: (place: PostOpPlace) => void;
  /**
   * Shown at the bed field; a failed load of the wards has its own message.
   */
  error?: string;
  /** The bed that was kept for this operation: it is free for nobody else. */
  kept?: string;
  patient?: object;
}

/**
 * A bed is offered if it is free, or if it is the one kept for this operation and still open. With
 * beds 1 free, 2 kept and 3 occupied, the list is 1 and 2. Without the second condition the
 * reserved bed would be missing from the very form it was reserved for.
 */
async function loadBeds(wardId: string, kept: string, signal: AbortSignal) {
  const beds = await bedManagementService.getBedTiles(wardId, {}, signal);
  return beds
    .filter(bed => isFree(bed) || (bed.id === kept && isOpenTo(bed)))
    .sort(byBedNumber)
    .map(bed => bedOptionOf({ ...bed }));
}

/**
 * An unknown number of free beds leaves just the name, while a known zero is shown as "(0 free)".
 */
const wardWords = ({ name, availableBeds }: Ward) =>
  availableBeds === undefined ? name : `${name} (${availableBeds} free)`;

/** The bed that somebody gets after an operation: first the ward, then one of its free beds. */
export function PostOpBed({ value, onChange, error, kept = '', patient }: PostOpBedProps) {
  const wards = useLoaded({ load: signal => bedManagementService.getWards({}, signal), changes: ['wards'] });
  // The kept bed is part of the choice because loadBeds filters by it. Nothing is loaded before a
  // ward is chosen.
  const beds = useLoaded({
    choice: [value.wardId, kept],
    when: value.wardId !== '',
    load: signal => loadBeds(value.wardId, kept, signal),
    changes: ['beds'],
  });
  // The bed picker is told a failure by null, and only if there are no beds at hand; after a
  // failed reload the earlier ones stay on offer. Undefined stands for beds not loaded yet.
  return (
    <>
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <Select
          label="Ward"
          placeholder={wards.loading ? 'Loading…' : 'Choose a ward'}
          error={wards.error && !wards.data ? 'The wards could not be loaded.' : undefined}
          data={(wards.data ?? []).map(ward => ({ value: ward.id, label: wardWords(ward) }))}
          searchable
          allowDeselect={false}
          value={value.wardId || null}
          onChange={wardId => {
            // The type of the ward is stored along with its id, so it is looked up here. The bed
            // is emptied in the same change, because the one chosen before belongs to the former
            // ward.
            const ward = wards.data?.find(each => each.id === wardId);
            onChange({ wardId: wardId ?? '', wardType: ward?.type ?? '', bedId: '' });
          }}
        />
        <BedPicker
          label="Post-Op Bed"
          hasWard={value.wardId !== ''}
          beds={beds.error && !beds.data ? null : beds.data}
          value={value.bedId}
          onChange={bedId => onChange({ ...value, bedId })}
          error={error}
          required
        />
      </SimpleGrid>
      <WardGenderNote ward={wards.data?.find(({ id }) => id === value.wardId)} patient={patient} />
    </>
  );
}
