import { getUserRoleGroups } from '#core/access/accessControl';
import { Dialog } from '#ui/dialogs/Dialog';
import type { PreviousUpload } from '../services/previousUploadsService';

// Summaries from abroad belong to the referrals: their import there takes the place of this file.

export const isFhirSummaryDocument = ({ mimeType }: Pick<PreviousUpload, 'mimeType'>): boolean =>
  mimeType === 'application/fhir+json';

export function canReviewOverseasSummary(user: Parameters<typeof getUserRoleGroups>[0]): boolean {
  const groups = getUserRoleGroups(user);
  return groups.has('doctor') || groups.has('nurse');
}

interface OverseasSummaryImportDialogProps {
  patientId: string;
  /** An uploaded summary to review; none for a new one. */
  documentId?: string;
  onClose: () => void;
  onChanged: () => void;
}

export const OverseasSummaryImportDialog = ({ onClose }: OverseasSummaryImportDialogProps) => (
  <Dialog title="Records from overseas" onClose={onClose}>
    Bringing in summaries from overseas is not available yet. A letter can be uploaded as a file.
  </Dialog>
);
