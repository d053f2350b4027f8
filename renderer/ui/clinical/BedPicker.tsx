/*
 * Offers a ward's free beds in two forms: a searchable dropdown, and cards that lie open side by
 * side. Both are controlled: the chosen id comes in as `value`, and a choice only goes out through
 * `onChange`. The dropdown keeps just the search text itself and shows it while open; closed, it
 * shows the label of the chosen bed.
 */
import { Combobox, InputBase, Radio, ScrollArea, Text, useCombobox } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { Tag } from '../badges/Tag';
import { type BedOption, bedLabel, bestFirst, findBeds } from './bedChoice';
import './bed-picker.css';

interface BedPickerProps {
  label?: string;
  /** The free beds: `undefined` while they load, `null` when they could not be loaded. */
  beds: readonly BedOption[] | null | undefined;
  /**
   * The id of the chosen bed. While it is not among `beds`, for instance during loading, the field
   * stays empty and shows its placeholder.
   */
  value: string;
  onChange: (id: string) => void;
  /** False as long as no ward is chosen from which the beds come. */
  hasWard?: boolean;
  /** The choice is made elsewhere and only shown. */
  fixed?: boolean;
  error?: string;
  required?: boolean;
}

/**
 * The order matters: without a ward the beds may be `undefined` too, and would otherwise read as
 * loading. It gets the raw props, so the default of `hasWard` is repeated here.
 */
function placeholderOf({ hasWard = true, beds }: BedPickerProps): string {
  if (!hasWard) return 'Select a ward first';
  if (beds === undefined) return 'Loading beds…';
  if (beds === null) return 'The beds could not be loaded';
  return beds.length === 0 ? 'All beds occupied' : 'Search bed number…';
}

/** Finds one of a ward's free beds by its number. */
export function BedPicker(props: BedPickerProps) {
  const { label = 'Bed', beds, value, onChange, hasWard = true, fixed, error, required } = props;
  const [search, setSearch] = useState('');
  // Every way of closing, by choice or by blur, empties the search, so the next opening starts
  // from the whole list.
  const list = useCombobox({ onDropdownClose: () => setSearch('') });
  const chosen = beds?.find(bed => bed.id === value);
  // `count` feeds the header and the line for no match, while `shown` holds the options that are
  // drawn. A list still loading or failed counts as empty here.
  const { shown, count } = findBeds(beds ?? [], search);
  // True only for a loaded, empty list: `undefined` and `null` have no length equal to 0, so
  // loading or failing never claims that the ward is full.
  const isFull = hasWard && beds?.length === 0;
  const isOff = !hasWard || !beds || beds.length === 0 || fixed;
  // Focus, click and typing all come through here, so a field that is off cannot open its list.
  const open = () => !isOff && list.openDropdown();
  return (
    <Combobox
      store={list}
      onOptionSubmit={id => {
        // The options carry the bed's id as their value, so this is what `value` is compared with
        // later.
        onChange(id);
        list.closeDropdown();
      }}
    >
      <Combobox.Target>
        <InputBase
          label={label}
          required={required}
          placeholder={placeholderOf(props)}
          value={list.dropdownOpened ? search : chosen ? bedLabel(chosen) : ''}
          onChange={event => {
            setSearch(event.target.value);
            // After a choice the field keeps its focus with the list closed, so typing has to open
            // it again.
            open();
            // The list changes with each letter, so a highlight from the former list is dropped.
            list.resetSelectedOption();
          }}
          onFocus={open}
          onClick={open}
          onBlur={() => list.closeDropdown()}
          disabled={isOff}
          error={error || (isFull && '⚠ All beds in this ward are occupied — pick another ward.')}
          rightSection={<Combobox.Chevron />}
          rightSectionPointerEvents="none"
          autoComplete="off"
        />
      </Combobox.Target>
      <Combobox.Dropdown>
        <Combobox.Header>
          {count} available{search.trim() && ` · matching “${search.trim()}”`}
        </Combobox.Header>
        <Combobox.Options>
          <ScrollArea.Autosize mah={240} type="scroll">
            {shown.map(bed => (
              <Combobox.Option key={bed.id} value={bed.id} active={bed.id === value}>
                <span className="bd-option">
                  <b>{bed.number}</b> {bed.ward}
                  <small>
                    {[bed.room && `Room ${bed.room}`, ...(bed.equipment ?? [])].filter(Boolean).join(' · ')}
                  </small>
                  {bed.id === value && <IconCheck size={14} aria-label="Chosen" />}
                </span>
              </Combobox.Option>
            ))}
            {count === 0 && <Combobox.Empty>No bed matches “{search.trim()}”</Combobox.Empty>}
          </ScrollArea.Autosize>
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  );
}

/**
 * The label is required because it is the group's only name, given as `aria-label`. The beds must
 * be loaded already: unlike the dropdown, the cards have no state for loading or failure.
 */
type BedCardsProps = Required<Pick<BedPickerProps, 'value' | 'onChange' | 'label'>> & {
  beds: readonly BedOption[];
};

/** All free beds side by side with what stands at them; those that meet most of the needs come first. */
export const BedCards = ({ label, beds, value, onChange }: BedCardsProps) => (
  <Radio.Group aria-label={label} value={value} onChange={onChange}>
    <div className="bd-cards">
      {bestFirst(beds).map(bed => (
        <Radio.Card key={bed.id} value={bed.id} className="bd-card" aria-label={`Bed ${bedLabel(bed)}`}>
          <b>{bed.number}</b>
          {Boolean(bed.meets) && <Tag color="good">{`Meets ${bed.meets}`}</Tag>}
          <Text component="small" size="xs">
            {[bed.room && `Room ${bed.room}`, bed.type?.toUpperCase()].filter(Boolean).join(' · ')}
          </Text>
          <span className="bd-tags">
            {bed.equipment?.map(each => (
              <Tag key={each}>{each}</Tag>
            ))}
          </span>
          {bed.id === value && <IconCheck size={16} aria-hidden="true" />}
        </Radio.Card>
      ))}
    </div>
  </Radio.Group>
);
