/*
 * Lists stored files as links with a line of details beneath each name, and opens the chosen one
 * in a viewer over the page. The chosen file is the only state: a click sets it, closing the
 * viewer clears it. Details that come out empty are filtered away before joining, so no stray
 * commas appear.
 */
import { Anchor } from '@mantine/core';
import { useState } from 'react';
import { formatOpsDay } from '#core/display/facilityTime';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import type { StoredFile } from '../services/maintenanceRecords';
import { formatMaintenanceMoney } from '../services/maintenanceWords';
import './files.css';

interface FileListProps {
  files: readonly StoredFile[];
  zone?: string;
  currency?: string;
  empty?: string;
}

/** Stored files; the host fetches them, as pages may not. */
export function FileList({ files, zone, currency, empty = 'No files.' }: FileListProps) {
  // Holds the file itself and not its position, so a list that changes meanwhile does not swap the
  // document on view.
  const [open, setOpen] = useState<StoredFile>();
  // This return has to stay below useState, since hooks must run in the same order on each render.
  if (files.length === 0) return <p className="mt-quiet">{empty}</p>;
  return (
    <>
      <ul className="mt-files">
        {files.map(file => (
          <li key={file.key}>
            <Anchor component="button" type="button" size="sm" onClick={() => setOpen(file)}>
              {file.name}
            </Anchor>
            <small>
              {[
                file.kind,
                formatMaintenanceMoney(file.amount, currency),
                file.byName,
                formatOpsDay(file.at, zone),
              ]
                .filter(Boolean)
                .join(', ')}
            </small>
          </li>
        ))}
      </ul>
      {open && <DocumentViewerModal attachment={open} onClose={() => setOpen(undefined)} />}
    </>
  );
}
