/*
 * Shows one catering request in a side panel with the answers that its status allows. While it is
 * open a supervisor can accept or decline it, and once accepted it can be marked as delivered. The
 * three actions share one draft of typed values, one reload and one guard against losing what was
 * typed. The draft is taken from the request when the card mounts, so whoever shows another
 * request must give the card a new key, as the desk does.
 */
import { Alert, Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { facilityNow, formatOpsDateShort } from '#core/display/facilityTime';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { NumberField } from '#ui/inputs/NumberField';
import { isHeldBack } from '#ui/inputs/typedEntry';
import { SidePanel } from '#ui/page/SidePanel';
import type { Navigate } from '#ui/shell/views';
import type { CateringRequest } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { CateringRequestFacts } from '../shared/CateringRequestFacts';
import { CateringRequestStatusPill } from '../shared/CateringRequestsCard';
import { messageTo, useKitchen } from '../shared/kitchen';
import { isCateringRequestOpen } from '../vocabulary';

interface CateringRequestDetailCardProps {
  request: CateringRequest;
  /**
   * Only the way to load the list again is needed; the desk passes its whole loaded list here.
   */
  reload: { reload: () => Promise<void> };
  onNavigate: Navigate;
  onClose: () => void;
}

const NO_REASON = 'Give a reason when you decline.';

/** One request, and what the kitchen answers. */
export function CateringRequestDetailCard({
  request: r,
  reload,
  onNavigate,
  onClose,
}: CateringRequestDetailCardProps) {
  const { tz, isSupervisor, settings } = useKitchen();
  const { currency } = settings;
  // Worked out again from the request on each render, while `typed` keeps its own copy, so the two
  // can be compared below. A request without an estimate starts with '', which is how an empty
  // number field is held.
  const first = { cost: r.estimatedCost ?? ('' as number | ''), reply: r.reply, receivedBy: '' };
  const [typed, setTyped] = useState(first);
  const [wrong, setWrong] = useState('');
  const prompt = usePrompt();
  // Comparing as text works because each change spreads the old draft and so keeps the order of
  // the keys. Typing something and taking it back counts as unchanged.
  const guard = useUnsaved(JSON.stringify(typed) !== JSON.stringify(first));
  // Shared by all three actions: the list is loaded again, and the guard learns that the draft is
  // no longer unsaved.
  const act = { reload, onDone: () => guard.saved() };
  // An empty cost is left out of the answer, while a cost of 0 is sent as 0, since the test is
  // against '' and not for a falsy value.
  const accept = useAction(
    () =>
      cateringService.decideRequest(r._id, {
        accept: true,
        estimatedCost: typed.cost === '' ? undefined : typed.cost,
        reply: typed.reply.trim(),
      }),
    { done: 'Request accepted.', ...act },
  );
  // Expects a reply that is not blank. `pressDecline` checks that first, so start it from there
  // and not directly.
  const decline = useAction(
    () => cateringService.decideRequest(r._id, { accept: false, reply: typed.reply }),
    { done: 'Request declined.', ...act },
  );
  const deliver = useAction(() => cateringService.deliverRequest(r._id, typed.receivedBy.trim()), {
    done: 'Marked delivered.',
    ...act,
  });
  const isOpen = isCateringRequestOpen(r.status);
  // One running action locks both Accept and Decline, so a request cannot get two opposite answers
  // from quick clicks.
  const isBusy = accept.busy || decline.busy || deliver.busy;
  const message = (
    <Button
      variant="default"
      onClick={() =>
        messageTo(onNavigate, {
          userId: r.requestedBy,
          displayName: r.requestedByName,
          about: `catering request ${r.number}, ${r.occasion}`,
        })
      }
    >
      Message requester
    </Button>
  );
  const pressDecline = () => {
    // A reply of nothing but spaces is no reason. The error appears at the field and stays until
    // Decline is pressed with a reason; typing alone does not clear it.
    if (!typed.reply.trim()) return setWrong(NO_REASON);
    setWrong('');
    void decline.run();
  };
  /** Nothing takes a delivery back, and this button stands where "Accept" stood. */
  const askDeliver = async () => {
    // Compared as text, which follows the calendar for ISO days: "2026-03-05" is ahead of
    // "2026-03-04". Today comes from the facility's time zone, as the device may be set to another
    // one.
    const isAhead = r.date > facilityNow(tz).day;
    // A request for today or earlier is sure without asking. Only a later day opens the question,
    // and whoever cancels it leaves the request as it was.
    const isSure =
      !isAhead ||
      (await prompt.confirm({
        title: `${r.occasion} is on ${formatOpsDateShort(r.date)}. Is it delivered already?`,
        message: 'It leaves the list of what is still to come.',
        confirmLabel: 'Mark delivered',
        danger: true,
      }));
    if (isSure) await deliver.run();
  };
  return (
    <SidePanel
      title={r.occasion}
      sub={<CateringRequestStatusPill status={r.status} />}
      onClose={() => guard.leave(onClose)}
      foot={
        isOpen && isSupervisor ? (
          <>
            {message}
            <Button
              variant="default"
              color="red"
              disabled={isBusy}
              loading={decline.busy}
              onClick={pressDecline}
            >
              Decline
            </Button>
            <Button
              disabled={isBusy}
              loading={accept.busy}
              onClick={event => !isHeldBack(event) && void accept.run()}
            >
              Accept
            </Button>
          </>
        ) : r.status === 'accepted' ? (
          <>
            {message}
            <Button loading={deliver.busy} onClick={askDeliver}>
              Mark delivered
            </Button>
          </>
        ) : undefined
      }
    >
      <ActionError of={accept} />
      <ActionError of={decline} />
      <ActionError of={deliver} />
      <CateringRequestFacts request={r} tz={tz} currency={currency} />
      {isOpen && isSupervisor && (
        <div className="ml-fields">
          <NumberField
            label={`Estimated cost (${currency})`}
            min={0}
            decimals={2}
            value={typed.cost}
            onChange={cost => setTyped({ ...typed, cost })}
          />
          <TextInput
            label="Reply to the requester"
            placeholder="Optional. Needed if you decline."
            error={wrong}
            value={typed.reply}
            onChange={event => setTyped({ ...typed, reply: event.currentTarget.value })}
          />
          <Alert color="info">
            {r.requestedByName} is notified either way. Accepted requests appear on the Today board on the
            day.
          </Alert>
        </div>
      )}
      {isOpen && !isSupervisor && (
        <p className="ml-quiet">Waiting for the Catering Supervisor to accept or decline.</p>
      )}
      {r.status === 'accepted' && (
        <div className="ml-fields">
          <TextInput
            label="Received by"
            placeholder="Who took the delivery"
            value={typed.receivedBy}
            onChange={event => setTyped({ ...typed, receivedBy: event.currentTarget.value })}
          />
        </div>
      )}
    </SidePanel>
  );
}
