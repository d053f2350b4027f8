/*
 * Records a donation by a known donor and makes a stock unit of it. The draft starts with 450 mL,
 * today's date and an expiry date worked out by expiryOf, and a change of the collection date
 * works the expiry out again. On saving, up to two questions are asked, first about the expiry
 * date and then about the donor, and both must be settled before recordDonation is called.
 */
import { Alert, Text, TextInput } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { hospitalDay } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { type BloodDonor, bloodBankService } from '../services/bloodBankService';
import { donationProblem, isPastUse } from '../services/bloodKeeping';
import { fromBloodGroupCode } from '../vocabulary';
import { asServerDay, donationQuestion, donorName, expiryOf, keepingQuestion, restDays } from './bloodRules';

interface RecordDonationModalProps {
  donor: BloodDonor;
  onSuccess: () => void;
  onClose: () => void;
}

/** Blood that somebody has just given; it becomes a unit of the stock. */
export function RecordDonationModal({ donor, onSuccess, onClose }: RecordDonationModalProps) {
  // Days the donor should still rest, where 0 hides the notice. The notice itself does not block
  // the form; the question about the donor is asked in save.
  const rest = restDays(donor);
  const prompt = usePrompt();
  const draft = useDraft<
    { volumeMl: number | ''; collectionDate: string; expiryDate: string; storageLocation: string },
    unknown
  >({
    first: {
      volumeMl: 450,
      collectionDate: hospitalDay(),
      expiryDate: expiryOf('', hospitalDay()),
      storageLocation: '',
    },
    // A donation is whole blood, so donationProblem applies to every volume above 0 without a look
    // at the component. An empty volume becomes 0 and gets the "required" message instead.
    check: ({ volumeMl, expiryDate }) => ({
      ...(!expiryDate && { expiryDate: 'Expiry date is required.' }),
      ...(isPastUse({ expiryDate }, hospitalDay()) && { expiryDate: 'It has expired already.' }),
      ...(Number(volumeMl) > 0
        ? donationProblem(volumeMl) && { volumeMl: donationProblem(volumeMl) }
        : { volumeMl: 'Volume is required.' }),
    }),
    save: async ({ volumeMl, collectionDate, expiryDate, storageLocation }) => {
      // With the collection date cleared, today stands in for it in this question. The request
      // below leaves the date out in that case rather than sending today.
      const kept = keepingQuestion({ component: 'Whole Blood', expiryDate }, collectionDate || hospitalDay());
      if (kept && !(await prompt.confirm(kept))) throw new Error('Correct the expiry date.');
      // Asked second and apart from the expiry date, as it concerns the donor and not the bag.
      // Refusing either question throws before the request, so no unit is made.
      const doubt = donationQuestion(donor);
      if (doubt && !(await prompt.confirm(doubt))) throw new Error('Nothing was saved.');
      return bloodBankService.recordDonation(idOf(donor), {
        volumeMl: Number(volumeMl),
        expiryDate: asServerDay(expiryDate),
        ...(collectionDate && { collectionDate: asServerDay(collectionDate) }),
        ...(storageLocation.trim() && { storageLocation: storageLocation.trim() }),
      });
    },
    done: 'Donation recorded and blood unit added to inventory.',
    failed: 'Failed to record donation.',
    onDone: onSuccess,
  });
  return (
    <FormDialog title="Record Donation" draft={draft} submit="Record Donation" onClose={onClose}>
      <Text size="sm" mb="md">
        For <b>{donorName(donor) || 'this donor'}</b> —{' '}
        <b>{String(fromBloodGroupCode(donor.bloodGroup) ?? '') || 'Unknown blood group'}</b>
      </Text>
      {rest > 0 && (
        <Alert color="yellow" mb="md">
          The last donation was not long ago: {donorName(donor) || 'this donor'} should rest for {rest} more
          days.
        </Alert>
      )}
      <div className="bb-fields">
        <NumberField label="Volume (mL)" withAsterisk min={0} {...draft.field('volumeMl')} />
        <TextInput
          label="Storage Location"
          placeholder="e.g. Fridge A, Shelf 3"
          {...draft.field('storageLocation')}
        />
        <DateInput
          label="Collection Date"
          value={draft.values.collectionDate}
          onChange={event => {
            const collectionDate = event.target.value;
            // Both dates change in one step, so the expiry date cannot stay behind from the former
            // collection day. This also replaces an expiry date typed by hand; whoever wants
            // another one must set it after the collection date.
            draft.change({ collectionDate, expiryDate: expiryOf(collectionDate, hospitalDay()) });
          }}
        />
        <DateInput label="Expiry Date" withAsterisk max="" {...draft.field('expiryDate')} />
      </div>
    </FormDialog>
  );
}
