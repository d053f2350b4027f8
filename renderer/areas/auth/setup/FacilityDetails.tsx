/*
 * Draws the inputs for a facility's name, contacts, country, license and place. It holds no state:
 * what is typed goes into the form of the step above, and PlaceFields writes into that same form.
 * The country steers the regions offered there, and a point on the map can in turn fill in the
 * country.
 */
import { Select, Stack, TextInput } from '@mantine/core';
import { COUNTRIES } from './countries';
import type { FacilityInfoValues } from './facilityRules';
import { PlaceFields } from './PlaceFields';
import type { StepFields } from './useStepForm';

interface FacilityDetailsProps {
  form: StepFields<FacilityInfoValues>;
  label: string;
}

/**
 * The country is kept in the form by its name, which serves as both value and label of the choice.
 */
const countryNames = COUNTRIES.map(({ name }) => name);

/** The first page of the facility step: who and where it is. */
export function FacilityDetails({ form, label }: FacilityDetailsProps) {
  // Choosing a country empties the region and district in the same change, as their codes belong
  // to the country before.
  const { values, field, change } = form;
  return (
    <Stack gap="sm">
      <TextInput
        size="md"
        label={`${label} name`}
        autoComplete="organization"
        autoFocus
        {...field('hospitalName')}
      />
      <div className="setup-two">
        <TextInput
          size="md"
          label="Email address"
          type="email"
          autoComplete="email"
          description="The administrator signs in with it."
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          {...field('emailAddress')}
        />
        <TextInput
          size="md"
          label="Phone number"
          type="tel"
          autoComplete="tel"
          placeholder="+675 321 0000"
          {...field('phoneNumber')}
        />
      </div>
      <div className="setup-two">
        <Select
          size="md"
          label="Country"
          placeholder="Choose a country"
          searchable
          data={countryNames}
          {...field('country')}
          value={values.country || null}
          onChange={country => change({ country: country ?? '', regionCode: '', districtCode: '' })}
        />
        <TextInput
          size="md"
          label="License number"
          placeholder="Optional"
          {...field('organizationLicenseNumber')}
        />
      </div>
      <PlaceFields
        form={form}
        name={values.hospitalName || label}
        country={values.country}
        onCountry={name => {
          // A point on the map fills in a missing country but does not replace a chosen one. A
          // name that is not in COUNTRIES is dropped, since the select would have no option for
          // it.
          if (!values.country && COUNTRIES.some(country => country.name === name)) change({ country: name });
        }}
      />
    </Stack>
  );
}
