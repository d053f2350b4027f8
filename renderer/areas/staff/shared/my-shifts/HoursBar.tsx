import type { ReactNode } from 'react';
import { formatHours } from './shiftRules';
import './my-shifts.css';

interface HoursBarProps {
  worked: number | undefined;
  /** How much of the rostered time that is, in per cent. */
  share: number;
  /** Behind the hours: what was rostered. */
  children?: ReactNode;
}

/** Hours worked, with how much of the shift they are. */
export const HoursBar = ({ worked, share, children }: HoursBarProps) => (
  <span className={worked === undefined ? 'mys-quiet' : undefined}>
    {formatHours(worked)}
    {children}
    {worked !== undefined && (
      <span className="mys-bar" aria-hidden>
        <i style={{ width: `${share}%` }} />
      </span>
    )}
  </span>
);
