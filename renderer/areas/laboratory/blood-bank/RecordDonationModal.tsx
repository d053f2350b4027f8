import { Alert, NumberInput, Text, TextInput } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { type BloodDonor, bloodBankService } from '../services/bloodBankService';
import { fromBloodGroupCode } from '../vocabulary';
import { asServerDay, donorName, expiryOf, restDays } from './bloodRules';

interface RecordDonationModalProps {
  donor: BloodDonor;
  onSuccess: () => void;
  onClose: () => void;
}

/** Blood that somebody has just given; it becomes a unit of the stock. */
export function RecordDonationModal({ donor, onSuccess, onClose }: RecordDonationModalProps) {
  const rest = restDays(donor);
  const draft = useDraft<
    { volumeMl: number | ''; collectionDate: string; expiryDate: string; storageLocation: string },
    unknown
  >({
    first: {
      volumeMl: 450,
      collectionDate: today(),
      expiryDate: expiryOf('', today()),
      storageLocation: '',
    },
    check: ({ volumeMl, expiryDate }) => ({
      ...(!expiryDate && { expiryDate: 'Expiry date is required.' }),
      ...(!(Number(volumeMl) > 0) && { volumeMl: 'Volume is required.' }),
    }),
    save: ({ volumeMl, collectionDate, expiryDate, storageLocation }) =>
      bloodBankService.recordDonation(idOf(donor), {
        volumeMl: Number(volumeMl),
        expiryDate: asServerDay(expiryDate),
        ...(collectionDate && { collectionDate: asServerDay(collectionDate) }),
        ...(storageLocation.trim() && { storageLocation: storageLocation.trim() }),
      }),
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
        <NumberInput
          label="Volume"
          withAsterisk
          min={0}
          hideControls
          suffix=" mL"
          {...draft.field('volumeMl')}
        />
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
            draft.change({ collectionDate, expiryDate: expiryOf(collectionDate, today()) });
          }}
        />
        <DateInput label="Expiry Date" withAsterisk max="" {...draft.field('expiryDate')} />
      </div>
    </FormDialog>
  );
}
