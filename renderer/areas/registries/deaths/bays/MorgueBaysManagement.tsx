/*
 * Manages the morgue bays in a dialog: counts by status, a search, a status filter and a table
 * whose rows open the edit form. The dialog loads nothing itself but works on the list the page
 * hands in. A save goes from the form through the duplicate check to the service and is then
 * announced as a change, which is what the page's list listens for. The form lies on top of the
 * list and closes on its own.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { emitDataChanged } from '#core/events/dataChanged';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { isSameBay, type MorgueBayRecord } from '../../services/morgueBay';
import { morgueBayService } from '../../services/morgueBayService';
import { MORGUE_BAY_STATUSES } from '../../vocabulary';
import { MorgueBayForm, type MorgueBayPayload } from './MorgueBayForm';

/**
 * Kept outside the component, so the table gets the same column objects on each render.
 */
const columns: Column<MorgueBayRecord>[] = [
  {
    id: 'number',
    title: 'Bay Number',
    value: bay => bay.bayNumber,
    cell: bay => (
      <>
        {bay.bayNumber} <SyncPendingBadge item={bay} />
      </>
    ),
  },
  { id: 'label', title: 'Label / Description', value: bay => bay.label || '--' },
  badgeColumn('status', 'Status', bay => bay.status, MORGUE_BAY_STATUSES),
  { id: 'occupant', title: 'Held there', value: bay => bay.occupant?.name },
];

/** Two bays of one number would mix up whoever lies in them. */
export async function saveMorgueBay(
  bays: readonly MorgueBayRecord[],
  payload: MorgueBayPayload,
  bayId?: string,
): Promise<void> {
  // The number arrives already trimmed from the form.
  const { bayNumber } = payload;
  // The bay being edited is skipped, or saving it under its own number would fail as a duplicate.
  // For a new bay bayId is undefined, so it is compared with each bay that has an id. The
  // comparison covers the list passed in.
  if (bays.some(bay => bay._id !== bayId && isSameBay(bay.bayNumber, bayNumber)))
    throw new Error(`Morgue Bay "${bayNumber}" already exists.`);
  // The payload may lack label or status; on an update a missing key means that nothing was said
  // about it.
  if (bayId) await morgueBayService.update(bayId, { ...payload });
  else await morgueBayService.create({ ...payload });
  // Reached only after the write succeeded, so a failed save announces no change. Deaths are named
  // as well because death records show the bay by its number.
  emitDataChanged(['morgue-bays', 'deaths'], bayId ? 'update' : 'create');
}

interface MorgueBaysManagementProps {
  /** From the register beside which the bays stand. */
  from: LoadedState<MorgueBayRecord[]>;
  onClose: () => void;
}

/** The bays themselves: their numbers, and which of them can be used. */
export function MorgueBaysManagement({ from, onClose }: MorgueBaysManagementProps) {
  const [state, setState] = useState('all');
  const [search, setSearch] = useState('');
  // Undefined means no form, {} the form for a new bay, and { bay } the form for editing that one.
  const [form, setForm] = useState<{ bay?: MorgueBayRecord }>();
  const all = from.data;
  // Stays undefined until the list is there, so tiles and tabs do not claim 0 bays while loading.
  const count = (status: string) => all?.filter(bay => bay.status === status).length;
  // Decides the wording of an empty table: nothing matches, or nothing has been set up yet. Spaces
  // alone are no search.
  const isFiltered = state !== 'all' || search.trim() !== '';
  const typed = search.trim().toLowerCase();
  // Status and text must both match, the text in any one of number, label or notes. An empty
  // search matches each bay, since every string includes ''. With the filter on occupied and "a1"
  // typed, bay "A12" shows only while it is occupied.
  const shown = (all ?? []).filter(
    ({ status, bayNumber, label, notes }) =>
      (state === 'all' || status === state) &&
      [bayNumber, label, notes].some(text => text.toLowerCase().includes(typed)),
  );
  // The counts come from the whole list and ignore the search, so typing shortens the table but
  // leaves the numbers on the tabs as they are.
  const tab = (value: string, label: string) => ({ value, label, count: count(value) });
  return (
    <Dialog title="Morgue Bays Management" size={860} onClose={onClose}>
      <StatTiles
        flat
        tiles={[
          { label: 'Total Morgue Bays', value: all?.length },
          { label: 'Available Bays', value: count('available') },
          { label: 'Occupied Bays', value: count('occupied') },
          { label: 'Under Maintenance', value: count('maintenance') },
        ]}
      />
      <Toolbar
        right={
          <Button leftSection={<IconPlus size={16} />} onClick={() => setForm({})}>
            Add Morgue Bay
          </Button>
        }
      >
        <SearchBox value={search} onChange={setSearch} placeholder="Search bay number, label..." />
        <ViewTabs
          label="Status"
          value={state}
          onChange={setState}
          options={[
            { value: 'all', label: 'All', count: all?.length },
            tab('available', 'Available'),
            tab('occupied', 'Occupied'),
            tab('maintenance', 'Maintenance'),
          ]}
        />
      </Toolbar>
      <Loaded from={from} failed="The morgue bays could not be loaded.">
        {() =>
          shown.length === 0 ? (
            <EmptyState
              size="small"
              title={isFiltered ? 'No Matching Morgue Bays' : 'No Morgue Bays Configured'}
              description={
                isFiltered
                  ? 'Try adjusting your search query or status filter.'
                  : "Get started by adding your facility's morgue bays using the '+ Add Morgue Bay' button above."
              }
            />
          ) : (
            <DataTable
              label="Morgue bays"
              rows={shown}
              columns={columns}
              pageSize={10}
              next={bay => ({ label: 'Edit', onClick: () => setForm({ bay }) })}
            />
          )
        }
      </Loaded>
      {form && (
        <MorgueBayForm
          key={form.bay?._id}
          bay={form.bay}
          onSave={(payload, bayId) => saveMorgueBay(all ?? [], payload, bayId)}
          onBack={() => setForm(undefined)}
        />
      )}
    </Dialog>
  );
}
