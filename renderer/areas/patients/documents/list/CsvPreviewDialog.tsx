/*
 * Shows the table read from one listed document in a dialog. The list entry supplies the title and
 * the id, and the CSV text is fetched by that id and parsed before CsvPreviewTable gets the rows.
 * Loaded stands between the two and covers failed and empty results.
 */
import { Button } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { fileNameOf } from '#ui/documents/assigned/assignedDocumentRules';
import { documentOcrService } from '../../services/documentOcrService';
import { CsvPreviewTable } from './CsvPreviewTable';
import { type DocumentListEntry, readCsv } from './documentListRules';

interface CsvPreviewDialogProps {
  document: DocumentListEntry;
  onClose: () => void;
}

/**
 * Inside this component document is the list entry and hides the browser's global of that name.
 */
export function CsvPreviewDialog({ document, onClose }: CsvPreviewDialogProps) {
  const table = useLoaded({
    choice: [document.id],
    // A document without CSV content is parsed as empty text instead of failing.
    load: async () => readCsv((await documentOcrService.getById(document.id)).csvContent ?? ''),
  });
  return (
    <Dialog
      title={fileNameOf(document)}
      size={1080}
      onClose={onClose}
      foot={
        <Button variant="default" data-autofocus onClick={onClose}>
          Close
        </Button>
      }
    >
      <div className="du-preview">
        <Loaded
          from={table}
          failed="The document could not be opened."
          empty={
            document.reviewStatus
              ? 'This document is about a patient and has no table. It opens under “Ready for review”, and later in the patient’s record.'
              : 'No table was read from this document.'
          }
        >
          {rows => <CsvPreviewTable rows={rows} />}
        </Loaded>
      </div>
    </Dialog>
  );
}
