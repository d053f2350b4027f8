import { Checkbox, CloseButton, Combobox, Text, TextInput, useCombobox } from '@mantine/core';
import { useId, useState } from 'react';
import type { AdminScope } from '../services/platformAdmins';
import { type CountryRecord, countryLabel } from '../vocabulary';
import { countryByEnter, matchCountries } from './adminRules';

interface CountryScopePickerProps {
  label: string;
  value: AdminScope;
  onChange: (scope: AdminScope) => void;
  /** What may be granted. */
  countries: readonly CountryRecord[];
  /** All countries may be granted. */
  mayGrantAll: boolean;
}

/** Which countries somebody governs. */
export function CountryScopePicker(props: CountryScopePickerProps) {
  const { label, value, onChange, countries, mayGrantAll } = props;
  const [typed, setTyped] = useState('');
  const id = useId();
  const combobox = useCombobox();
  const matches = matchCountries(countries, value.countries, typed);
  const take = (code: string) => {
    onChange({ global: false, countries: [...value.countries, code].sort() });
    setTyped('');
  };
  return (
    <fieldset className="la-governs" aria-labelledby={id}>
      <Text id={id} size="sm" fw={600}>
        {label}
      </Text>
      {mayGrantAll && (
        <Checkbox
          label="All countries"
          checked={value.global}
          onChange={event => onChange({ global: event.currentTarget.checked, countries: [] })}
        />
      )}
      {!value.global && (
        <>
          {value.countries.length > 0 && (
            <div className="la-chips">
              {value.countries.map(code => (
                <span key={code}>
                  {countryLabel(countries, code)}
                  <CloseButton
                    size="xs"
                    aria-label={`Remove ${countryLabel(countries, code)}`}
                    onClick={() =>
                      onChange({ global: false, countries: value.countries.filter(each => each !== code) })
                    }
                  />
                </span>
              ))}
            </div>
          )}
          <Combobox
            store={combobox}
            onOptionSubmit={code => {
              take(code);
              combobox.closeDropdown();
            }}
          >
            <Combobox.Target>
              <TextInput
                aria-label="Add a country"
                placeholder={
                  countries.length === 0 ? 'Loading countries…' : 'Add a country — type its name or code'
                }
                value={typed}
                onChange={event => {
                  setTyped(event.currentTarget.value);
                  combobox.openDropdown();
                }}
                onBlur={() => combobox.closeDropdown()}
                onKeyDown={event => {
                  if (event.key !== 'Enter') return;
                  event.preventDefault();
                  // An option that was reached by the arrows is taken by the list itself.
                  const meant = countryByEnter(matches, typed);
                  if (combobox.getSelectedOptionIndex() < 0 && meant) take(meant.code);
                }}
              />
            </Combobox.Target>
            {typed.trim() !== '' && (
              <Combobox.Dropdown>
                <Combobox.Options>
                  {matches.map(({ code, name }) => (
                    <Combobox.Option key={code} value={code}>
                      {name} <b>{code}</b>
                    </Combobox.Option>
                  ))}
                  {matches.length === 0 && (
                    <Combobox.Empty>No matching country you can grant.</Combobox.Empty>
                  )}
                </Combobox.Options>
              </Combobox.Dropdown>
            )}
          </Combobox>
        </>
      )}
    </fieldset>
  );
}
