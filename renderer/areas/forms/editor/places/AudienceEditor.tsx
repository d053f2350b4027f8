/*
 * Edits which patients a form is offered to at one place: sex, age range, pregnancy and kind of
 * visit. The audience belongs to the parent, and each change sends back a whole new one. Only the
 * unit in which ages are shown is kept here; the ages themselves are always held in months.
 */
import { Checkbox, Select } from '@mantine/core';
import { useState } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import type { FormAudience } from '../../services/formPlaces';

interface AudienceEditorProps {
  audience?: FormAudience;
  /**
   * Used only in the accessible labels, to tell apart the editors of several places.
   */
  number: number;
  onChange: (audience: FormAudience) => void;
}

const SEXES = [
  ['female', 'Female'],
  ['male', 'Male'],
] as const;

/**
 * Returns a new list and leaves the old one alone. Taking away the last value gives [], which
 * counts as no restriction.
 */
const toggled = (list: readonly string[] = [], value: string) =>
  list.includes(value) ? list.filter(each => each !== value) : [...list, value];

/** For which patients a form is offered at one place. */
export function AudienceEditor({ audience = {}, number, onChange }: AudienceEditorProps) {
  const { sex = [], ageMinMonths, ageMaxMonths, encounterTypes = [] } = audience;
  // A bound that is not a whole number of years calls for months: 18 % 12 is 6, so months; 24 and
  // 60 both give 0, so years. A missing bound counts as 0.
  const isInMonths = [ageMinMonths, ageMaxMonths].some(months => (months ?? 0) % 12 !== 0);
  // The computed unit is only the starting value; afterwards the user's choice stands, even if the
  // ages change.
  const [unit, setUnit] = useState<'years' | 'months'>(isInMonths ? 'months' : 'years');
  const months = unit === 'years' ? 12 : 1;
  // An undefined value in the patch overwrites the old one, which is how an age or the pregnancy
  // condition is cleared.
  const change = (patch: FormAudience) => onChange({ ...audience, ...patch });
  // Converts on the way in and out: 1.5 typed as years is stored as 18, and 18 is shown as 1.5
  // again. An emptied box stores undefined and not 0, so the bound is lifted. It is called as a
  // function; as a component defined in here it would be a new type on every render, and the input
  // would lose focus.
  const age = (name: 'ageMinMonths' | 'ageMaxMonths', label: string) => (
    <NumberField
      size="xs"
      w={64}
      min={0}
      aria-label={`${label} for place ${number}`}
      value={audience[name] === undefined ? '' : audience[name] / months}
      onChange={typed => change({ [name]: typed === '' ? undefined : Math.round(typed * months) })}
    />
  );
  return (
    <div className="fe-audience">
      <fieldset>
        <legend>Sex:</legend>
        {SEXES.map(([value, label]) => (
          <Checkbox
            key={value}
            size="xs"
            label={label}
            checked={sex.includes(value)}
            onChange={() => change({ sex: toggled(sex, value) })}
          />
        ))}
      </fieldset>
      <span>
        Age from {age('ageMinMonths', 'Youngest age')} to {age('ageMaxMonths', 'Oldest age')}
        <Select
          size="xs"
          w={94}
          aria-label={`Age unit for place ${number}`}
          allowDeselect={false}
          data={['years', 'months']}
          value={unit}
          onChange={chosen => setUnit(chosen === 'months' ? 'months' : 'years')}
        />
      </span>
      <Checkbox
        size="xs"
        label="Pregnant only"
        checked={audience.pregnant === true}
        onChange={event => change({ pregnant: event.currentTarget.checked || undefined })}
      />
      <fieldset>
        <legend>Visits:</legend>
        {['OPD', 'IPD', 'ED'].map(type => (
          <Checkbox
            key={type}
            size="xs"
            label={type}
            checked={encounterTypes.includes(type)}
            onChange={() => change({ encounterTypes: toggled(encounterTypes, type) })}
          />
        ))}
      </fieldset>
      <p className="fe-hint">
        Empty = everyone. A patient whose sex, age or pregnancy is not recorded still sees the form.
      </p>
    </div>
  );
}
