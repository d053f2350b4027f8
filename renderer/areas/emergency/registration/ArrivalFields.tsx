/*
 * Draws the part of the registration form about department, doctor and arrival. The entries live
 * in the draft of the dialog around it, and the lists of departments and doctors come in from
 * outside, so this component holds no state of its own. The chosen department narrows the doctors
 * on offer, and the type of visit decides whether the fields about a referral appear.
 */
import { MultiSelect, Select, SimpleGrid, TextInput } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import type { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { doctorsOf } from './arrivalChoices';
import type { EmergencyRegistrationForm } from './registrationRules';
import { ARRIVAL_MODES, REFERRAL_REASONS, REFERRING_PEOPLE, VISITATION_TYPES } from './registrationWords';
import type { ArrivalChoices } from './useArrivalChoices';

interface ArrivalFieldsProps {
  /**
   * Must be the draft of the dialog itself: what is changed here is checked and saved there.
   */
  draft: ReturnType<typeof useDraft<EmergencyRegistrationForm, unknown>>;
  choices: ArrivalChoices;
}

/**
 * Gives the hint under a list that could not be loaded. If data from an earlier load is still
 * there, the list can be used and no hint appears. With an error and no data the text says that
 * registration works without it.
 */
const hint = ({ error, data }: { error: unknown; data?: unknown }) =>
  error && !data ? 'Could not be loaded. You can register without.' : undefined;

/** Where the patient goes and how they came. All of it can follow later. */
export function ArrivalFields({ draft, choices }: ArrivalFieldsProps) {
  const { field, values, change } = draft;
  // Looked up from the identifier at each drawing, so the doctors on offer follow the draft, also
  // when a begun registration is put back into it.
  const department = choices.departmentOf(values.departmentId);
  // While the doctors are loading or have failed to load the list is empty, and the field stays
  // usable. The field is given null instead of an empty string further down, since that is how the
  // select shows that nothing is chosen.
  const doctors = doctorsOf(choices.doctors.data ?? [], department);
  const isReferral = values.visitationType === 'referral';
  return (
    <section className="em-part" aria-label="Department and arrival">
      <h3>Department and arrival</h3>
      <SimpleGrid cols={3}>
        <Select
          label="Department"
          clearable
          placeholder="Emergency"
          data={(choices.departments.data ?? []).map(each => ({
            value: idOf(each),
            label: asText(each.name),
          }))}
          searchable
          description={hint(choices.departments)}
          {...field('departmentId')}
          // A doctor of another department must not stay chosen unseen.
          onChange={id => change({ departmentId: id ?? '', doctorId: '' })}
        />
        <Select
          label="Doctor"
          clearable
          placeholder="Not assigned"
          data={doctors.map(({ value, label }) => ({ value, label }))}
          searchable
          nothingFoundMessage="No doctor found"
          description={hint(choices.doctors)}
          {...field('doctorId')}
          value={values.doctorId || null}
        />
        <Select label="Mode of arrival" clearable data={ARRIVAL_MODES} {...field('modeOfArrival')} />
        <Select label="Type of visit" clearable data={VISITATION_TYPES} {...field('visitationType')} />
        <DateTimeInput label="Presented at" {...field('presentationDateTime')} />
      </SimpleGrid>
      {isReferral && (
        <SimpleGrid cols={2} mt="sm">
          <TextInput label="Referring facility" {...field('referralFacility')} />
          <DateTimeInput label="Referred at" {...field('referralDateTime')} />
          <Select label="Referred by" clearable data={REFERRING_PEOPLE} {...field('referringPersonType')} />
          <MultiSelect
            label="Reasons for the referral"
            data={REFERRAL_REASONS}
            {...field('indicationsForReferral')}
          />
        </SimpleGrid>
      )}
    </section>
  );
}
