/*
 * Fetches the audit events of the in-house service and of the portal side by side, merges them
 * into one list and hands that to the paged modal. Until there is data, a plain dialog of the same
 * title and size stands in and shows the loading state or the failure.
 */
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { imagingRequestsService } from '../../services/imagingRequestsService';
import { radiologyPortalService } from '../../services/radiologyPortalService';
import { auditEntries } from '../worklistRules';
import { RadiologyAuditLogModal } from './RadiologyAuditLogModal';

/**
 * The modal's subtitle spells out 30 days itself, so both have to change together.
 */
const DAYS = 30;

/** Loads what happened to both kinds of examinations; a log of which a part is missing would pass for all of it. */
export function AuditLog({ onClose }: { onClose: () => void }) {
  const [page, setPage] = useState(1);
  const log = useLoaded({
    load: async signal => {
      // If either request fails, the whole load fails.
      const [own, referred] = await Promise.all([
        imagingRequestsService.getAuditLog(DAYS, signal),
        radiologyPortalService.listPortalAuditEvents(DAYS, signal),
      ]);
      return auditEntries(own, referred);
    },
  });
  if (log.data)
    return <RadiologyAuditLogModal entries={log.data} page={page} onPageChange={setPage} onClose={onClose} />;
  return (
    <Dialog title="Audit Log" size={720} onClose={onClose}>
      <Loaded from={log} failed="The audit log could not be loaded.">
        {() => null}
      </Loaded>
    </Dialog>
  );
}
