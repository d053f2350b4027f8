import type { MaintenanceInspection } from '../services/maintenanceRecords';
import { FileList } from './FileList';

interface ReportedProps {
  of: NonNullable<MaintenanceInspection['request']>;
  zone?: string;
}

/** Who has seen the fault, and their pictures of it: whoever goes there knows whom to ask and what to bring. */
export function Reported({ of: { requestedByName, contact, attachments }, zone }: ReportedProps) {
  const who = [requestedByName, contact].filter(Boolean).join(', ');
  return (
    <div>
      {who && <p className="mt-quiet">Reported by {who}</p>}
      {attachments.length > 0 && <FileList files={attachments} zone={zone} />}
    </div>
  );
}
