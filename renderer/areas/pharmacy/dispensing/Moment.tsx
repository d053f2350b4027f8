import { formatDay, formatTime } from '#core/kit/dates';
import './dispensing.css';

/** The time below its day: with both in one line the names don't fit beside them. */
export const Moment = ({ of: moment }: { of: string }) => (
  <>
    {formatDay(moment, 'short', '—')}
    {moment && <small className="dq-time">{formatTime(moment)}</small>}
  </>
);
