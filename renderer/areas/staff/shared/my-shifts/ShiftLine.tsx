import type { ReactNode } from 'react';
import { dateLabel } from './shiftRules';
import './my-shifts.css';

interface ShiftLineProps {
  day: string;
  /** "Night 22:00–06:00" */
  shift: string;
  /** Of its kind of shift, as in the calendar; without one there is no bar. */
  colour?: string;
  /** Who asks, what it means. */
  under?: ReactNode;
  marked?: boolean;
  onShowDay?: () => void;
  /** What can be done about it. */
  children?: ReactNode;
}

/** One shift of a short list: when, which, and what can be done about it. */
export function ShiftLine(props: ShiftLineProps) {
  const { day, shift, colour = 'transparent', under, marked, onShowDay, children } = props;
  const date = dateLabel(day);
  return (
    <li className="mys-line" data-marked={marked || undefined} style={{ borderLeftColor: colour }}>
      <span>
        {onShowDay ? (
          <button type="button" title="Show this day on the calendar" onClick={onShowDay}>
            {date}
          </button>
        ) : (
          <b>{date}</b>
        )}{' '}
        · <span className="mys-shift">{shift}</span>
        {under && <small>{under}</small>}
      </span>
      {children}
    </li>
  );
}
