/*
 * Collects the details of a new blood donor in a dialog and registers them, after looking for
 * somebody already on the register. The draft starts from blank fields plus the facility's own
 * dial code, and the fields bind to it by name. Saving searches the known donors first, puts a
 * likely match to the user, and creates the donor only when there is no match or the user says it
 * is somebody else.
 */
import { Select, TextInput } from '@mantine/core';
import { COUNTRIES, dialCodeOf, digitsOf } from '#areas/patients/shared/phoneNumbers';
import { getFacilityCountryCode } from '#core/session/sessionStore';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { bloodBankService } from '../services/bloodBankService';
import { BLOOD_GROUPS, toBloodGroupCode } from '../vocabulary';
import { asServerDay, donorInWords, donorName, sameDonor } from './bloodRules';

/**
 * Every field is a string and '' stands for not filled in, so the truthiness tests in check and
 * save work for all of them alike.
 */
const EMPTY = {
  firstName: '',
  lastName: '',
  bloodGroup: '',
  gender: '',
  dateOfBirth: '',
  nationalId: '',
  dialCode: '',
  phone: '',
};
type DonorDraft = typeof EMPTY;

const GENDERS = [
  { value: 'male', label: 'Male' },
  { value: 'female', label: 'Female' },
  { value: 'other', label: 'Other' },
];
const COUNTRY_OPTIONS = COUNTRIES.map(({ dialCode, name }) => ({
  value: dialCode,
  label: `${name} (${dialCode})`,
}));

/**
 * A condition that is false spreads to nothing, so a filled-in field leaves no key behind. Names
 * of spaces only count as missing, because save trims them before sending.
 */
const check = ({ firstName, lastName, bloodGroup }: DonorDraft): Problems<DonorDraft> => {
  const names = 'First and last name are required.';
  return {
    ...(!firstName.trim() && { firstName: names }),
    ...(!lastName.trim() && { lastName: names }),
    ...(!bloodGroup && { bloodGroup: 'Blood group is required.' }),
  };
};

interface ModalProps {
  onSuccess: () => void;
  onClose: () => void;
}

/** Somebody who wants to give blood. */
export function AddDonorModal({ onSuccess, onClose }: ModalProps) {
  const prompt = usePrompt();
  const draft = useDraft<DonorDraft, unknown>({
    first: { ...EMPTY, dialCode: dialCodeOf(getFacilityCountryCode()) },
    check,
    save: async ({ firstName, lastName, bloodGroup, gender, dateOfBirth, nationalId, dialCode, phone }) => {
      const typed = { firstName, lastName, nationalId, phone, dateOfBirth };
      // The national ID and the last name are searched separately, so a donor registered without
      // an ID can still turn up by name. Blank terms are dropped: with no ID typed, only the last
      // name is searched.
      const terms = [nationalId, lastName].map(term => term.trim()).filter(Boolean);
      const lists = await Promise.all(terms.map(term => bloodBankService.searchDonors(term)));
      const known = sameDonor(lists.flat(), typed);
      // With no match there is no question, and saving goes straight on.
      const isAnother = known
        ? await prompt.confirm({
            title: `Is this ${donorName(known)}?`,
            message: `${donorInWords(known)} is registered already. Entered twice, one person has two blood groups and no rest between donations.`,
            confirmLabel: 'Somebody else: add them',
            cancelLabel: 'It is the same person',
            danger: true,
          })
        : true;
      // Throwing ends the save before createDonor, so the same person is neither entered again nor
      // reported as registered.
      if (!isAnother) throw new Error(`Not added: ${donorInWords(known!)}.`);
      // Optional fields are left out rather than sent as ''. The phone hangs on its own digits,
      // since the dial code is filled in from the start: a number left blank must not send the
      // code alone.
      return bloodBankService.createDonor({
        firstName: firstName.trim(),
        lastName: lastName.trim(),
        bloodGroup: toBloodGroupCode(bloodGroup),
        ...(gender && { gender }),
        ...(digitsOf(phone) && { phone: `${dialCode} ${digitsOf(phone)}` }),
        ...(nationalId.trim() && { nationalId: nationalId.trim() }),
        ...(dateOfBirth && { dateOfBirth: asServerDay(dateOfBirth) }),
      });
    },
    done: 'Donor registered successfully.',
    failed: 'Failed to register donor.',
    onDone: onSuccess,
  });
  return (
    <FormDialog title="Add Donor" draft={draft} submit="Add Donor" onClose={onClose}>
      <div className="bb-fields">
        <TextInput label="First Name" withAsterisk {...draft.field('firstName')} />
        <TextInput label="Last Name" withAsterisk {...draft.field('lastName')} />
        <Select label="Blood Group" withAsterisk data={BLOOD_GROUPS} {...draft.field('bloodGroup')} />
        <Select label="Gender" clearable data={GENDERS} {...draft.field('gender')} />
        <DateInput label="Date of Birth" {...draft.field('dateOfBirth')} />
        <TextInput label="National ID" {...draft.field('nationalId')} />
        <Select
          label="Country of the phone number"
          data={COUNTRY_OPTIONS}
          searchable
          allowDeselect={false}
          placeholder="Search country"
          {...draft.field('dialCode')}
        />
        <TextInput label="Phone" type="tel" {...draft.field('phone')} />
      </div>
    </FormDialog>
  );
}
