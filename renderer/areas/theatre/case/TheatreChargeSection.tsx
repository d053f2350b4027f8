/*
 * Shows what an operation costs and lets an authorised person generate, edit and finalize the
 * charge. The section loads the charge by booking and picks one of three views: nothing generated
 * yet, the edit form, or the plain list with its total. The form works on a draft of the cost
 * lines, joins them on saving with those the server has by then, and sends the total worked out
 * from the joined list. Once the charge is no longer a draft, editing ends, even if somebody else
 * finalized it while the form was open.
 */
import { ActionIcon, Alert, Button, Group, Text, TextInput } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import { joinLists } from '../services/joinLists';
import { operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { ChargeCostItem, TheatreCharge } from '../services/theatreRecords';
import { amountText, type ChargeLine, changedLine, chargeTotal, NEW_ITEM } from './chargeRules';
import { useOnePart } from './useOnePart';

/**
 * The charge gives the form its first lines and its tariff; the booking id is needed to read the
 * current charge again on saving.
 */
interface ChargeFormProps {
  charge: TheatreCharge;
  bookingId: string;
  onClose: () => void;
}

/**
 * Turns a line of the form, whose number boxes may be empty, into one that can be stored.
 * Number('') is 0, which is why the draft refuses empty boxes before this runs. The total of the
 * line is taken over as it is.
 */
const itemOf = (line: ChargeLine): ChargeCostItem => ({
  ...line,
  quantity: Number(line.quantity),
  unitCost: Number(line.unitCost),
});

/**
 * Edits all lines as one draft value, "items": nothing is sent until the form is saved, and each
 * change puts a new array in place of the old one.
 */
function ChargeForm({ charge, bookingId, onClose }: ChargeFormProps) {
  // As it was opened: a colleague's lines appear in the charge itself meanwhile.
  const [before] = useState(charge.costItems);
  // Only an empty box is a problem. A typed 0 passes, and so does a list without lines, since
  // there is nothing in it to fail the check.
  const draft = useDraft({
    first: { items: before as ChargeLine[] },
    // An emptied box would be charged as 0.
    check: ({ items }): Problems<{ items: ChargeLine[] }> =>
      items.some(({ quantity, unitCost }) => quantity === '' || unitCost === '')
        ? { items: 'Each item needs a quantity and a unit cost.' }
        : {},
    // Three lists meet here: the lines as opened, the lines as edited, and those the server has
    // now. The first is needed to tell what this person changed from what came from a colleague.
    save: async ({ items }) => {
      // The current lines are read through a function, at the time of saving, and not taken from
      // the charge on the screen, which may be older.
      const joined = await joinLists(
        'costItems',
        { before, after: items.map(itemOf) },
        async () => (await operatingTheatresService.getChargeByBooking(bookingId))?.costItems,
      );
      // The total is worked out from the joined lines and not from those in the form, so the
      // stored sum belongs to the stored lines. It can thus differ from the one last seen in the
      // form. The lines as opened go along as the third argument.
      return operatingTheatresService.updateCharge(
        charge._id,
        { ...joined, totalAmount: chargeTotal(joined.costItems, charge.tariffAmount) },
        { costItems: before },
      );
    },
    done: 'Charge updated',
    failed: 'Failed to update charge',
    onDone: onClose,
  });
  const { items } = draft.values;
  // The draft holds one error for the whole list and not one for each row, so it is shown once
  // below the rows.
  const problem = draft.field('items').error as string | undefined;
  // Replaces one line in a copy of the array and leaves the others untouched. The new line comes
  // from changedLine, which gets the old line and the changed fields; the row then shows the total
  // found in it. The index comes from the map over the same items, so a line is there.
  const change = (at: number, changes: Partial<ChargeLine>) =>
    draft.change({ items: items.with(at, changedLine(items[at]!, changes)) });
  // The total at the foot is worked out anew on each render from the lines in the form and the
  // tariff, so it follows the typing before anything is saved.
  return (
    <InlineForm draft={draft} submit="Save Changes" onClose={onClose}>
      {charge.theatreTimeMinutes !== undefined && (
        <Text size="sm">Theatre Time: {charge.theatreTimeMinutes} min</Text>
      )}
      {items.map((item, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other name, and keep their order
        <div key={at} className="tbd-item">
          <TextInput
            label="Description"
            value={item.description}
            onChange={event => change(at, { description: event.currentTarget.value })}
          />
          <NumberField
            label="Qty"
            min={0}
            decimals={0}
            value={item.quantity}
            onChange={quantity => change(at, { quantity })}
          />
          <NumberField
            label="Unit cost"
            min={0}
            decimals={2}
            value={item.unitCost}
            onChange={unitCost => change(at, { unitCost })}
          />
          <b>{item.total.toFixed(2)}</b>
          <ActionIcon
            aria-label={`Remove item ${at + 1}`}
            title="Remove item"
            onClick={() => draft.change({ items: items.toSpliced(at, 1) })}
          >
            <IconX size={16} />
          </ActionIcon>
        </div>
      ))}
      {problem && (
        <p className="tbd-warn" data-problem tabIndex={-1}>
          {problem}
        </p>
      )}
      <Group justify="space-between" my="sm">
        <Button variant="subtle" size="xs" onClick={() => draft.change({ items: [...items, NEW_ITEM] })}>
          + Add Item
        </Button>
        <b>Total {amountText(charge, chargeTotal(items, charge.tariffAmount))}</b>
      </Group>
    </InlineForm>
  );
}

/**
 * Takes the booking id in advance, because the action itself is handed only the charge. The empty
 * first call fixes the type of the item, so that TypeScript can infer the rest from the object.
 */
const finalize = (bookingId: string) =>
  statusActionOf<TheatreCharge>()({
    label: 'Finalize Charge',
    tone: 'main',
    keep: 'Keep as a draft',
    // Names the same stored total that is sent below, so the person confirms the very amount that
    // goes into the request.
    warn: charge =>
      `The patient’s visit is charged ${amountText(charge, charge.totalAmount)}. The charge can’t be changed here any more.`,
    // The total goes along with the ids, so the request says which sum was agreed to.
    send: charge =>
      operatingTheatresService.finalizeCharge(charge._id, { bookingId, total: charge.totalAmount }),
    done: 'Charge finalized',
    failed: 'Failed to finalize charge',
  });

/** What the operation costs: made from theatre time and tariff as soon as it is over, then completed by hand. */
export function TheatreChargeSection({ bookingId, canManage }: { bookingId: string; canManage: boolean }) {
  // Stays true when a colleague finalizes the charge during editing. That is what brings up the
  // yellow alert, and closing the alert sets it back.
  const [editing, setEditing] = useState(false);
  // One loader serves the list, the form, the generating and the finalizing; each of them has it
  // reloaded after a change.
  const charge = useOnePart(bookingId, operatingTheatresService.getChargeByBooking, PARTS.charge);
  const generate = useAction(() => operatingTheatresService.generateCharge(bookingId), {
    done: 'Theatre charge generated',
    failed: 'Failed to generate charge',
    reload: charge,
  });
  // Any status but draft locks the charge. While nothing is loaded, or no charge exists, it counts
  // as not locked, so no alert appears too early.
  const isLocked = charge.data ? charge.data.status !== 'draft' : false;
  return (
    <PageCard title={editing && !isLocked ? 'Edit Charge Items' : 'Theatre Charge'}>
      <ActionError of={generate} />
      {editing && isLocked && (
        <Alert color="yellow" mb="sm" withCloseButton onClose={() => setEditing(false)}>
          A colleague has finalized this charge meanwhile. What you were changing was not saved.
        </Alert>
      )}
      <Loaded from={charge} failed="The theatre charge could not be loaded.">
        {known => {
          // The load succeeded but there is no charge for this booking. Those who may not manage
          // it see the sentence without the button.
          if (!known)
            return (
              <Group justify="space-between">
                <Text size="sm" c="dimmed">
                  No theatre charge generated yet.
                </Text>
                {canManage && (
                  <Button size="xs" loading={generate.busy} onClick={() => void generate.run()}>
                    Generate Charge
                  </Button>
                )}
              </Group>
            );
          // True only if the charge is a draft and this person may manage it; a draft seen by
          // anyone else is shown without buttons.
          const isDraft = known.status === 'draft' && canManage;
          // The status is checked on each render: when a reload brings a finalized charge, the
          // form is taken away together with its draft, and the list below takes its place.
          if (editing && isDraft)
            return (
              <ChargeForm
                charge={known}
                bookingId={bookingId}
                onClose={() => {
                  // Runs after a save and also when the form is closed without one. The reload is
                  // useful in both cases, as it brings in what colleagues added while the form was
                  // open.
                  setEditing(false);
                  void charge.reload();
                }}
              />
            );
          // A tariff that is missing or 0 gets no row. A charge without a total, which is not the
          // same as a total of 0, says that it is still to be worked out and offers neither
          // editing nor finalizing, as there is no sum to confirm yet.
          return (
            <div className="tbd-charge">
              <p>
                <span>Status</span>
                <span>
                  <Tag color={known.status === 'draft' ? 'warning' : 'good'}>{inWords(known.status)}</Tag>{' '}
                  <SyncPendingBadge item={known} />
                </span>
              </p>
              {known.theatreTimeMinutes !== undefined && (
                <p>
                  <span>Theatre Time</span>
                  <span>{known.theatreTimeMinutes} min</span>
                </p>
              )}
              {known.tariffAmount !== undefined && known.tariffAmount > 0 && (
                <p>
                  <span>Operation, by the price list</span>
                  <span>{amountText(known, known.tariffAmount)}</span>
                </p>
              )}
              {known.costItems.map((item, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two lines may be equal
                <p key={at}>
                  <span>{item.description || `Item ${at + 1}`}</span>
                  <span>{amountText(known, item.total)}</span>
                </p>
              ))}
              <p>
                <b>Total</b>
                <b>
                  {known.totalAmount === undefined
                    ? 'Worked out once this is sent'
                    : amountText(known, known.totalAmount)}
                </b>
              </p>
              {isDraft && known.totalAmount !== undefined && (
                <Group justify="flex-end" mt="md">
                  <Button size="xs" variant="default" onClick={() => setEditing(true)}>
                    Edit Charge
                  </Button>
                  <StatusActions
                    of={known}
                    actions={[finalize(bookingId)]}
                    about="Theatre charge"
                    reload={charge}
                  />
                </Group>
              )}
            </div>
          );
        }}
      </Loaded>
    </PageCard>
  );
}
