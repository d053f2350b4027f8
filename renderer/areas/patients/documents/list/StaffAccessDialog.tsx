import { Button } from '@mantine/core';
import { isAdminUser } from '#core/access/accessControl';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { fileNameOf } from '#ui/documents/assigned/assignedDocumentRules';
import { documentOcrService } from '../../services/documentOcrService';
import type { DocumentListEntry } from './documentListRules';
import { StaffAccessPicker } from './StaffAccessPicker';
import { toStaffMember } from './staffAccessRules';

interface StaffAccessDialogProps {
  document: DocumentListEntry;
  user: StoredSessionUser;
  onChanged: () => void;
  onClose: () => void;
}

/** Decides which colleagues may open a document. */
export function StaffAccessDialog({ document, user, onChanged, onClose }: StaffAccessDialogProps) {
  const { id } = document;
  const staff = useLoaded({
    choice: [id],
    load: async () => {
      const [offered, assigned] = await Promise.all([
        documentOcrService.getAssignableStaff(id).then(staff => staff.map(toStaffMember)),
        documentOcrService.getAssignments(id).then(staff => staff.map(toStaffMember)),
      ]);
      const known = new Set(offered.map(member => member.id));
      // Some servers offer only those who have no access yet.
      const others = assigned.filter(member => !known.has(member.id));
      return { offered: [...offered, ...others], assigned: new Set(assigned.map(member => member.id)) };
    },
  });
  const toggle = useAction(
    (userId: string, hasAccess: boolean) =>
      hasAccess ? documentOcrService.revokeStaff(id, userId) : documentOcrService.assignStaff(id, [userId]),
    { reload: staff, onDone: onChanged, failed: 'The access could not be changed.' },
  );
  return (
    <Dialog
      title="Who may open this document"
      sub={fileNameOf(document)}
      size={720}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <ActionError of={toggle} />
      <Loaded from={staff} failed="The staff could not be loaded.">
        {({ offered, assigned }) => (
          <StaffAccessPicker
            staff={offered}
            assigned={assigned}
            showPrivileged={isAdminUser(user)}
            currentUserId={idOf(user)}
            savingId={toggle.running?.[0]}
            onToggle={toggle.run}
          />
        )}
      </Loaded>
    </Dialog>
  );
}
