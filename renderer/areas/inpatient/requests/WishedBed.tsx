/*
 * Draws the fields for ward, preferred bed and requirements that both request dialogs share. The
 * choices live in the dialog: they come in as `value` and go back as partial changes, and only the
 * search text of the bed picker is kept here. A chosen ward triggers the loading of its available
 * beds, which then fill the picker. The dialogs load the wards with `useWards` and hand them in,
 * so they look up the chosen ward in the same list that is offered here.
 */
import {
  CloseButton,
  Combobox,
  MultiSelect,
  Select,
  SimpleGrid,
  TextInput,
  useCombobox,
} from '@mantine/core';
import { useState } from 'react';
import { type BedOption, bedLabel, findBeds } from '#ui/clinical/bedChoice';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { bedManagementService, type Ward } from '../services/bedManagementService';
import { loadAvailableBeds } from '../shared/loadAvailableBeds';
import { BED_REQUIREMENTS } from './requestRules';

/**
 * An empty `wardId` or `bedId` means that nothing is chosen. The dialogs pass their whole draft
 * values, which hold these three among others.
 */
export interface Wish {
  wardId: string;
  bedId: string;
  requirements: string[];
}

interface WishedBedProps {
  /** Those of the dialog, which warns by them whom a ward takes. */
  wards: LoadedState<Ward[]>;
  value: Wish;
  /**
   * Carries only the keys that change; the caller has to merge them and leave the others alone.
   */
  onChange: (changes: Partial<Wish>) => void;
  wardError?: string;
}

export const useWards = () =>
  useLoaded({ load: signal => bedManagementService.getWards({}, signal), changes: ['wards'] });

/** Which ward, best which bed, and what must stand there. The administrator gives the bed in the end. */
export function WishedBed({ wards, value, onChange, wardError }: WishedBedProps) {
  // Bound to the ward, so another choice loads other beds; `when` keeps it from asking for the
  // beds of no ward.
  const beds = useLoaded({
    choice: [value.wardId],
    when: value.wardId !== '',
    load: signal => loadAvailableBeds(value.wardId, signal),
    changes: ['beds'],
  });
  // Choosing a ward also empties `bedId` in the same change, since a bed belongs to one ward and
  // the request could otherwise name a bed of the ward before. An error from the dialog goes
  // before the one about loading, which shows only while there are no wards to choose from.
  return (
    <>
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        <Select
          label="Ward"
          placeholder={wards.loading ? 'Loading…' : 'Choose a ward'}
          error={wardError || (wards.error && !wards.data ? 'The wards could not be loaded.' : undefined)}
          data={(wards.data ?? []).map(({ id, name, availableBeds = 0 }) => ({
            value: id,
            label: `${name} (${availableBeds} free)`,
          }))}
          searchable
          allowDeselect={false}
          required
          value={value.wardId || null}
          onChange={wardId => onChange({ wardId: wardId ?? '', bedId: '' })}
        />
        <PreferredBedPicker
          hasWard={value.wardId !== ''}
          loading={beds.loading}
          beds={beds.data ?? []}
          value={value.bedId}
          onChange={bedId => onChange({ bedId })}
        />
      </SimpleGrid>
      <MultiSelect
        label="The bed needs"
        data={BED_REQUIREMENTS}
        searchable
        clearable
        mb="sm"
        value={value.requirements}
        onChange={requirements => onChange({ requirements })}
      />
    </>
  );
}

interface PreferredBedPickerProps {
  hasWard: boolean;
  loading: boolean;
  beds: readonly BedOption[];
  value: string;
  onChange: (bedId: string) => void;
}

/**
 * The order matters: the list of beds is empty too without a ward and during the first loading,
 * and testing its length first would claim that no bed is available.
 */
function placeholderOf({ hasWard, loading, beds }: PreferredBedPickerProps): string {
  if (!hasWard) return 'Select a ward first';
  if (loading) return 'Loading beds...';
  return beds.length === 0 ? 'No available beds — admin will assign' : 'Any available bed (admin assigns)';
}

/** A bed that the doctor would like; none is a choice too. */
function PreferredBedPicker(props: PreferredBedPickerProps) {
  const { hasWard, loading, beds, value, onChange } = props;
  const [search, setSearch] = useState('');
  // Emptying the search on closing lets the next opening start with the full list.
  const list = useCombobox({ onDropdownClose: () => setSearch('') });
  // Only a bed in the loaded list is found. Without one the closed field stays blank and has no
  // button to clear it.
  const chosen = beds.find(({ id }) => id === value);
  const { shown, count } = findBeds(beds, search);
  // With no beds at all the dropdown stays shut, and the placeholder tells why.
  const open = () => beds.length > 0 && list.openDropdown();
  // One text field does two jobs: with the dropdown open it holds the search, and closed it shows
  // the label of the chosen bed.
  return (
    <Combobox
      store={list}
      onOptionSubmit={id => {
        // Hands the choice up before closing, after which the field shows the bed's label in place
        // of the search.
        onChange(id);
        list.closeDropdown();
      }}
    >
      <Combobox.Target>
        <TextInput
          label="Preferred bed"
          placeholder={placeholderOf(props)}
          disabled={!hasWard || loading}
          autoComplete="off"
          value={list.dropdownOpened ? search : chosen ? bedLabel(chosen) : ''}
          onChange={event => {
            setSearch(event.currentTarget.value);
            open();
          }}
          onFocus={open}
          onBlur={() => list.closeDropdown()}
          rightSection={
            chosen && (
              <CloseButton
                size="sm"
                title="Clear preferred bed"
                aria-label="Clear preferred bed"
                onClick={() => onChange('')}
              />
            )
          }
        />
      </Combobox.Target>
      <Combobox.Dropdown>
        <Combobox.Header>
          {count} available{search.trim() && ` matching "${search.trim()}"`}
        </Combobox.Header>
        <Combobox.Options mah={240} style={{ overflowY: 'auto' }}>
          {shown.map(bed => (
            <Combobox.Option key={bed.id} value={bed.id} active={bed.id === value}>
              {bedLabel(bed)}
            </Combobox.Option>
          ))}
          {count === 0 && <Combobox.Empty>No bed matches “{search.trim()}”</Combobox.Empty>}
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  );
}
