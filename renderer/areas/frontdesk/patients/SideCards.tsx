/*
 * Two cards for the side of the patients page. The watchlist loads its own data, page by page, and
 * keeps it fresh without regard to the filters of the main list; a click on a patient goes to the
 * parent through onOpen. The departments card loads nothing: it draws the state that the parent
 * passes in.
 */
import { useState } from 'react';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { CutText } from '#ui/page/CutText';
import { PageCard } from '#ui/page/PageCard';
import { patientName } from '#ui/people/patientFacts';
import { ShortPager } from '#ui/table/ShortPager';
import { loadWatchlist, WATCHLIST_PAGE } from './directory';
import type { DepartmentCount } from './directoryFigures';
import { patientFacts } from './patientRowRules';

/**
 * In milliseconds, so 45 seconds between two loads of the watchlist.
 */
const EVERY = 45_000;

/** The critical patients of the whole hospital, whoever is chosen in the list. */
export function WatchlistCard({ onOpen }: { onOpen: (row: DirectoryRow) => void }) {
  // This page number belongs to the card alone and is independent of the page of the main list.
  const [page, setPage] = useState(1);
  // The page is part of the view, so turning it asks for other data. Between the timed loads,
  // changes to patients or encounters also concern this list, as either may alter who is critical.
  const watchlist = useLoaded({
    view: [page],
    // The signal is passed on so that a load which is no longer wanted can be cancelled.
    load: signal => loadWatchlist(page, signal),
    changes: ['patients', 'encounters'],
    every: EVERY,
  });
  // The answer is an object and not a list, so emptiness is judged by its total. Place and
  // diagnosis are joined after dropping whichever is missing, which leaves no stray dash.
  return (
    <PageCard title="Critical watchlist" count={watchlist.data?.total} flush>
      <Loaded
        from={watchlist}
        failed="The critical patients could not be loaded."
        isEmpty={({ total }) => total === 0}
        empty={<EmptyState size="small" title="No critical patients" />}
      >
        {({ rows, pages, total }) => (
          <>
            {rows.map(row => (
              <button type="button" key={row._id} className="pt-watched" onClick={() => onOpen(row)}>
                <span>{patientName(row)}</span>
                {row.alertReason && <span className="pt-reason">{row.alertReason}</span>}
                <small>{patientFacts(row)}</small>
                <small>{[row.place, row.primaryDiagnosis].filter(Boolean).join(' — ')}</small>
              </button>
            ))}
            <ShortPager page={Math.min(page, pages)} size={WATCHLIST_PAGE} total={total} onPage={setPage} />
          </>
        )}
      </Loaded>
    </PageCard>
  );
}

/** Where the patients of now are. */
export function DepartmentsCard({ from }: { from: LoadedState<DepartmentCount[]> }) {
  // The bar's width comes from share, which is relative to the fullest department: 0.5 becomes
  // 50%, and the fullest fills the line. It is not a share of all patients.
  return (
    <PageCard title="Patients by department" flush>
      <Loaded
        from={from}
        failed="The patients of the departments could not be loaded."
        empty={<EmptyState size="small" title="No departments found" />}
      >
        {rows => (
          <ul className="pt-departments">
            {rows.map(({ id, name, count, share }) => (
              <li key={id}>
                <CutText>{name}</CutText>
                <b>{count.toLocaleString('en')}</b>
                <i style={{ width: `${share * 100}%` }} />
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </PageCard>
  );
}
