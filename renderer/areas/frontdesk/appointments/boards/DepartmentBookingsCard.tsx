/*
 * Draws the departments as bars, one page at a time. The card hands Loaded a view for each state
 * of the request; once there are rows, Bars works out their shares and pages them.
 */
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { ShortPager } from '#ui/table/ShortPager';
import { usePageOf } from '#ui/table/usePageOf';
import { BoardSkeleton } from './BoardSkeleton';
import { bookingShares, type DepartmentBookings } from './boardRules';

interface DepartmentBookingsCardProps {
  from: LoadedState<DepartmentBookings[]>;
  size: number;
}

/** How much is booked where, in the range that the page shows. */
export function DepartmentBookingsCard({ from, size }: DepartmentBookingsCardProps) {
  return (
    <PageCard title="Department bookings" flush>
      <Loaded
        from={from}
        skeleton={<BoardSkeleton size={size} />}
        failed="The department bookings could not be loaded."
        empty={<EmptyState size="small" title="No departments found" />}
      >
        {rows => <Bars rows={rows} size={size} />}
      </Loaded>
    </PageCard>
  );
}

function Bars({ rows, size }: { rows: DepartmentBookings[]; size: number }) {
  // Taken over all rows before paging, so that bars on different pages can be compared: counts of
  // 8 and 4 give 1 and 0.5, drawn 100% and 50% wide.
  const shares = bookingShares(rows);
  // The share is joined to its row here, because the index of a row on a later page no longer
  // matches its index in shares.
  const { shown, ...pager } = usePageOf(
    rows.map((row, index) => ({ ...row, share: shares[index] ?? 0 })),
    size,
  );
  // The pager stays where it is on a last page that is not full.
  const blanks = rows.length > size ? size - shown.length : 0;
  // With 7 rows and a size of 5, the second page has 2 rows and 3 blanks; a list that fits on one
  // page gets none.
  return (
    <>
      {shown.map(({ departmentId, name, count = 0, share }) => (
        <div key={departmentId ?? name} className="ap-board-row ap-department">
          <b>{name}</b>
          <small>{count} booked</small>
          <i style={{ width: `${share * 100}%` }} />
        </div>
      ))}
      {Array.from({ length: blanks }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: empty rows have no identity
        <div key={index} className="ap-board-row ap-department" aria-hidden />
      ))}
      <ShortPager {...pager} />
    </>
  );
}
