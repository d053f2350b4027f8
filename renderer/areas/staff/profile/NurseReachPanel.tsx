/*
 * Lists the patients whom a nurse reached by taking over their care or by emergency access, as the
 * activity log has them. Two log queries are merged and turned into entries by reachesOf, each
 * entry with a kind. The tabs choose one kind, the search narrows it further, and the counts on
 * the tabs come from the unfiltered entries. Because the log is read only up to a limit, the
 * result carries isPart, which changes the heading and the text for an empty list.
 */
import { useState } from 'react';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { formatDateTime } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Row, Rows } from '#ui/page/Rows';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { REACH_KINDS, type ReachKind, reachesOf } from './reach';

/**
 * Applies to each of the two queries, so at most 100 events are merged.
 */
const READ = 50;
/**
 * These sentences claim that there is nothing at all, so they are shown only when the log was read
 * whole and no search text is typed.
 */
const NONE: Record<ReachKind, string> = {
  take_over: 'She has not taken over anyone outside her list',
  break_glass: 'She has not used emergency access',
};

async function load(userId: string, signal: AbortSignal) {
  // The results are taken apart by position, so the order of the two queries must match the names
  // on the left. If either query fails, Promise.all rejects and the panel reports a failure
  // instead of showing half of the record.
  const [team, breakglass] = await Promise.all(
    [{ resource: 'Care Team' }, { action: 'breakglass_view' }].map(query =>
      activityLogService.getAll({ userId, ...query, limit: READ }, signal),
    ),
  );
  // A query that returns 50 rows marks the result as partial however few reaches are among them:
  // if 4 remain, the heading reads 4 among the latest 50.
  const events = [...team!.rows, ...breakglass!.rows];
  // Most of a full page may be ordinary care: older reaches may stand behind it.
  return { entries: reachesOf(events), isPart: team!.rows.length >= READ || breakglass!.rows.length >= READ };
}

/** Patients whom a nurse reached although they were not hers. */
export function NurseReachPanel({ userId, nurseName }: { userId: string; nurseName: string }) {
  const [kind, setKind] = useState<ReachKind>('take_over');
  const [search, setSearch] = useState('');
  // An empty userId makes the condition false, so the log is not asked about nobody in particular.
  const reaches = useLoaded({ choice: [userId], when: userId !== '', load: signal => load(userId, signal) });
  const entries = reaches.data?.entries;
  // Gives undefined, not 0, until the entries are there, so a tab does not claim an empty list too
  // early.
  const count = (of: string) => entries?.filter(each => each.kind === of).length;
  return (
    <section>
      <h3>
        Patients reached outside her list
        {entries && ` · ${entries.length}${reaches.data?.isPart ? ` among the latest ${READ}` : ''}`}
      </h3>
      <p>
        {`${nurseName || 'This nurse'} can reach any patient in the hospital by taking over their care or with emergency access. Every one is recorded here.`}
      </p>
      <Loaded
        from={reaches}
        failed="This could not be read just now — it is not a statement that there is nothing here."
      >
        {({ entries: all, isPart }) => {
          // The kind is applied before the search, so a match under the other tab stays hidden
          // until that tab is chosen. Joining turns a missing field into empty text, so an entry
          // without a reason can still be found by name or number.
          const shown = all
            .filter(each => each.kind === kind)
            .filter(({ name, mrn, reason }) => holdsTyped([name, mrn, reason].join(' '), search));
          return (
            <>
              <ViewTabs
                label="How she reached them"
                value={kind}
                onChange={setKind}
                options={(Object.keys(REACH_KINDS) as ReachKind[]).map(value => ({
                  value,
                  label: REACH_KINDS[value],
                  count: count(value),
                }))}
              />
              {all.length > 5 && (
                <SearchBox value={search} onChange={setSearch} placeholder="Search by patient or reason…" />
              )}
              {shown.length === 0 ? (
                <EmptyState
                  size="small"
                  title={search ? 'Nothing matches that' : isPart ? 'None among the latest 50' : NONE[kind]}
                />
              ) : (
                <Rows label="Patients reached" rows={shown} pageSize={5}>
                  {entry => (
                    <Row
                      key={entry._id}
                      title={entry.name || 'A patient'}
                      detail={
                        <>
                          {[entry.mrn, formatDateTime(entry.when)].filter(Boolean).join(' · ')}
                          <br />
                          {entry.reason || (kind === 'break_glass' ? 'No reason recorded' : 'No note given')}
                        </>
                      }
                      critical={kind === 'break_glass' && !entry.reason}
                    >
                      <Tag color={kind === 'break_glass' ? 'warning' : 'neutral'}>
                        {kind === 'break_glass' ? 'Emergency' : 'Took over'}
                      </Tag>
                    </Row>
                  )}
                </Rows>
              )}
            </>
          );
        }}
      </Loaded>
    </section>
  );
}
