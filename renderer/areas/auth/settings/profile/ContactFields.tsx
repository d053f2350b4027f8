/*
 * Shows the contact details of a facility and keeps no state of its own: each edit goes up through
 * onChange as a partial form that holds just the changed field. PhoneField pairs a searchable list
 * of dial codes with a plain number field and reports the two separately, so changing the code
 * leaves the number alone.
 */
import { Input, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useId } from 'react';
import { PHONE_DIAL_CODES } from './dialCodes';
import type { ContactForm } from './profileRules';
import '../user-settings.css';

const CHOICES = PHONE_DIAL_CODES.map(({ code, flag, name }) => ({
  value: code,
  label: `${flag} ${code}`,
  name,
}));
/**
 * The filter and the option renderer below receive options from Mantine and find the country's
 * name again by the dial code.
 */
const nameOf = new Map(CHOICES.map(({ value, name }) => [value, name]));

interface ContactFieldsProps {
  values: ContactForm;
  onChange: (fields: Partial<ContactForm>) => void;
}

/** How a facility is reached: two numbers and two addresses. */
export function ContactFields({ values, onChange }: ContactFieldsProps) {
  // Called as a function and not used as a component: a component defined in here would be a new
  // type on each render, and its input would lose the focus while somebody types.
  const email = (name: 'contactEmail1' | 'contactEmail2', label: string) => (
    <TextInput
      label={label}
      type="email"
      value={values[name]}
      onChange={event => onChange({ [name]: event.currentTarget.value })}
    />
  );
  return (
    <SimpleGrid cols={{ base: 1, '560px': 2 }} type="container" spacing="md">
      <PhoneField
        label="Phone"
        dialCode={values.contactPhone1DialCode}
        number={values.contactPhone1}
        onDialCode={contactPhone1DialCode => onChange({ contactPhone1DialCode })}
        onNumber={contactPhone1 => onChange({ contactPhone1 })}
      />
      <PhoneField
        label="Second phone"
        dialCode={values.contactPhone2DialCode}
        number={values.contactPhone2}
        onDialCode={contactPhone2DialCode => onChange({ contactPhone2DialCode })}
        onNumber={contactPhone2 => onChange({ contactPhone2 })}
      />
      {email('contactEmail1', 'Contact email')}
      {email('contactEmail2', 'Second contact email')}
    </SimpleGrid>
  );
}

interface PhoneFieldProps {
  label: string;
  dialCode: string;
  number: string;
  onDialCode: (dialCode: string) => void;
  onNumber: (number: string) => void;
}

/** An international number: the code of the country, and the rest as people say it. */
export function PhoneField({ label, dialCode, number, onDialCode, onNumber }: PhoneFieldProps) {
  // Ties the visible label to the number field. The dial code list has its own aria-label, which
  // keeps the two apart.
  const id = useId();
  // A code that the list lacks stays until somebody chooses another.
  const data = nameOf.has(dialCode) ? CHOICES : [{ value: dialCode, label: dialCode }, ...CHOICES];
  return (
    <Input.Wrapper label={label} labelProps={{ htmlFor: id }}>
      <div className="us-phone">
        <Select
          aria-label={`Dial code of ${label.toLowerCase()}`}
          data={data}
          value={dialCode}
          searchable
          allowDeselect={false}
          filter={({ options, search }) =>
            options.filter(option => {
              // Mantine also allows groups, which have no value; they are kept as they are.
              if (!('value' in option)) return true;
              // The label holds just flag and code, so the name is added here: typing "samoa"
              // finds +685. A code outside the list has no name and matches by its digits alone.
              const words = `${option.value} ${nameOf.get(option.value) ?? ''}`.toLowerCase();
              // Strips the flag from the search text, as the field shows the chosen label: "🇼🇸
              // +685" becomes "+685", which still matches its option.
              return words.includes(
                search
                  .replace(/[^\p{L}\d+ ]/gu, '')
                  .trim()
                  .toLowerCase(),
              );
            })
          }
          renderOption={({ option }) => `${option.label} ${nameOf.get(option.value) ?? ''}`}
          comboboxProps={{ width: 240, position: 'bottom-start' }}
          onChange={code => code && onDialCode(code)}
        />
        <TextInput
          id={id}
          type="tel"
          value={number}
          onChange={event => onNumber(event.currentTarget.value)}
        />
      </div>
    </Input.Wrapper>
  );
}
