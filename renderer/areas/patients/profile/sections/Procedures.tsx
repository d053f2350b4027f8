/*
 * Lists a patient's theatre bookings as cards and opens the operative report of one of them.
 * Procedures loads the bookings and remembers which one was opened; ProcedureCard only formats a
 * booking and calls back when its report is asked for. Times are shown in the zone given by the
 * roster clock hook.
 */
import { IconFileText } from '@tabler/icons-react';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { timesOf } from '#areas/theatre/services/theatreBooking';
import { formatClock, paddedDay } from '#core/display/dates';
import { wallTimeOf } from '#core/display/facilityTime';
import { asText, idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { OpenCounts } from '../../shared/cards/OpenCounts';
import { PatientView } from '../../shared/patientParts';
import { loadOperations } from '../../shared/record/recordReads';

/** "05 Mar 2026 · 02:30 PM" */
function startText(value: unknown, zone?: string): string {
  // Day and clock are both read from one wall time, so they cannot end up on different sides of
  // midnight. When no wall time comes out, the text is "N/A".
  const start = wallTimeOf(parseMoment(asText(value)), zone);
  return start ? `${paddedDay(start.day)} · ${formatClock(start.time)}` : 'N/A';
}

/**
 * People without a name are dropped before joining, so "A", "" and "B" give "A, B" without a stray
 * comma. Nobody at all gives an empty string, which makes the card leave out the whole row.
 */
const names = (people: TheatreBooking['nursingStaff']) =>
  people
    .map(person => person.name)
    .filter(Boolean)
    .join(', ');

/** One operation: when, where, by whom and how it went. */
export function ProcedureCard({ booking, onReport }: { booking: TheatreBooking; onReport: () => void }) {
  const zone = useRosterZone();
  const status = keyOf(booking.status);
  // Used for both the border and the tag. A status without a usual colour gets the warning colour;
  // with an empty status the tag is left out, but the border is still drawn.
  const color = usualColor(status) ?? 'warning';
  const { start, minutes } = timesOf(booking);
  // Parts that are missing are filtered out below, and so is a length of 0, which would otherwise
  // be printed as a bare number. A full line reads "05 Mar 2026 · 02:30 PM · Theatre 2 · 90 min".
  const details = [startText(start, zone), booking.theatreName, minutes && `${minutes} min`];
  // The labels also serve as React keys, so they must differ from one another. Rows with no name
  // are not rendered.
  const team: [string, string | undefined][] = [
    ['Surgeon: ', booking.surgeonNameSnapshot],
    ['Anesthetist: ', booking.anesthetistNameSnapshot],
    ['Assisting: ', names(booking.assistingSurgeons)],
    ['Nursing: ', names(booking.nursingStaff)],
  ];
  // The report link depends on reportPublishedAt alone, whatever the status says.
  return (
    <article className="pfp-procedure" style={{ borderLeftColor: `var(--mantine-color-${color}-6)` }}>
      <header>
        <div>
          <b>{booking.procedureNameSnapshot || 'Procedure'}</b>
          <p>{details.filter(Boolean).join(' · ')}</p>
        </div>
        <div className="pfp-procedure-state">
          {booking.reportPublishedAt && (
            <button type="button" className="pfp-link" onClick={onReport}>
              <IconFileText size={14} aria-hidden="true" /> View report
            </button>
          )}
          <OpenCounts of={booking} />
          {booking.outcome && <span>{inCapitals(booking.outcome)}</span>}
          {status && <Tag color={color}>{status.replaceAll('_', ' ').toUpperCase()}</Tag>}
        </div>
      </header>
      <dl>
        {team
          .filter(([, name]) => name)
          .map(([label, name]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{name}</dd>
            </div>
          ))}
      </dl>
    </article>
  );
}

/** The operations of a patient, those to come included. */
export function Procedures({ patientId }: { patientId: string }) {
  // Keeps the booking object itself and not its id, so an open report goes on showing the booking
  // as it was when clicked, even if the list is reloaded meanwhile.
  const [opened, setOpened] = useState<TheatreBooking>();
  const bookings = useLoaded({
    choice: [patientId],
    load: signal => loadOperations(patientId, signal),
    changes: ['theatreBookings'],
  });
  // The report view stands outside the loaded list, so it does not depend on the rows being
  // rendered. It is opened with publishing switched off.
  return (
    <PageCard title="Procedures" count={bookings.data?.length}>
      <Loaded from={bookings} failed="The procedures could not be loaded." empty="No procedures">
        {rows =>
          rows.map(booking => (
            <ProcedureCard key={idOf(booking)} booking={booking} onReport={() => setOpened(booking)} />
          ))
        }
      </Loaded>
      {opened && (
        <PatientView
          view="operativeReport"
          bookingId={idOf(opened)}
          booking={opened}
          canPublish={false}
          onPublished={() => void bookings.reload()}
          onClose={() => setOpened(undefined)}
        />
      )}
    </PageCard>
  );
}
