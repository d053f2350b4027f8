/*
 * Fills the whole screen with a read-only board of theatres that renews its data and turns its
 * pages without anybody touching it. TheatreWallBoard loads the status board, lets wallPage cut it
 * into pages, and draws a card per theatre, which shows either the running case or what the
 * theatre waits for. Three timers work side by side: one renders every second for the clocks, one
 * turns the page, and the loader fetches again at its own interval. Patients appear by their
 * initials only, and a line at the top tells when the data may be old.
 */
import { Button, Loader } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { counted } from '#core/display/counts';
import { facilityClock } from '#core/display/facilityTime';
import { byServers, serverNow } from '#core/http/serverTime';
import { timeNow } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { useLayer } from '#ui/dialogs/useLayer';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBoardEntry } from '../services/theatreRecords';
import { expectedEnd } from '../shared/caseRules';
import { EmergencyMark, OperationName } from '../shared/Operation';
import { BOARD_STATUSES } from '../vocabulary';
import { elapsedText, initialsOf, staleText, wallClock, wallPage } from './boardRules';
import './wall.css';

/**
 * Used twice: as the time between two loads and as the time that a page stands. Changing it
 * changes both.
 */
const TURN_MS = 15_000;
/**
 * Needs a theatre with a current booking, which the card checks before it chooses this part; the
 * assertion on the next line relies on that.
 */
function Running({ theatre, now }: { theatre: TheatreBoardEntry; now: number }) {
  const booking = theatre.currentBooking!;
  const { incisionTime, actualStartTime } = booking;
  const zone = useRosterZone();
  // Counts from the incision, or from the start of the case while there is no incision time, and
  // the label below tests the same field so that the two agree. With an incision at 13:15 and now
  // at 14:30 it reads "1h 15m". A time that cannot be parsed gives an empty text, and the whole
  // line is left out.
  const elapsed = elapsedText(incisionTime || actualStartTime, now);
  return (
    <>
      <strong>
        {booking.isEmergency && <EmergencyMark />}
        <OperationName of={booking.procedureNameSnapshot} />
      </strong>
      <dl>
        <dt>Patient</dt>
        <dd>{initialsOf(booking.patientNameSnapshot)}</dd>
        <dt>Surgeon</dt>
        <dd>{booking.surgeonNameSnapshot || '--'}</dd>
        <dt>Expected End</dt>
        <dd>{facilityClock(expectedEnd(booking), zone)}</dd>
      </dl>
      {elapsed && (
        <p className="tw-elapsed">
          <b>{elapsed}</b> {incisionTime ? 'Since incision' : 'Since start'}
        </p>
      )}
    </>
  );
}

/**
 * What a theatre without a current booking shows. Turnover and closure are tested first, so they
 * hide the next case even where one is listed.
 */
function Waiting({ theatre }: { theatre: TheatreBoardEntry }) {
  const zone = useRosterZone();
  if (theatre.status === 'maintenance') return <p>Turnover — cleaning between cases</p>;
  if (theatre.status === 'closed') return <p>Theatre closed</p>;
  // Takes the first match in the order in which the cases arrive; nothing is sorted here, so the
  // list has to come in order of time for this to be the next one.
  const next = theatre.cases.find(({ status }) => ['scheduled', 'confirmed'].includes(status));
  if (!next) return <p>No cases scheduled today</p>;
  return (
    <>
      <strong>Next Case</strong>
      <dl>
        <dt>Time</dt>
        <dd>{facilityClock(next.scheduledStart, zone)}</dd>
        <dt>Procedure</dt>
        <dd>
          <OperationName of={next.procedureNameSnapshot || '--'} />
        </dd>
        <dt>Surgeon</dt>
        <dd>{next.surgeonNameSnapshot || '--'}</dd>
      </dl>
    </>
  );
}

/**
 * One theatre on the wall. The booking itself, not the status, decides between the running case
 * and the waiting text.
 */
function WallBoardTheatreCard({ theatre, now }: { theatre: TheatreBoardEntry; now: number }) {
  // Counts the same two statuses from which the waiting part picks its next case, so that next
  // case is included. Cases in another status, such as completed or cancelled ones, are not.
  const left = theatre.cases.filter(({ status }) => ['scheduled', 'confirmed'].includes(status)).length;
  // The badge gets only statuses that its vocabulary knows; another one is shown as idle. The
  // waiting part still reads the status as it came.
  const status = BOARD_STATUSES.has(theatre.status) ? theatre.status : 'idle';
  return (
    <article className="tw-card" data-running={theatre.currentBooking ? true : undefined}>
      <header>
        <h3>{theatre.theatreName}</h3>
        <BOARD_STATUSES.Badge of={status} />
      </header>
      {theatre.currentBooking ? <Running theatre={theatre} now={now} /> : <Waiting theatre={theatre} />}
      {left > 0 && <footer>{counted(left, 'remaining case')} today</footer>}
    </article>
  );
}

/** The theatres on a screen that hangs in their corridor: large, without names, and never silently old. */
export function TheatreWallBoard({ onExit }: { onExit: () => void }) {
  const layer = useLayer(onExit);
  const zone = useRosterZone();
  const root = useRef<HTMLDivElement>(null);
  // Setting this each second is also what renders the component again, and with it the clock in
  // the bar and the time given to the cards, which are read afresh during rendering.
  const [now, setNow] = useState(() => timeNow().getTime());
  const [page, setPage] = useState(0);
  // Works by polling alone, without the live channel that useBoard listens to. The remembered name
  // is the same as the one used there, so keep the two alike.
  const board = useLoaded({
    load: signal => operatingTheatresService.getStatusBoard(signal),
    every: TURN_MS,
    remember: 'theatre board',
  });
  // Runs once on mount. The root has a tabIndex of -1, so it can take the focus from code without
  // becoming a stop for the Tab key.
  useEffect(() => {
    root.current?.focus();
    const clock = setInterval(() => setNow(timeNow().getTime()), 1000);
    return () => clearInterval(clock);
  }, []);
  const theatres = board.data?.theatres ?? [];
  // The page in use is shown.page, not the state: when theatres go away and the state points past
  // the end, wallPage falls back to page 0. The dots therefore mark shown.page.
  const shown = wallPage(theatres, page);
  const { pages } = shown;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page stands its whole time
  useEffect(() => {
    // A single page needs no timer.
    if (pages < 2) return;
    // The effect runs again whenever the page changes, so a click on a dot starts a full interval
    // for the page chosen. The remainder leads from the last page to the first: with 3 pages, 2
    // becomes 0. The list of theatres is no dependency, because the empty fallback is a new array
    // in each render and would restart the timer every second.
    const turn = setInterval(() => setPage(at => (at + 1) % pages), TURN_MS);
    return () => clearInterval(turn);
  }, [pages, page]);
  // A remembered copy or a failed load gets its age written out even below the minute that
  // staleText otherwise allows.
  const old = staleText(
    board.loadedAt && byServers(board.loadedAt),
    board.fromCache || Boolean(board.error),
    now,
  );
  // Drawn directly under the body, so that the layout of the page that opened it cannot clip or
  // confine it.
  return createPortal(
    <div {...layer}>
      <div
        className="tw-wall"
        role="dialog"
        aria-modal="true"
        aria-label="Theatre Control Tower"
        tabIndex={-1}
        ref={root}
      >
        {old && (
          <p className="tw-stale" role="alert">
            {old}
          </p>
        )}
        <header className="tw-bar">
          <h1>Theatre Control Tower</h1>
          <time>{wallClock(serverNow(), zone)}</time>
          <Button variant="default" leftSection={<IconX size={16} />} onClick={onExit}>
            Exit Wall Board
          </Button>
        </header>
        {board.loading && (
          <p className="tw-note">
            <Loader size="sm" /> Loading theatre status...
          </p>
        )}
        {board.error !== null && !board.data && !board.loading && (
          <p className="tw-note" role="alert">
            The theatre status could not be loaded. The board tries again by itself.
          </p>
        )}
        {board.data && theatres.length === 0 && (
          <p className="tw-note">
            <b>No Operating Theatres Configured</b>
            <br />
            Add operating theatres to see live status on this board.
          </p>
        )}
        <div key={shown.page} className="tw-page">
          {shown.sections.map(([name, own]) => (
            <section key={name} aria-label={name} style={{ '--theatres': own.length } as CSSProperties}>
              <h2>{name}</h2>
              <div>
                {own.map(theatre => (
                  <WallBoardTheatreCard
                    key={theatre.theatreId}
                    theatre={theatre}
                    now={serverNow().getTime()}
                  />
                ))}
              </div>
            </section>
          ))}
        </div>
        {pages > 1 && (
          <nav className="tw-dots" aria-label="Pages">
            {Array.from({ length: pages }, (_, at) => at).map(at => (
              <button
                key={at}
                type="button"
                aria-label={`Page ${at + 1}`}
                aria-current={at === shown.page || undefined}
                onClick={() => setPage(at)}
              />
            ))}
          </nav>
        )}
      </div>
    </div>,
    document.body,
  );
}
