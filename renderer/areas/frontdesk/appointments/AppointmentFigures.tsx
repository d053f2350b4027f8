/*
 * Turns one statistics answer into a row of six tiles. Every tile reads its number through `shown`
 * and its small line through `detail`, so loading and failure are handled in one place for the
 * whole row.
 */
import { StatTiles } from '#ui/page/StatTiles';
import type { AppointmentStatistics } from './statistics';
import type { Boards } from './useBoards';

interface AppointmentFiguresProps {
  from: Boards['figures'];
  /** Of the list, where the server counts no range. */
  total: number;
  /**
   * Names the chosen time where the answer brings no `rangeLabel` of its own.
   */
  label: string;
}

/** Keeps the tiles at their height. */
const BLANK = '\u00a0';

/** The figures of the chosen time. Those that could not be loaded are no zeros. */
export function AppointmentFigures({ from, total, label }: AppointmentFiguresProps) {
  const { data, error } = from;
  // Null stands for a failed load and undefined for one still running; an error wins even if data
  // is there. The comma after `Value` lets the parser read a type parameter and not a JSX tag.
  const shown = <Value,>(read: (figures: AppointmentStatistics) => Value) =>
    error ? null : data ? read(data) : undefined;
  // An empty text falls back to the blank as well, as on the waiting tile when `peakHours` is a
  // dash.
  const detail = (read: (figures: AppointmentStatistics) => string) =>
    (!error && data && read(data)) || BLANK;
  return (
    <StatTiles
      flat
      tiles={[
        {
          label: 'Appointments',
          value: shown(figures => figures.rangeAppointments ?? total),
          detail: detail(figures =>
            [figures.rangeLabel ?? label, figures.saved && 'saved figures'].filter(Boolean).join(' · '),
          ),
        },
        {
          label: 'Scheduled',
          value: shown(figures => figures.scheduled),
          detail: detail(figures => `${figures.confirmed} confirmed`),
        },
        {
          label: 'Checked in',
          value: shown(figures => figures.checkedIn),
          detail: detail(figures => `${figures.inProgress} in progress`),
        },
        {
          label: 'To be confirmed',
          value: shown(figures => figures.pendingConfirmation),
          detail: detail(() => 'Call-in bookings'),
          color: data?.pendingConfirmation ? 'warning' : undefined,
        },
        {
          label: 'Cancelled',
          value: shown(figures => figures.cancelledOrNoShow),
          detail: detail(() => 'With no-shows'),
        },
        {
          label: 'Average wait',
          value: shown(figures => figures.avgWaitTime),
          detail: detail(figures => (figures.peakHours === '—' ? '' : `Peak ${figures.peakHours}`)),
        },
      ]}
    />
  );
}
