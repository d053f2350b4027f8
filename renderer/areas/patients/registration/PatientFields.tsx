/*
 * Draws the form for a new patient and reports each edit to the caller, who holds the values. The
 * helpers `text`, `choice` and `coordinate` build the props of fields that change one value; edits
 * that touch several values at once, such as a date of birth, a stated age or an address, are
 * written out or pass through the registration rules. A problem passed in is shown at the matching
 * text, choice or birth date field, and the first invalid input then gets the focus.
 */
import { Autocomplete, Checkbox, Input, Select, SimpleGrid, TextInput, Title } from '@mantine/core';
import { type ReactNode, useEffect, useRef } from 'react';
import { asNumber } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { AddressMapField } from '#ui/inputs/AddressMapField';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PhotoField } from '#ui/inputs/PhotoField';
import type { GovernmentIdType } from '../services/patientRecord';
import { patientService } from '../services/patientService';
import { MAX_STATED_AGE } from '../shared/ageRules';
import { AllergiesInput } from '../shared/CommonAllergensDatalist';
import { DiagnosisMultiSelect } from '../shared/DiagnosisMultiSelect';
import { GOVERNMENT_ID_OPTIONS } from '../shared/governmentIds';
import { COUNTRIES } from '../shared/phoneNumbers';
import { EDUCATION_LEVELS, EMPLOYMENT_STATUSES, gender, maritalStatus } from '../vocabulary';
import {
  mayBeBornHere,
  type RegistrationForm,
  type RegistrationProblem,
  withPlace,
  withStatedAge,
} from './registrationRules';

export interface PatientFieldsProps {
  form: RegistrationForm;
  /**
   * One call carries every value that has to change together. A date of birth typed by hand also
   * clears the estimate flag and the stated age, so the form does not keep an age beside a date
   * that no longer comes from it.
   */
  onForm: (changes: Partial<RegistrationForm>) => void;
  /**
   * Holds one problem at a time. Each new object moves the focus again, even with the same
   * message, while an unchanged one leaves the focus alone during typing.
   */
  problem?: RegistrationProblem;
  photo: File | null;
  onPhoto: (photo: File | null) => void;
  /**
   * Drawn after the last section; `PatientStep` puts the research question here.
   */
  children?: ReactNode;
}

/**
 * The label holds both parts so that a search finds either: iso 'PG' with '+675' reads 'PG +675'.
 * The dial code alone is the value, and Mantine needs option values to be unique, so each code may
 * occur only once in `COUNTRIES`.
 */
const DIAL_CODES = COUNTRIES.map(({ dialCode, iso }) => ({ value: dialCode, label: `${iso} ${dialCode}` }));
/**
 * Suggestions only: they feed an `Autocomplete`, so other text can be typed and is stored as it
 * stands.
 */
const RELATIONSHIPS = [
  'Spouse',
  'Mother',
  'Father',
  'Son',
  'Daughter',
  'Brother',
  'Sister',
  'Guardian',
  'Friend',
];

/** Everything that can be said of a new patient; the first block is what must be said. */
export function PatientFields({ form, onForm, problem, photo, onPhoto, children }: PatientFieldsProps) {
  // Only suggestions: without them a village is typed.
  const villages = useLoaded({ load: signal => patientService.getVillages(undefined, signal) });
  // Wraps the whole form, so that the lookup for an invalid input stays within it and cannot reach
  // one elsewhere on the page.
  const fields = useRef<HTMLDivElement>(null);
  // Has to be an effect, because the inputs carry `aria-invalid` only after the render that
  // received the problem. The first match in document order wins, and without a match nothing
  // happens.
  useEffect(() => {
    if (problem) fields.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }, [problem]);

  // Props for a text field bound to one key of the form. A missing value becomes an empty string,
  // which keeps the input controlled, and `error` is false when the problem belongs to another
  // field.
  const text = (field: keyof RegistrationForm, label: string) => ({
    label,
    value: String(form[field] ?? ''),
    error: problem?.field === field && problem.message,
    // The computed key makes a change of one field, such as `{ firstName: 'Maria' }`. TypeScript
    // does not check the value against that field's own type here, so use the helper only for
    // fields that hold strings.
    onChange: (event: { currentTarget: { value: string } }) => onForm({ [field]: event.currentTarget.value }),
  });
  // The counterpart of `text` for a select. The form stores no choice as an empty string while
  // Mantine's `Select` expects null, so the value is converted on the way in and back again in
  // `onChange`.
  const choice = (
    field: keyof RegistrationForm,
    label: string,
    data: { value: string; label: string }[],
  ) => ({
    label,
    data,
    placeholder: 'Select',
    value: String(form[field] ?? '') || null,
    error: problem?.field === field && problem.message,
    onChange: (value: string | null) => onForm({ [field]: value ?? '' }),
  });

  // `most` bounds both sides: 90 allows a latitude from -90 to 90. The `??` lets a coordinate of 0
  // show as 0 and not as an empty field.
  const coordinate = (field: 'latitude' | 'longitude', label: string, most: number) => ({
    label,
    value: form[field] ?? '',
    min: -most,
    max: most,
    unit: '°',
    // The field can report an empty string as well as a number, so the value passes through
    // `asNumber` before it enters the form.
    onChange: (value: number | '') => onForm({ [field]: asNumber(value) }),
  });

  // Helper props are spread first because later props win. The government ID select replaces
  // `onChange` to ignore null, and the phone number drops its label, as the wrapper around it has
  // one. The country code ignores null too, so neither select can be emptied.
  return (
    <div ref={fields}>
      <PhotoField name={`${form.firstName} ${form.lastName}`} photo={photo} onPhoto={onPhoto} />
      <SimpleGrid cols={3} spacing="sm">
        <TextInput {...text('firstName', 'First name')} required data-autofocus />
        <TextInput {...text('middleName', 'Middle name')} />
        <TextInput {...text('lastName', 'Last name')} required />
        <DateInput
          label="Date of birth"
          required
          value={form.dateOfBirth}
          description={form.dateOfBirthEstimated ? 'Estimated from the age' : undefined}
          error={problem?.field === 'dateOfBirth' && problem.message}
          onChange={event =>
            onForm({ dateOfBirth: event.target.value, dateOfBirthEstimated: false, statedAge: '' })
          }
        />
        <NumberField
          label="or age, when the date is not known"
          value={form.statedAge}
          min={0}
          max={MAX_STATED_AGE}
          decimals={0}
          unit="years"
          onChange={value => onForm(withStatedAge(String(value)))}
        />
        <Select {...choice('gender', 'Gender', gender.options)} required />
        <Input.Wrapper label="Phone" required labelProps={{ htmlFor: 'reg-phone' }}>
          <div className="reg-phone">
            <Select
              aria-label="Country code"
              data={DIAL_CODES}
              value={form.dialCode}
              searchable
              allowDeselect={false}
              comboboxProps={{ width: 160, position: 'bottom-start' }}
              onChange={value => value && onForm({ dialCode: value })}
            />
            <TextInput {...text('phoneNumber', '')} id="reg-phone" label={undefined} type="tel" required />
          </div>
        </Input.Wrapper>
        <Select
          {...choice('governmentIdType', 'Government ID', GOVERNMENT_ID_OPTIONS)}
          allowDeselect={false}
          onChange={value => value && onForm({ governmentIdType: value as GovernmentIdType })}
        />
        <TextInput {...text('governmentId', 'ID number')} />
      </SimpleGrid>
      {mayBeBornHere(form) && (
        <Checkbox
          mt="md"
          label="Born in this facility"
          checked={form.bornInFacility}
          onChange={event => onForm({ bornInFacility: event.currentTarget.checked })}
        />
      )}

      <Section title="Health">
        <SimpleGrid cols={3} spacing="sm">
          <AllergiesInput
            label="Allergies"
            value={form.allergies}
            onChange={allergies => onForm({ allergies })}
          />
          <DiagnosisMultiSelect
            label="Chronic conditions"
            // Left without a choice, what was typed would be gone unseen.
            freeText
            value={form.chronicConditions}
            onChange={chronicConditions => onForm({ chronicConditions })}
          />
          <DiagnosisMultiSelect
            label="Acute conditions"
            freeText
            value={form.acuteConditions}
            onChange={acuteConditions => onForm({ acuteConditions })}
          />
        </SimpleGrid>
      </Section>
      <Section title="Address">
        <SimpleGrid cols={3} spacing="sm">
          <Autocomplete
            label="Village"
            data={villages.data ?? []}
            limit={50}
            maxDropdownHeight={220}
            value={form.village}
            onChange={village => onForm({ village })}
          />
          <TextInput {...text('district', 'District')} />
          <TextInput {...text('state', 'Province or state')} />
          <AddressMapField value={form.address} onChange={place => onForm(withPlace(form, place))} />
          <NumberField {...coordinate('latitude', 'Latitude', 90)} />
          <NumberField {...coordinate('longitude', 'Longitude', 180)} />
        </SimpleGrid>
      </Section>
      <Section title="Emergency contact">
        <SimpleGrid cols={3} spacing="sm">
          <TextInput {...text('emergencyContactName', 'Contact’s name')} />
          <Autocomplete
            label="Relationship"
            data={RELATIONSHIPS}
            value={form.emergencyContactRelationship}
            onChange={emergencyContactRelationship => onForm({ emergencyContactRelationship })}
          />
          <TextInput {...text('emergencyContactPhone', 'Contact’s phone')} type="tel" />
        </SimpleGrid>
      </Section>
      <Section title="More about the patient">
        <SimpleGrid cols={3} spacing="sm">
          <TextInput {...text('placeOfBirth', 'Place of birth')} />
          <Select {...choice('maritalStatus', 'Marital status', maritalStatus.options)} clearable />
          <Select {...choice('educationLevel', 'Education', EDUCATION_LEVELS)} clearable />
          <Select {...choice('employmentStatus', 'Employment', EMPLOYMENT_STATUSES)} clearable />
          <TextInput {...text('occupation', 'Occupation')} />
          <TextInput {...text('employerName', 'Employer')} />
          <TextInput {...text('employerAddress', 'Employer’s address')} />
        </SimpleGrid>
      </Section>
      {children}
    </div>
  );
}

/**
 * Can stand below its user because the constant is read only when `PatientFields` renders, after
 * the module has been evaluated.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="reg-section">
    <Title order={3} mb="sm">
      {title}
    </Title>
    {children}
  </section>
);
