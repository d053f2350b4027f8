/*
 * Shows the theatres as count tiles, a filter bar and a table, and deletes a theatre once the user
 * has confirmed. The loaded list and the filters belong to the caller: a change in the bar goes
 * out through onFilter and the matching rows come back as shown, while the tiles count the
 * complete list. The filter test and its starting values are exported so that the narrowing can be
 * done outside the component. Adding and editing are handed to callbacks; deleting runs here and
 * names the list as what to reload.
 */
import { Select } from '@mantine/core';
import { useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreRecord } from '../services/theatreRecords';
import { THEATRE_CATEGORIES, THEATRE_STATUSES } from '../vocabulary';

/**
 * A rate of 0 counts as not set, like a missing one, and gives "--". A rate of 450 without a
 * currency gives "WST 450.00/hr".
 */
const rateText = ({ hourlyRate, currency }: TheatreRecord): string =>
  hourlyRate ? `${currency || 'WST'} ${hourlyRate.toFixed(2)}/hr` : '--';

/**
 * Kept outside the component, so the table gets the same array on each render.
 */
const columns: Column<TheatreRecord>[] = [
  { id: 'name', title: 'Theatre', value: row => row.name || 'Unnamed Theatre' },
  badgeColumn('category', 'Category', row => row.category, THEATRE_CATEGORIES),
  {
    id: 'minutes',
    title: 'Daily available minutes',
    // A real 0 stays "0 min", since ?? replaces null and undefined alone; an unknown value reads
    // "-- min".
    value: row => `${row.dailyAvailableMinutes ?? '--'} min`,
  },
  { id: 'buffer', title: 'Maintenance buffer', value: row => `${row.bufferMinutes ?? 30} min` },
  { id: 'rate', title: 'Hourly rate', value: rateText },
  badgeColumn('status', 'Status', row => row.status, THEATRE_STATUSES),
];

interface TheatreRegisterProps {
  theatres: LoadedState<TheatreRecord[]>;
  /**
   * The rows after filtering. They decide whether the table is empty, while theatres.data decides
   * which of the two empty texts is shown.
   */
  shown: readonly TheatreRecord[];
  filters: TheatreFilters;
  /**
   * Receives just the field that changed, so the receiver has to merge it into the filters it
   * holds.
   */
  onFilter: (changes: Partial<TheatreFilters>) => void;
  canManage: boolean;
  onAdd: () => void;
  onEdit: (theatre: TheatreRecord) => void;
}

/**
 * Category and status use the word "all" for no restriction; search holds the text as typed, and
 * trimming is left to fits.
 */
interface TheatreFilters {
  search: string;
  category: string;
  status: string;
}
export const ALL_THEATRES: TheatreFilters = { search: '', category: 'all', status: 'all' };

/**
 * All three conditions must hold. The search ignores case and outer spaces, so " main " finds
 * "Main Theatre", and a blank search matches each name because every string includes the empty
 * one.
 */
export const fits = (theatre: TheatreRecord, { search, category, status }: TheatreFilters): boolean =>
  theatre.name.toLowerCase().includes(search.trim().toLowerCase()) &&
  (category === 'all' || theatre.category === category) &&
  (status === 'all' || theatre.status === status);

/** The theatres of the facility, with what they cost and how long they are open. */
export function TheatreRegister(props: TheatreRegisterProps) {
  const { theatres, shown, filters, onFilter, canManage, onAdd, onEdit } = props;
  // Id of the theatre whose deletion is being asked about or carried out; its Delete entry is
  // disabled for that time. One id is enough for one question at a time.
  const [removing, setRemoving] = useState<string>();
  const prompt = usePrompt();
  const remove = useAction(
    // Somebody else was faster: it is gone, as it should be.
    ({ _id }: TheatreRecord) =>
      operatingTheatresService.deleteTheatre(_id).catch(error => {
        // Swallowing the 404 lets the action end as a success, with its message and reload. Other
        // errors are thrown again, else useAction would report a failed deletion as done.
        if (statusOf(error) !== 404) throw error;
      }),
    { done: 'Theatre removed.', failed: 'Failed to remove theatre.', reload: theatres },
  );
  // The id is set before the question opens and cleared after the deletion has ended, so the same
  // row can't be asked about twice in between.
  const askToRemove = async (theatre: TheatreRecord) => {
    setRemoving(theatre._id);
    const yes = await prompt.confirm({
      title: `Delete ${theatre.name || 'this theatre'}?`,
      message:
        'It disappears from the board and can’t be booked any more. What was done in it stays in the records.',
      confirmLabel: 'Delete theatre',
      danger: true,
    });
    // Awaited so that the entry stays disabled while the request runs; without it the next line
    // would free the row at once.
    if (yes) await remove.run(theatre);
    setRemoving(undefined);
  };
  // Without a status the whole list is counted. Before there is data the result is undefined while
  // loading and null once loading has ended without any; an empty list is data and gives 0.
  const count = (status?: string) =>
    theatres.data
      ? theatres.data.filter(each => !status || each.status === status).length
      : theatres.loading
        ? undefined
        : null;
  return (
    <>
      <StatTiles
        flat
        tiles={[
          { label: 'Total Theatres', value: count() },
          { label: 'Active', value: count('active') },
          { label: 'Maintenance', value: count('maintenance') },
          { label: 'Closed', value: count('closed') },
        ]}
      />
      <ActionError of={remove} />
      <PageCard flush>
        <Toolbar>
          <SearchBox
            value={filters.search}
            onChange={search => onFilter({ search })}
            placeholder="Search theatres..."
          />
          <Select
            aria-label="Category"
            w={170}
            data={[{ value: 'all', label: 'All Categories' }, ...THEATRE_CATEGORIES.options]}
            allowDeselect={false}
            value={filters.category}
            onChange={category => onFilter({ category: category ?? 'all' })}
          />
          <ViewTabs
            label="Status"
            options={[{ value: 'all', label: 'All' }, ...THEATRE_STATUSES.options]}
            value={filters.status}
            onChange={status => onFilter({ status })}
          />
        </Toolbar>
        <Loaded
          from={theatres}
          failed="Failed to load operating theatres."
          isEmpty={() => shown.length === 0}
          empty={
            <EmptyState
              size="small"
              title="No Theatres Found"
              description={
                theatres.data?.length
                  ? 'No theatres match your search.'
                  : 'No operating theatres configured yet.'
              }
              action={canManage ? { label: 'Add Theatre', onClick: onAdd } : undefined}
            />
          }
        >
          {() => (
            <DataTable
              name="theatres"
              label="Theatres"
              rows={shown}
              columns={columns}
              onOpen={canManage ? onEdit : undefined}
              openLabel="Edit"
              actions={theatre =>
                canManage
                  ? [
                      {
                        label: 'Delete',
                        danger: true,
                        disabled: removing === theatre._id,
                        onClick: () => void askToRemove(theatre),
                      },
                    ]
                  : []
              }
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
