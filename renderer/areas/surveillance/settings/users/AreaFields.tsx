/*
 * Lets somebody choose a level and type area codes, and says in words what that opens. The fields
 * hold no state: the values come from the parent's form, and each change goes back to it through
 * `onChange`. From the same codes come the names under the input and the sentence below both
 * fields.
 */
import { Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { typedList } from '#core/kit/words';
import { useGeoScope } from '../../shared/useGeoScope';
import { type AreaNames, MINISTRY_GEO_LEVEL_OPTIONS, seesText, withStored } from './ministryRules';

interface AreaFieldsProps {
  geoLevel: string;
  geoCodes: string;
  names: AreaNames;
  /**
   * Each call carries only the field that changed, so the parent has to merge it into its form.
   */
  onChange: (changes: { geoLevel?: string; geoCodes?: string }) => void;
}

/** How much of the country somebody sees: by codes that are typed, with their names below. */
export function AreaFields({ geoLevel, geoCodes, names, onChange }: AreaFieldsProps) {
  const { isNationalScope } = useGeoScope();
  // Nobody lets others see more than they see themselves.
  const levels = MINISTRY_GEO_LEVEL_OPTIONS.filter(({ value }) => isNationalScope || value !== 'country');
  // Split for display only; the input keeps the text as typed, so a half-written code or a
  // trailing comma is not taken away from the person typing.
  const codes = typedList(geoCodes);
  const named = codes.map(code => `${code}: ${names.areas.get(code) ?? 'not known here'}`).join(' · ');
  return (
    <>
      <SimpleGrid cols={2}>
        <Select
          label="Level"
          data={withStored(levels, geoLevel)}
          allowDeselect={false}
          value={geoLevel}
          onChange={value => value && onChange({ geoLevel: value })}
        />
        <TextInput
          label="Area codes"
          placeholder="MPL, NCD"
          description={named || 'Codes of districts or facilities, separated by commas'}
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          value={geoCodes}
          onChange={event => onChange({ geoCodes: event.currentTarget.value })}
        />
      </SimpleGrid>
      <SeesLine geoLevel={geoLevel} codes={codes} names={names} />
    </>
  );
}

/** Beside the button that opens it: what this person will see. */
function SeesLine({ geoLevel, codes, names }: { geoLevel: string; codes: string[]; names: AreaNames }) {
  // Unknown codes are named only while the codes narrow something. At country level they have no
  // bearing on what is seen, so the line stays at "Sees all of …".
  const { text, unknown, wide } = seesText(geoLevel, codes, names);
  return (
    <Text role="status" size="sm" mt="md" fw={wide ? 600 : undefined}>
      {text}
      {unknown.length > 0 && !wide && `. Not known here: ${unknown.join(', ')}`}
    </Text>
  );
}
