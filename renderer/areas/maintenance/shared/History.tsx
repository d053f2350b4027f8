import type { HistoryItem } from '../services/maintenanceRecords';
import { formatMaintenanceWhen } from './times';
import '../maintenance.css';

interface ActivityListProps {
  items: readonly HistoryItem[];
  zone?: string;
  /** The record comes from a copy, which may be that of a list: that has no history. */
  isCopy?: boolean;
}

/** What happened to a record, the latest first. */
export function ActivityList({ items, zone, isCopy }: ActivityListProps) {
  if (items.length === 0)
    return <p className="mt-quiet">{isCopy ? 'Shown once there is a connection.' : 'Nothing yet.'}</p>;
  return (
    <ul className="mt-history">
      {items.map(({ at, summary }) => (
        <li key={`${at} ${summary}`}>
          {formatMaintenanceWhen(at, zone)} <span>{summary}</span>
        </li>
      ))}
    </ul>
  );
}
