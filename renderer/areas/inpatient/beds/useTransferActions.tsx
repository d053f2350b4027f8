/*
 * Supplies the state and dialogs for deciding about transfer requests, so that several lists can
 * share them. A card gets its props from cardProps; its handlers open the approval or the details,
 * or ask before rejecting. The caller has to render the returned dialog and error once, beside its
 * cards. Wards come from the state of the beds page and are an empty list until they are loaded.
 */
import { useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { bedManagementService, type InpatientTransfer } from '../services/bedManagementService';
import { ApproveTransferDialog } from './ApproveTransferDialog';
import { TransferDetails } from './TransferDetails';
import { viewTransfer } from './transferRules';
import type { BedsState } from './useBedsPage';

/** Deciding about wishes for beds, from the narrow column and from the whole list alike. */
export function useTransferActions(state: BedsState, mayDecide: boolean) {
  // One slot for both dialogs: opening one replaces the other, and undefined means that none is
  // open.
  const [open, setOpen] = useState<{ name: 'approve' | 'details'; transfer: InpatientTransfer }>();
  // A rejection reloads the transfers alone, as no bed changes hands. An approval reloads
  // everything through state.reload.
  const reject = useAction(
    (transfer: InpatientTransfer) => bedManagementService.rejectTransfer(transfer.id),
    {
      reload: state.transfers,
      done: 'The request was rejected',
      failed: 'Failed to reject transfer',
    },
  );
  const wards = state.wards.data ?? [];
  const { confirm } = usePrompt();
  const askToReject = async (transfer: InpatientTransfer) => {
    const { patientName, to } = viewTransfer(transfer, wards);
    const sure = await confirm({
      title: `Reject the request for ${patientName}?`,
      message: `Nobody keeps a bed for them in ${to.ward || 'that ward'} then. The doctor would have to ask again.`,
      confirmLabel: 'Reject request',
      cancelLabel: 'Keep request',
      danger: true,
    });
    // Cancelling the question leaves the request untouched.
    if (sure) await reject.run(transfer);
  };
  const close = () => setOpen(undefined);
  const dialog =
    open?.name === 'approve' ? (
      <ApproveTransferDialog
        transfer={open.transfer}
        wards={wards}
        onApproved={state.reload}
        onClose={close}
      />
    ) : (
      open && <TransferDetails transfer={open.transfer} wards={wards} onClose={close} />
    );
  return {
    error: reject,
    dialog,
    // The busy flag belongs to the one shared action, so while a rejection runs, the cards of all
    // requests are busy.
    cardProps: (transfer: InpatientTransfer) => ({
      transfer,
      wards,
      mayDecide,
      busy: reject.busy,
      onApprove: () => setOpen({ name: 'approve', transfer }),
      onReject: () => void askToReject(transfer),
      onDetails: () => setOpen({ name: 'details', transfer }),
    }),
  };
}
export type TransferActions = ReturnType<typeof useTransferActions>;
