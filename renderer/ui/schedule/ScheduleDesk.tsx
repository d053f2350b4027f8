import type { ReactNode } from 'react';
import { LoadFailed, Oldness } from '../data/Loaded';
import type { LoadedState } from '../data/useLoaded';
import { PageCard } from '../page/PageCard';
import { Schedule, ScheduleBar, type ScheduleProps } from './Schedule';
import type { ScheduleEntry } from './scheduleRules';
import './schedule-desk.css';

interface ScheduleDeskProps<Entry extends ScheduleEntry> extends ScheduleProps<Entry> {
  /** What the entries come from: days that could not be loaded never look free. */
  from: LoadedState<unknown>;
  /** Cards beside the days: the month at a glance, what is on today. */
  side: ReactNode;
}

/** A calendar that fills a page: the days in full, with the way to others above them. */
export function ScheduleDesk<Entry extends ScheduleEntry>(props: ScheduleDeskProps<Entry>) {
  const { from, side, empty, ...schedule } = props;
  const { view, day, onView, onDay, firstWeekday } = schedule;
  return (
    <div className="sc-desk">
      <div className="sc-desk-side">{side}</div>
      <PageCard flush>
        <div className="sc-desk-bar">
          <ScheduleBar view={view} day={day} onView={onView} onDay={onDay} firstWeekday={firstWeekday} />
        </div>
        {from.error && !from.data ? (
          <LoadFailed
            error={from.error}
            what="The calendar could not be loaded."
            onRetry={from.reload}
            busy={from.refreshing}
          />
        ) : (
          <>
            <Oldness from={from} />
            <div aria-busy={from.loading || undefined} className="sc-desk-body">
              <Schedule {...schedule} empty={from.data ? empty : ' '} />
            </div>
          </>
        )}
      </PageCard>
    </div>
  );
}
