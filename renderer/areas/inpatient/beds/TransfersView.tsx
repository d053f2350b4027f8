/*
 * Lists transfers under tabs by status, with pending ones as the first choice. The loaded
 * transfers feed both the numbers on the tabs and the rows, and the chosen tab decides which rows
 * are drawn. Decisions are not handled here: the actions object supplies the props of each card
 * and the error shown above the list.
 */
import { Button } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useMinute } from '#ui/data/useMinute';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { TransferCard } from './TransferCard';
import { fitsFilter, pendingFirst, type TransferFilter } from './transferRules';
import type { BedsState } from './useBedsPage';
import type { TransferActions } from './useTransferActions';

/**
 * The order here is the order of the tabs. Each value is also what fitsFilter is asked with for
 * the count.
 */
const FILTERS: readonly { value: TransferFilter; label: string }[] = [
  { value: 'pending', label: 'Pending' },
  { value: 'all', label: 'All' },
  { value: 'approved', label: 'Approved' },
  { value: 'completed', label: 'Completed' },
  { value: 'rejected', label: 'Rejected' },
];

/**
 * Pending and all have their own explanation; the other filters share one pattern built from the
 * filter's name.
 */
function emptyTexts(filter: TransferFilter): { title: string; description: string } {
  if (filter === 'pending')
    return {
      title: 'No Pending Transfers',
      description:
        'No doctor-requested transfers are waiting for approval. Use "Direct Transfer" to move a patient between wards.',
    };
  if (filter === 'all')
    return {
      title: 'No Transfer History',
      description:
        'No transfers have been recorded yet. Transfers appear here when doctors request ward changes or admins move patients directly.',
    };
  // "approved" becomes "Approved", giving the title "No Approved Transfers". The filter values are
  // fixed, non-empty words, so the first letter exists.
  const word = filter[0]!.toUpperCase() + filter.slice(1);
  return { title: `No ${word} Transfers`, description: `No ${filter} transfers found.` };
}

interface TransfersViewProps {
  state: BedsState;
  actions: TransferActions;
  /**
   * Leaving it out removes the Direct Transfer button.
   */
  onDirectTransfer?: () => void;
}

/** Wishes for beds and what became of them. */
export function TransfersView({ state, actions, onDirectTransfer }: TransfersViewProps) {
  // Who waits longer becomes more urgent.
  useMinute();
  const [filter, setFilter] = useKept<TransferFilter>('beds transfers', 'pending');
  // Stays undefined until transfers have loaded, so a tab does not claim zero before anything is
  // known.
  const count = (value: TransferFilter) =>
    state.transfers.data?.filter(each => fitsFilter(each, value)).length;
  return (
    <PageCard
      title="Transfers"
      flush
      tools={
        <div className="bw-tools">
          <ViewTabs
            label="Transfers"
            value={filter}
            onChange={setFilter}
            options={FILTERS.map(each => ({ ...each, count: count(each.value) }))}
          />
          {onDirectTransfer && (
            <Button variant="default" onClick={onDirectTransfer}>
              Direct Transfer
            </Button>
          )}
        </div>
      }
    >
      <ActionError of={actions.error} />
      <Loaded from={state.transfers} failed="The transfers could not be loaded.">
        {transfers => {
          // Pending rows come from pendingFirst, whereas the number on that tab comes from
          // fitsFilter. Both have to agree on what counts as pending, or the tab shows a different
          // number than the list. The other filters keep the order in which the transfers were
          // loaded.
          const rows =
            filter === 'pending'
              ? pendingFirst(transfers)
              : transfers.filter(each => fitsFilter(each, filter));
          // Reached once loading has succeeded, so the empty text speaks of a list known to be
          // empty, not of a failed request.
          if (rows.length === 0)
            return <EmptyState type="departments" size="medium" {...emptyTexts(filter)} />;
          return (
            <SteadyList as="div">
              {rows.map(each => (
                <TransferCard key={each.id} {...actions.cardProps(each)} />
              ))}
            </SteadyList>
          );
        }}
      </Loaded>
    </PageCard>
  );
}
