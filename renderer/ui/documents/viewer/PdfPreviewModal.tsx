import { Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { PdfCanvasViewer } from './PdfCanvasViewer';
import { usePrintPdf } from './usePrintPdf';

/** What a server's refusal to make a report means to whoever asked for it. */
export async function madeByServer(making: Promise<Blob>, failed = 'Could not make the PDF.'): Promise<Blob> {
  try {
    return await making;
  } catch (error) {
    if (statusOf(error) === 403) throw new Error('You do not have access to this report.');
    throw new Error(apiErrorMessage(error, failed));
  }
}

interface PdfPreviewModalProps {
  title: string;
  /** As it is saved; the title where there is none. */
  fileName?: string;
  /** Asks the server, which makes it now. */
  load: () => Promise<Blob>;
  onClose: () => void;
}

/** A paper that the server makes: to look at, to print, to save. Mount it to open it. */
export function PdfPreviewModal({ title, fileName = `${title}.pdf`, load, onClose }: PdfPreviewModalProps) {
  const file = useLoaded({ load: () => madeByServer(load()) });
  const [print, printing] = usePrintPdf();
  const { data } = file;
  const save = useAction(async () => data && saveFile({ name: fileName, content: data }), { done: false });
  return (
    <Dialog
      title={title}
      size={960}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          <SaveFileButton of={save} disabled={!data}>
            Save PDF
          </SaveFileButton>
          <Button
            leftSection={<IconPrinter size={16} />}
            disabled={!data || printing}
            onClick={() => data && print(data, title)}
          >
            {printing ? 'Preparing...' : 'Print'}
          </Button>
        </>
      }
    >
      <ActionError of={save} />
      <Loaded
        from={file}
        failed="This paper could not be made."
        skeleton={<p role="status">Preparing the PDF...</p>}
      >
        {blob => <PdfCanvasViewer blob={blob} title={title} height="66vh" />}
      </Loaded>
    </Dialog>
  );
}
