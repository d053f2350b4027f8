import type { HistoryItem } from '../services/maintenanceRecords';
import { formatMaintenanceWhen } from './times';
import '../maintenance.css';

/** What happened to a record, the latest first. */
export function ActivityList({ items, zone }: { items: readonly HistoryItem[]; zone?: string }) {
  if (items.length === 0) return <p className="mt-quiet">Nothing yet.</p>;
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
