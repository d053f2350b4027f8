import { useState } from 'react';
import { isRecord } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { documentOcrService } from '../services/documentOcrService';
import { toListEntry } from './list/documentListRules';
import { UploadedDocuments } from './list/UploadedDocuments';
import { ReviewQueueCard } from './queue/ReviewQueueCard';
import { useReviewQueue } from './queue/useReviewQueue';
import { DocumentReviewDialog } from './review/DocumentReviewDialog';
import { UploadCard } from './upload/UploadCard';
import { useDocumentUpload } from './upload/useDocumentUpload';
import './documents.css';

/** Paper on its way into the system: uploaded, read, reviewed and written into records. */
export function DocumentUploadPage(props: ScreenProps) {
  const { user } = props;
  const documents = useLoaded({
    load: async () => (await documentOcrService.getAll()).filter(isRecord).map(toListEntry),
  });
  const review = useReviewQueue(user);
  const refresh = () => {
    void documents.reload();
    void review.queue.reload();
  };
  const upload = useDocumentUpload(refresh);
  const [openedId, setOpenedId] = useState<string>();
  // Whoever is no longer the reviewer of an open document may only read on; a queue that is not known says nothing.
  const mayOnlyRead =
    review.queue.data?.some(item => item.documentId === openedId && item.permissions.canEdit) === false;

  return (
    <AdminDashboardShell {...props} activePage="documentUpload" breadcrumbItems={['Document Upload']}>
      <PageHeader title="Document Upload" />
      <div className="du-top">
        <UploadCard upload={upload} />
        <ReviewQueueCard {...review} onOpen={item => setOpenedId(item.documentId)} />
      </div>
      <UploadedDocuments user={user} documents={documents} />
      {openedId && (
        <DocumentReviewDialog
          key={openedId}
          documentId={openedId}
          readOnly={mayOnlyRead}
          onAssigned={refresh}
          onClose={() => {
            setOpenedId(undefined);
            void review.queue.reload();
          }}
        />
      )}
    </AdminDashboardShell>
  );
}
