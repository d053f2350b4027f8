/*
 * Collects a reason for emergency access, sends it with the entry's id to the break-glass service
 * and hands the grant to the parent. A reason that is too short and an error from the service both
 * end up as the same alert inside the dialog. Closing is left to the parent through its two
 * callbacks.
 */
import { useState } from 'react';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { customFormsErrorText, customFormsService } from '../services/customFormsService';

interface DepartmentBreakGlassDialogProps {
  entryId: string;
  /** The department that keeps the entry to itself. */
  department?: string;
  onClose: () => void;
  onGranted: (grant: unknown) => void;
}

const FEWEST = 10;

/** Emergency access to an entry that a department keeps to itself. Mount it to open it. */
export function DepartmentBreakGlassDialog(props: DepartmentBreakGlassDialogProps) {
  const { entryId, department, onClose, onGranted } = props;
  const [problem, setProblem] = useState('');
  const open = async (reason = '') => {
    // Length is counted after trimming: "  urgent  " comes to 6 characters, below 10, so nothing
    // is sent and the dialog stays for another try.
    if (reason.trim().length < FEWEST) return setProblem(`Say why in at least ${FEWEST} characters.`);
    setProblem('');
    try {
      // The parent hears of a grant only once the call has succeeded; a rejected call skips it.
      onGranted(await customFormsService.breakGlass(entryId, reason.trim()));
    } catch (error) {
      setProblem(customFormsErrorText(error));
    }
  };
  return (
    <ConfirmModal
      title="Open a restricted entry"
      message={
        <>
          This entry is kept inside {department || 'its department'}. In an emergency you can read this
          patient's entries from that department for 60 minutes. Your reason is recorded and the department's
          leads are told.
          {problem && <span role="alert"> ⚠ {problem}</span>}
        </>
      }
      reasonLabel="Why do you need it now?"
      reasonPlaceholder="e.g. Unconscious in ED, need the recent treatment history"
      reasonRequired
      confirmLabel="Break the glass"
      danger
      onConfirm={open}
      onCancel={onClose}
    />
  );
}
