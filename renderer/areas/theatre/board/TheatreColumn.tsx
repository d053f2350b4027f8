/*
 * Draws one theatre of the board: its status, the case that runs now, a hint when there is little
 * to show, and the rows of the day. The present moment comes in from the parent as a number, and
 * lateness, progress and the time since the first cut are worked out from it on each render. Hours
 * are shown in the roster's zone. The only state kept here is whether the finished cases are
 * unfolded.
 */
import { UnstyledButton } from '@mantine/core';
import { IconAlertTriangle, IconChevronDown } from '@tabler/icons-react';
import { memo, useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { counted } from '#core/display/counts';
import { facilityClock } from '#core/display/facilityTime';
import { lengthText } from '#core/display/lengths';
import { SteadyList } from '#ui/table/SteadyList';
import type { TheatreBooking } from '../services/theatreBooking';
import type { TheatreBoardEntry } from '../services/theatreRecords';
import { blockerTexts, expectedEnd, lateness } from '../shared/caseRules';
import { EmergencyMark, NotAlone, OpenCounts, OperationName } from '../shared/Operation';
import { BOARD_STATUSES, BOOKING_STATES } from '../vocabulary';
import { otherDay, partsOfDay } from './boardRules';

/**
 * In milliseconds, as are the times it is reckoned with.
 */
const MINUTE = 60_000;

interface OfCase {
  of: TheatreBooking;
  now: number;
  onOpen: (booking: TheatreBooking) => void;
}

/**
 * The case now in the theatre. When it is late, the text of its lateness takes the place of the
 * expected end.
 */
function Running({ of, now, onOpen }: OfCase) {
  const zone = useRosterZone();
  const end = expectedEnd(of);
  const over = lateness(of, now);
  const length = (of.durationMinutes ?? 0) * MINUTE;
  // The share of planned time that is gone, counted back from the expected end: with 60 minutes
  // planned and 15 left it is 100 - 25 = 75. The limits hold it within the bar when a case
  // overruns, and without an end or a length it is 0.
  const gone = end && length ? Math.min(100, Math.max(0, 100 - ((end - now) / length) * 100)) : 0;
  // A time that is missing or can't be read gives NaN, and the test for more than 0 below then
  // hides the line.
  const cut = Date.parse(of.incisionTime);
  return (
    <UnstyledButton className="td-now" data-over={over ? true : undefined} onClick={() => onOpen(of)}>
      <strong>
        <OperationName of={of.procedureNameSnapshot || '--'} />
      </strong>
      <span>
        {of.isEmergency && <EmergencyMark />}
        {of.patientNameSnapshot || '--'}
      </span>
      <NotAlone of={of} />
      <OpenCounts of={of} />
      <small>{of.surgeonNameSnapshot || '--'}</small>
      <span className="td-bar" aria-hidden="true">
        <i style={{ width: `${gone}%` }} />
      </span>
      <span className="td-ends">
        <small>Started {facilityClock(of.actualStartTime || of.scheduledStart, zone)}</small>
        <b>{over ?? `Expected End ${facilityClock(end, zone).replace(' ', '\u00a0')}`}</b>
      </span>
      {cut > 0 && <small>Knife-to-skin {lengthText((now - cut) / MINUTE)} ago</small>}
    </UnstyledButton>
  );
}

/**
 * One row of the list. Lateness takes the place of the status, and the day is added only where
 * otherDay gives one. Blocker texts serve as keys, so they must differ within a case.
 */
const BoardCaseRow = ({ of, now, onOpen }: OfCase) => {
  const late = lateness(of, now);
  const zone = useRosterZone();
  const day = otherDay(of.scheduledStart, zone);
  return (
    <UnstyledButton className="td-case" data-late={late ? true : undefined} onClick={() => onOpen(of)}>
      <span className="td-at">
        <b>{facilityClock(of.scheduledStart, zone)}</b>
        {day && <small>{day}</small>}
        <small>{late ?? BOOKING_STATES.label(of.status)}</small>
      </span>
      <strong>
        {of.isEmergency && <EmergencyMark />}
        {of.patientNameSnapshot || '--'}
      </strong>
      <NotAlone of={of} />
      <OperationName of={of.procedureNameSnapshot || '--'} />
      {blockerTexts(of).map(text => (
        <span key={text} className="td-blocked" title={`Blocked: ${text}`}>
          <IconAlertTriangle size={13} aria-hidden />
          {text}
        </span>
      ))}
    </UnstyledButton>
  );
};

/**
 * The order matters: a running case silences every hint, and turnover or closing is told before an
 * empty list. An empty text means that no hint is drawn.
 */
function hintOf({ status, currentBooking, cases }: TheatreBoardEntry): string {
  if (currentBooking) return '';
  if (status === 'maintenance') return 'Turnover — cleaning between cases';
  if (status === 'closed') return 'Theatre closed';
  return cases.length === 0 ? 'No cases scheduled today' : '';
}

interface TheatreColumnProps {
  theatre: TheatreBoardEntry;
  now: number;
  /**
   * Should stay the same function between renders: a new one makes the memoised column draw again
   * even if nothing else has changed.
   */
  onOpen: (booking: TheatreBooking) => void;
}

/** One theatre: what runs in it, and its list of today with what is over folded away. */
export const TheatreColumn = memo(function TheatreColumn({ theatre, now, onOpen }: TheatreColumnProps) {
  // Each column has its own, so unfolding one theatre leaves the others as they are.
  const [showsDone, setShowsDone] = useState(false);
  const { currentBooking, cases } = theatre;
  // With 2 done, 3 open and nothing running the heading counts 5 cases; while one runs it says
  // "Upcoming" and counts the 3. Unfolded, the finished ones stand before the open ones.
  const { done, open } = partsOfDay(cases);
  // A status the board does not know is shown as idle. The hint below still reads the status as it
  // came.
  const status = BOARD_STATUSES.has(theatre.status) ? theatre.status : 'idle';
  const hint = hintOf(theatre);
  return (
    <section className="td-theatre" aria-label={theatre.theatreName}>
      <header>
        <h3>{theatre.theatreName}</h3>
        <BOARD_STATUSES.Badge of={status} />
      </header>
      {currentBooking && <Running of={currentBooking} now={now} onOpen={onOpen} />}
      {hint && <p className="td-hint">{hint}</p>}
      {cases.length > 0 && (
        <h4>
          {currentBooking ? 'Upcoming' : "Today's list"} ·{' '}
          {counted(currentBooking ? open.length : cases.length, 'case')}
          {done.length > 0 && (
            <UnstyledButton
              className="td-done"
              aria-expanded={showsDone}
              onClick={() => setShowsDone(!showsDone)}
            >
              {done.length} done <IconChevronDown size={12} aria-hidden />
            </UnstyledButton>
          )}
        </h4>
      )}
      <SteadyList as="div">
        {[...(showsDone ? done : []), ...open].map(each => (
          <BoardCaseRow key={each._id} of={each} now={now} onOpen={onOpen} />
        ))}
      </SteadyList>
    </section>
  );
});
