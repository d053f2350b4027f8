/*
 * One form with two outcomes: it either adds an item to the fee schedule or sets a single doctor's
 * consultation fee on their staff record. setsDoctorFee decides which, and the same answer drives
 * the visible fields, the button text and the branch taken on saving. Both branches return the
 * success message, which the draft shows before the caller is told through onSuccess.
 */
import { Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { staffService } from '#areas/staff/services/staffService';
import { withDoctorTitle } from '#core/display/names';
import { today } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrency } from '#core/session/sessionStore';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import type { BillingDoctorEntry } from '../services/billingDoctors';
import { feeScheduleService } from '../services/feeScheduleService';
import { DoctorFeePicker } from '../shared/DoctorFeePicker';
import { FEE_SCHEDULE_CATEGORIES } from '../vocabulary';
import { checkNewFee, type FeeDraft, newFeeBody, setsDoctorFee } from './feeRules';

/**
 * Without a doctor the form starts as a shared item; with one it starts on that doctor and their
 * present fee.
 */
interface AddFeeScheduleItemModalProps {
  /** Whose fee is to be changed. */
  doctor?: BillingDoctorEntry;
  onClose: () => void;
  onSuccess: () => void;
}

/** The role goes back as it is: a fee must not change anybody's rights. */
const setDoctorFee = async ({ userId, role }: BillingDoctorEntry, consultationFee: number) => {
  // The fee is stored on the user account, so a doctor entry without a userId has nowhere to keep
  // it. As the function is async, this throw arrives as a rejection and passes through the
  // caller's catch like a failed request.
  if (!userId) throw new Error('This doctor has no user account, so no fee can be kept for them.');
  // The role key is left out altogether when the entry has none, instead of being sent as empty.
  return staffService.update(userId, { ...(role && { role }), consultationFee });
};

export function AddFeeScheduleItemModal({ doctor, onClose, onSuccess }: AddFeeScheduleItemModalProps) {
  // The price uses `??`, so a doctor whose fee is 0 starts at 0, and only a missing fee gives an
  // empty field. The category starts at consultation, the one category for which the doctor picker
  // is shown.
  const draft = useDraft<FeeDraft, string>({
    first: {
      serviceCode: '',
      category: 'consultation',
      doctor: doctor ?? null,
      description: '',
      standardPrice: doctor?.consultationFee ?? '',
      currency: getCurrency(),
      effectiveFrom: '',
      effectiveTo: '',
      notes: '',
    },
    check: form => checkNewFee(form),
    save: async form => {
      // The second test also narrows the type, since `form.doctor` may be null. This branch
      // returns early, so setting a doctor's fee never creates a schedule item as well.
      if (setsDoctorFee(form) && form.doctor) {
        // An error that yields a readable message is passed on unchanged; one that yields an empty
        // text is replaced by a sentence naming the doctor's fee as what failed.
        await setDoctorFee(form.doctor, Number(form.standardPrice)).catch(error => {
          throw apiErrorMessage(error, '') ? error : new Error('Could not set the fee for that doctor.');
        });
        return `Consultation fee set for ${withDoctorTitle(form.doctor.name)}.`;
      }
      await feeScheduleService.createFeeScheduleItem(newFeeBody(form));
      return 'Fee schedule item added';
    },
    // Passes on whichever text `save` returned, because the two outcomes need different wording.
    done: text => text,
    failed: 'Failed to create fee schedule item.',
    onDone: onSuccess,
  });
  const { field, values } = draft;
  // Worked out from the live values on each render, so fields that apply only to a shared item
  // come and go as the category or doctor changes. Hidden fields keep their values in the draft.
  const isOwn = setsDoctorFee(values);
  return (
    <FormDialog
      title="Add Fee Schedule Item"
      draft={draft}
      submit={isOwn ? 'Set Doctor Fee' : 'Add Item'}
      onClose={onClose}
    >
      <SimpleGrid cols={2} mb="md">
        <Select
          label="Category"
          allowDeselect={false}
          data={FEE_SCHEDULE_CATEGORIES.options}
          {...field('category')}
        />
        {!isOwn && (
          <TextInput
            label="Service Code"
            placeholder="Leave blank to auto-generate"
            {...field('serviceCode')}
          />
        )}
      </SimpleGrid>
      {values.category === 'consultation' && (
        <>
          <DoctorFeePicker
            label="Set for a specific doctor (optional)"
            placeholder="Facility-wide — or search a doctor by name…"
            nobody="— Facility-wide consultation fee —"
            {...field('doctor')}
          />
          <Text size="xs" c="dimmed" mt={4} mb="md">
            {values.doctor
              ? 'Sets the doctor’s own fee — it auto-fills on their consultation invoices.'
              : 'Pick a doctor to set their personal consultation fee, or leave blank for a shared fee-schedule item.'}
          </Text>
        </>
      )}
      {!isOwn && (
        <TextInput
          label="Description"
          withAsterisk
          placeholder="Service description"
          mb="md"
          {...field('description')}
        />
      )}
      <SimpleGrid cols={2} mb="md">
        <MoneyInput label="Standard Price" withAsterisk {...field('standardPrice')} />
        {!isOwn && <TextInput label="Currency" placeholder="USD" {...field('currency')} />}
      </SimpleGrid>
      {!isOwn && (
        <>
          <SimpleGrid cols={2} mb="md">
            <DateInput label="Effective From" max="" {...field('effectiveFrom')} />
            <DateInput label="Effective To" max="" min={today()} {...field('effectiveTo')} />
          </SimpleGrid>
          <Textarea label="Notes" placeholder="Optional notes" rows={2} mb="md" {...field('notes')} />
        </>
      )}
    </FormDialog>
  );
}
