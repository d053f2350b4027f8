/*
 * Collects a pharmacy, a reason and a confirmation, and sends a prescription there. The pharmacies
 * are loaded when the dialog opens, the draft checks and saves the form, and after a successful
 * save the caller hears the answer before the dialog closes. If the list cannot be loaded, no
 * pharmacy can be picked and the check holds the form back.
 */
import { Checkbox, Select, Textarea } from '@mantine/core';
import { pharmacyService, type ReferredOrder } from '#areas/pharmacy/services/pharmacyService';
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, firstOf, idOf } from '#core/kit/answers';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import type { OrderRow } from './orderRows';

/**
 * The tick starts unset, so that it has to be made by hand for each referral.
 */
const EMPTY = { pharmacy: '', reason: '', patientNotified: false };

interface ReferOutDialogProps {
  order: OrderRow;
  /**
   * Gets the server's answer and the name of the pharmacy, which may be empty.
   */
  onReferred: (answer: ReferredOrder, pharmacy: string) => void;
  onClose: () => void;
}

/** Sends a prescription to a pharmacy outside, which hears the reason; the patient has to know of it. */
export function ReferOutDialog({ order, onReferred, onClose }: ReferOutDialogProps) {
  const pharmacies = useLoaded({
    remember: 'external pharmacies',
    every: 0,
    load: async signal => {
      const answer = await apiClient.get('/facilities/external-pharmacy-list', undefined, {
        _noMerge: true,
        signal,
      });
      // The servers' records name a pharmacy in one of two fields; one that has neither is still
      // listed, as "Pharmacy", so that it can be chosen.
      return expectList(answer, 'facilities').map(each => ({
        value: idOf(each),
        label: asText(firstOf(each.name, each.facilityName)) || 'Pharmacy',
      }));
    },
  });
  const draft = useDraft({
    first: EMPTY,
    // A field is named here only when it fails, so an empty object means that the form may be
    // sent. A reason of blanks alone counts as none.
    check: ({ pharmacy, reason, patientNotified }) => ({
      ...(!pharmacy && { pharmacy: 'Choose a pharmacy' }),
      ...(!reason.trim() && { reason: 'Say why' }),
      ...(!patientNotified && { patientNotified: 'Tell the patient first' }),
    }),
    save: ({ pharmacy, reason, patientNotified }) =>
      pharmacyService.referOutOrder(order.id, pharmacy, { reason: reason.trim(), patientNotified }),
    done: false,
    failed: 'Failed to refer out order.',
    // The draft holds only the id, so the name for the notice is looked up in the loaded list.
    onDone: answer => {
      const name = pharmacies.data?.find(({ value }) => value === draft.values.pharmacy)?.label ?? '';
      onReferred(answer, name);
      onClose();
    },
  });
  // Kept under the order's id, so a reason typed for one prescription does not turn up in another.
  // The pharmacy and the tick are not among the kept fields.
  useKeptDraft(`refer out ${order.id}`, draft, ['reason']);
  return (
    <FormDialog
      title={order.targetPharmacyId ? 'Re-route prescription' : 'Refer out prescription'}
      sub={`${order.orderDetails} · ${patientName(order.patient)}`}
      draft={draft}
      submit="Send to this pharmacy"
      onClose={onClose}
    >
      {!pharmacies.data && Boolean(pharmacies.error) && (
        <LoadFailed
          error={pharmacies.error}
          what="The pharmacies could not be loaded."
          onRetry={pharmacies.reload}
        />
      )}
      <Select
        label="External pharmacy"
        withAsterisk
        searchable
        mb="md"
        data={pharmacies.data ?? []}
        placeholder={pharmacies.loading ? 'Loading…' : 'Choose a pharmacy'}
        {...draft.field('pharmacy')}
      />
      <Textarea label="Reason" withAsterisk mb="md" minRows={2} autosize {...draft.field('reason')} />
      <Checkbox label="The patient was told where to collect it" {...draft.tick('patientNotified')} />
    </FormDialog>
  );
}
