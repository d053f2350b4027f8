/*
 * Offers the bays whose status is 'available' and assigns the chosen one to the body. The loaded
 * bays feed the options, and the draft holds the chosen id, checks that there is one and saves it.
 * Saving turns the id back into a bay from the free ones, assigns it and only then announces
 * changed deaths and bays.
 */
import { Select } from '@mantine/core';
import { emitDataChanged } from '#core/events/dataChanged';
import { useLoaded } from '#ui/data/useLoaded';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import type { DeceasedListRow } from '../../services/death';
import { morgueBayService } from '../../services/morgueBayService';

interface BayDialogProps {
  death: DeceasedListRow;
  onClose: () => void;
}

/** Puts a body into a bay in which nobody lies; one that lay elsewhere is moved. */
export function BayDialog({ death, onClose }: BayDialogProps) {
  const bays = useLoaded({
    load: signal => morgueBayService.getAll(undefined, signal),
    changes: ['morgue-bays'],
  });
  // Empty while the bays are loading or after they failed to load, so the placeholder and the
  // error below have to tell these cases from a full morgue.
  const free = (bays.data ?? []).filter(({ status }) => status === 'available');
  const draft = useDraft({
    first: { bayId: '' },
    check: ({ bayId }) => (bayId ? {} : { bayId: 'Choose a bay' }),
    save: async ({ bayId }) => {
      const bay = free.find(({ _id }) => _id === bayId);
      // A colleague may have put somebody there while this was open.
      if (!bay) throw new Error('This bay has been taken meanwhile. Choose another one.');
      await morgueBayService.assignBay(death, bay);
      // Stands after the await: an assignment that fails throws first, and no change is announced.
      // Both names are needed, as the death gets a bay and the bay gets an occupant.
      emitDataChanged(['deaths', 'morgue-bays'], 'update');
    },
    done: `${death.name} has a bay`,
    reload: bays,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Choose a morgue bay"
      sub={death.morgueBay ? `${death.name} · in ${death.morgueBay} now` : death.name}
      size={440}
      draft={draft}
      submit="Place body"
      onClose={onClose}
    >
      <Select
        label="Free bay"
        searchable
        withAsterisk
        mb="sm"
        placeholder={bays.data ? (free.length > 0 ? 'Choose' : 'No bay is free') : 'Loading…'}
        data={free.map(({ _id, bayNumber, label }) => ({
          value: _id,
          label: [bayNumber, label].filter(Boolean).join(' · '),
        }))}
        {...choiceOf(draft, 'bayId')}
        {...(bays.error && !bays.data ? { error: 'The bays could not be loaded.' } : {})}
      />
    </FormDialog>
  );
}
