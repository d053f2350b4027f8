/*
 * Takes in a bag of blood that came from elsewhere and sends it to the stock as a new unit. The
 * form's values live in one draft: check finds problems field by field, and save turns the words
 * shown in the form into server codes and days before it calls receiveUnit. Between the two, a
 * doubtful expiry date is put to the user, and a refusal ends the save before a request goes out.
 * A donor may be linked, and the form warns when the donor's registered group differs from the
 * group chosen for the bag.
 */
import { Alert, Select, TextInput } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { hospitalDay } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { type BloodDonor, type BloodUnit, bloodBankService } from '../services/bloodBankService';
import { donationProblem, isPastUse } from '../services/bloodKeeping';
import {
  BLOOD_COMPONENTS,
  BLOOD_GROUPS,
  fromBloodGroupCode,
  toBloodComponentCode,
  toBloodGroupCode,
} from '../vocabulary';
import { asServerDay, donorName, donorPhone, keepingQuestion } from './bloodRules';

/**
 * Holds the form as typed. Group and component are the words of the select lists, not server
 * codes, dates are day strings, and an empty string stands for a field not yet filled.
 */
interface UnitDraft {
  bloodGroup: string;
  component: string;
  volumeMl: number | '';
  collectionDate: string;
  expiryDate: string;
  storageLocation: string;
  donor: BloodDonor | null;
}

/**
 * Builds one object from spreads, so a rule that does not apply adds no key, and of two messages
 * for the same field the later one wins. The volume rules exclude each other: an empty volume
 * becomes 0 and is "required", while donationProblem is asked just for whole blood above 0, since
 * a separated component is not a full donation.
 */
const check = ({ bloodGroup, component, volumeMl, expiryDate }: UnitDraft): Problems<UnitDraft> => {
  const both = 'Blood group and component are required.';
  return {
    ...(!bloodGroup && { bloodGroup: both }),
    ...(!component && { component: both }),
    ...(!(Number(volumeMl) > 0) && { volumeMl: 'Volume is required.' }),
    ...(component === 'Whole Blood' &&
      Number(volumeMl) > 0 &&
      donationProblem(volumeMl) && { volumeMl: donationProblem(volumeMl) }),
    ...(!expiryDate && { expiryDate: 'Expiry date is required.' }),
    ...(isPastUse({ expiryDate }, hospitalDay()) && { expiryDate: 'It has expired already.' }),
  };
};

/**
 * Missing parts are dropped before joining, so a donor with a number but no phone shows the number
 * without a dangling dot.
 */
const drawDonor = (donor: BloodDonor) => (
  <span className="lab-two">
    <span>{donorName(donor) || 'Unknown donor'}</span>
    <small>{[donor.donorNumber, donorPhone(donor)].filter(Boolean).join(' · ')}</small>
  </span>
);

interface ModalProps {
  onSuccess: () => void;
  onClose: () => void;
}

/** A bag that came from elsewhere. Nothing is chosen beforehand: a wrong group on a bag kills. */
export function ReceiveBloodUnitModal({ onSuccess, onClose }: ModalProps) {
  const prompt = usePrompt();
  const draft = useDraft<UnitDraft, Partial<BloodUnit>>({
    first: {
      bloodGroup: '',
      component: '',
      volumeMl: '',
      expiryDate: '',
      storageLocation: '',
      donor: null,
      collectionDate: hospitalDay(),
    },
    check,
    // The question comes before the request, because the throw on a refusal must leave while
    // nothing has been sent. Optional fields are left out of the request when empty; a storage
    // location of nothing but spaces counts as empty too.
    save: async unit => {
      const question = keepingQuestion(unit, unit.collectionDate);
      if (question && !(await prompt.confirm(question))) throw new Error('Correct the expiry date.');
      return bloodBankService.receiveUnit({
        bloodGroup: toBloodGroupCode(unit.bloodGroup),
        component: toBloodComponentCode(unit.component),
        volumeMl: Number(unit.volumeMl),
        expiryDate: asServerDay(unit.expiryDate),
        ...(unit.donor && { donorId: idOf(unit.donor) }),
        ...(unit.collectionDate && { collectionDate: asServerDay(unit.collectionDate) }),
        ...(unit.storageLocation.trim() && { storageLocation: unit.storageLocation.trim() }),
      });
    },
    // The bag carries no other name than the one that it gets here.
    done: received =>
      received.unitNumber
        ? `Blood unit received into inventory as ${received.unitNumber}: write it on the bag.`
        : 'Blood unit received into inventory.',
    failed: 'Failed to receive unit.',
    onDone: onSuccess,
  });
  const { donor, bloodGroup } = draft.values;
  // The donor carries a server code and the draft a word, so the code is translated before the two
  // are compared. The warning needs a donor, a known group and a chosen group, and it does not
  // hold back the save.
  const donorGroup = fromBloodGroupCode(donor?.bloodGroup);
  return (
    <FormDialog title="Receive Blood Unit" draft={draft} submit="Receive Unit" onClose={onClose}>
      <div className="bb-fields">
        <Select label="Blood Group" withAsterisk data={BLOOD_GROUPS} {...draft.field('bloodGroup')} />
        <Select label="Component" withAsterisk data={BLOOD_COMPONENTS} {...draft.field('component')} />
        <NumberField
          label="Volume (mL)"
          withAsterisk
          min={0}
          placeholder="e.g. 450"
          {...draft.field('volumeMl')}
        />
        <TextInput
          label="Storage Location"
          placeholder="e.g. Fridge A, Shelf 3"
          {...draft.field('storageLocation')}
        />
        <DateInput label="Collection Date" {...draft.field('collectionDate')} />
        <DateInput label="Expiry Date" withAsterisk max="" {...draft.field('expiryDate')} />
      </div>
      <RecordSearch<BloodDonor>
        label="Donor (optional)"
        placeholder="Search by name, phone, or ID…"
        what="donors"
        search={bloodBankService.searchDonors}
        itemKey={idOf}
        itemName={donor => donorName(donor) || 'Unknown donor'}
        drawItem={drawDonor}
        {...draft.field('donor')}
      />
      {donor && donorGroup && bloodGroup && donorGroup !== bloodGroup && (
        <Alert color="red" mt="md" role="alert">
          {donorName(donor) || 'This donor'} is registered with {donorGroup}, and this bag with {bloodGroup}.
          Check its label.
        </Alert>
      )}
    </FormDialog>
  );
}
