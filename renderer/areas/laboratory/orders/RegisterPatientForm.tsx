import { Select, SimpleGrid, TagsInput, TextInput } from '@mantine/core';
import { asText, type Fields, firstOf, listOf } from '#core/kit/answers';
import { lisAuthService } from '#core/lab/labSignIn';
import { useLoaded } from '#ui/data/useLoaded';
import { AddressMapField } from '#ui/inputs/AddressMapField';
import { DateInput } from '#ui/inputs/DateInput';
import type { usePatientLookup } from './usePatientLookup';

const GENDERS = ['Female', 'Male', 'Other', 'Unknown'];

const placeOf = (place: Fields) => {
  const value = asText(firstOf(place.code, place.regionCode, place.districtCode));
  return { value, label: asText(place.name) || value };
};
const choices = (answer: unknown) => listOf(answer).map(placeOf);

/** Who the new patient is. */
export function RegisterPatientForm({ draft }: Pick<ReturnType<typeof usePatientLookup>, 'draft'>) {
  const { regionCode } = draft.values;
  const regions = useLoaded({ load: async () => choices(await lisAuthService.getRegions()) });
  const districts = useLoaded({
    choice: [regionCode],
    when: Boolean(regionCode),
    load: async () => choices(await lisAuthService.getDistricts(regionCode)),
  });
  return (
    <SimpleGrid cols={{ base: 1, xs: 2 }} spacing="sm">
      <TextInput label="First name" withAsterisk {...draft.field('firstName')} />
      <TextInput label="Last name" withAsterisk {...draft.field('lastName')} />
      <DateInput label="Date of birth" withAsterisk {...draft.field('dateOfBirth')} />
      <Select label="Gender" withAsterisk data={GENDERS} {...draft.field('gender')} />
      <TextInput label="Phone" withAsterisk type="tel" {...draft.field('phoneNumber')} />
      <TextInput label="National ID" {...draft.field('nationalId')} />
      <AddressMapField
        label="Village or town"
        value={draft.values.village}
        onChange={({ address, village, latitude, longitude }) =>
          draft.change({ village: village || address, latitude, longitude })
        }
      />
      <Select
        label="Region"
        clearable
        searchable
        data={regions.data ?? []}
        {...draft.field('regionCode')}
        value={draft.values.regionCode || null}
        onChange={value => draft.change({ regionCode: value ?? '', districtCode: '' })}
      />
      <Select
        label="District"
        clearable
        searchable
        disabled={!regionCode}
        data={districts.data ?? []}
        {...draft.field('districtCode')}
        value={draft.values.districtCode || null}
      />
      <TextInput label="Long-term conditions" {...draft.field('chronicConditions')} />
      <TagsInput
        label="Allergies"
        description="Type each one and press Enter"
        style={{ gridColumn: '1 / -1' }}
        {...draft.field('allergies')}
      />
    </SimpleGrid>
  );
}
