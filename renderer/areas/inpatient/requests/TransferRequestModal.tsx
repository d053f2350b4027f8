/*
 * Collects a destination ward, an optional bed and a reason, and sends them as a transfer marked
 * as a request. Such a transfer hangs on an admission, whose id comes from the caller or, failing
 * that, from a look-up by patient. Missing fields are reported by `check` at the fields
 * themselves, whereas a missing admission is thrown by `save`, because no field could mend it.
 */
import { Textarea } from '@mantine/core';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import { writeNotes } from '../beds/transferRules';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { AboutPatient } from '../shared/AboutPatient';
import type { TransferRequestModalProps } from '../shared/admissionTypes';
import { personId } from '../shared/personId';
import { WardGenderNote } from '../shared/WardGenderNote';
import { sendRequest } from './sendRequest';
import { useWards, WishedBed } from './WishedBed';

const NOT_ENABLED =
  'Transfer requests are not yet enabled for doctors. Please ask an admin to initiate the transfer.';

/** A doctor asks for an inpatient to be moved to another ward. */
export function TransferRequestModal(props: TransferRequestModalProps) {
  const { patient, admissionId: known, onClose, onSuccess } = props;
  const patientId = personId(patient);
  // Runs only where the caller gave no admission id.
  const stay = useLoaded({
    choice: [patientId],
    when: !known,
    // No present stay becomes an empty string: the look-up has then answered, but the value is
    // still falsy and `save` refuses it.
    load: async signal => {
      const found = await inpatientAdmissionsService.getPresentStay(patientId, signal);
      return found?._id ?? '';
    },
  });
  // `||` and not `??`, so that an empty id from the caller also gives way to the look-up.
  const admissionId = known || stay.data;
  const draft = useDraft({
    first: { wardId: '', bedId: '', requirements: [] as string[], reason: '', notes: '' },
    // A key appears only for a field that is wrong, so a complete form yields an empty object. A
    // reason made of spaces counts as missing.
    check: ({ wardId, reason }) => ({
      ...(!wardId && { wardId: 'Please select a destination ward.' }),
      ...(!reason.trim() && { reason: 'Reason is required.' }),
    }),
    save: ({ wardId, bedId, requirements, reason, notes }) => {
      // Stops the sending while the look-up still runs, after it failed, and when it found no
      // stay.
      if (!admissionId) throw new Error('Could not find an active admission for this patient.');
      const said = writeNotes(notes, requirements);
      const transfer = {
        admissionId,
        toWardId: wardId,
        reason: reason.trim(),
        isRequest: true,
        ...(bedId && { toBedId: bedId }),
        ...(said && { notes: said }),
      };
      return sendRequest(inpatientAdmissionsService.createTransfer(transfer), NOT_ENABLED);
    },
    done: `Transfer requested for ${patientName(patient)}`,
    failed: 'Transfer request failed.',
    onDone: () => {
      void onSuccess?.();
      onClose();
    },
  });
  // The prefix keeps this text apart from that of an admission request for the same patient.
  useKeptDraft(`transfer request ${patientId}`, draft, ['reason', 'notes']);
  const { field, values, change } = draft;
  const wards = useWards();
  // Undefined until a ward is chosen and the list of wards is there.
  const chosenWard = wards.data?.find(({ id }) => id === values.wardId);
  return (
    <FormDialog
      title={<AboutPatient title="Ask for a transfer" patient={patient} />}
      draft={draft}
      submit="Ask for the transfer"
      onClose={onClose}
    >
      {Boolean(stay.error) && !stay.loading && (
        <LoadFailed
          what="Whether the patient is admitted could not be checked."
          error={stay.error}
          onRetry={stay.reload}
          busy={stay.refreshing}
        />
      )}
      <WishedBed
        wards={wards}
        value={values}
        onChange={change}
        wardError={String(field('wardId').error ?? '')}
      />
      <WardGenderNote ward={chosenWard} patient={patient} />
      <Textarea label="Reason" autosize minRows={2} required mb="sm" {...field('reason')} />
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
