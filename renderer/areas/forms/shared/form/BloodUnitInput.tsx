/*
 * Lets a blood unit's number be typed freely or picked from the blood bank's list. Typing reports
 * each keystroke and opens the list, which is mounted only while it is open and searches with the
 * text in the box. Picking an option reports either the number alone or, where the caller takes
 * patches, several answers at once. The value belongs to the caller; only the dropdown's state is
 * kept here.
 */
import { Combobox, Text, TextInput, type TextInputProps, useCombobox } from '@mantine/core';
import { useContext } from 'react';
import { useSearch } from '#ui/inputs/useSearch';
import { type BloodUnit, customFormsService } from '../../services/customFormsService';
import type { FormAnswers } from '../../services/formDefinition';
import { BLOOD_COMPONENT_PRODUCTS, bloodGroupText } from '../../services/formLookups';
import { FormPatientContext } from './formPatientContext';

interface BloodUnitInputProps
  extends Pick<TextInputProps, 'id' | 'label' | 'description' | 'error' | 'required'> {
  value: string;
  disabled?: boolean;
  onChange: (unitNumber: string) => void;
  /** In a row the unit brings its product and volume along. */
  onPatch?: (answers: FormAnswers) => void;
}

/**
 * Asking for an own property keeps a component named like something every object inherits, such as
 * "toString", from being found in the table.
 */
const productOf = (component = '') =>
  Object.hasOwn(BLOOD_COMPONENT_PRODUCTS, component) ? BLOOD_COMPONENT_PRODUCTS[component] : undefined;

/**
 * The keys are the field codes that the row receives. An unknown component or a volume that is no
 * number leaves its key out, so a patch does not blank what the row already holds; a volume of 0
 * is still passed on.
 */
function answersOfUnit({ unitNumber, component, volumeMl }: BloodUnit): FormAnswers {
  const known = productOf(component);
  return {
    unit_number: unitNumber,
    ...(known && { product: known.product }),
    ...(typeof volumeMl === 'number' && { volume_ml: volumeMl }),
  };
}

/**
 * The label falls back to the raw component. A volume of 450 reads "450 mL", a missing one "— mL",
 * and a unit issued for this patient says so in place of its status.
 */
function unitText({ component, bloodGroup, volumeMl, status, forThisPatient }: BloodUnit): string {
  const label = productOf(component)?.label ?? component;
  const state = forThisPatient ? 'issued for this patient' : status;
  return ` · ${[label, bloodGroupText(bloodGroup), `${volumeMl ?? '—'} mL`, state].join(' · ')}`;
}

/** A unit of the blood bank, from its list or by its number. */
export function BloodUnitInput({ value, disabled, onChange, onPatch, ...field }: BloodUnitInputProps) {
  const list = useCombobox({ onDropdownClose: () => list.resetSelectedOption() });
  // Only one of the two callbacks runs, since the patch already carries the unit number. The unit
  // arrives as JSON because the combobox passes on an option's value as a string.
  const pick = (unit: BloodUnit) => {
    if (onPatch) onPatch(answersOfUnit(unit));
    else onChange(unit.unitNumber);
    list.closeDropdown();
  };
  return (
    <Combobox store={list} onOptionSubmit={picked => pick(JSON.parse(picked) as BloodUnit)}>
      <Combobox.Target withExpandedAttribute>
        <TextInput
          {...field}
          aria-label="Unit number"
          placeholder="Unit number"
          autoComplete="off"
          value={value}
          disabled={disabled}
          onFocus={() => list.openDropdown()}
          onBlur={() => list.closeDropdown()}
          onChange={event => {
            // Each keystroke counts as the answer, so a number that the blood bank does not know
            // can be entered too.
            onChange(event.currentTarget.value);
            list.openDropdown();
          }}
        />
      </Combobox.Target>
      {list.dropdownOpened && !disabled && <Units text={value} />}
    </Combobox>
  );
}

function Units({ text }: { text: string }) {
  // The patient comes from the surrounding form by way of the context and goes along with each
  // search.
  const { patientId } = useContext(FormPatientContext);
  const search = (typed: string, signal: AbortSignal) =>
    customFormsService.bloodUnits(typed, patientId, signal);
  // With no least length, the list can be searched before anything is typed.
  const found = useSearch(text, search, { atLeast: 0, delay: 250 });
  // A failure goes before an empty result, and both leave typing the number as the way on.
  const note = found.error
    ? 'The blood bank list is not available; type the unit number.'
    : found.none && 'No matching unit in the blood bank. You can type the number.';
  // Nothing is drawn during a search, neither the options nor a note.
  if (found.searching) return null;
  return (
    <Combobox.Dropdown miw={360}>
      <Combobox.Options mah={280} style={{ overflowY: 'auto' }} aria-label="Blood bank units">
        {found.items.map(unit => (
          <Combobox.Option key={unit.unitNumber} value={JSON.stringify(unit)}>
            <b>{unit.unitNumber}</b>
            {unitText(unit)}
          </Combobox.Option>
        ))}
      </Combobox.Options>
      {note && (
        <Text size="sm" c="dimmed" p="xs" role="status">
          {note}
        </Text>
      )}
    </Combobox.Dropdown>
  );
}
