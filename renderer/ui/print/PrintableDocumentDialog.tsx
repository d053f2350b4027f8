import { Button } from '@mantine/core';
import { useElementSize } from '@mantine/hooks';
import { IconDownload, IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { ActionError } from '../data/ActionError';
import { useAction } from '../data/useAction';
import { Dialog } from '../dialogs/Dialog';
import { Toast } from '../feedback/Toast';
import { pdfOfHtml } from '../files/pdf';
import { printHtml } from '../files/print';
import { saveFile } from '../files/saveFile';

interface PrintableDocumentDialogProps {
  /** "Birth Certificate Preview". */
  title: string;
  /** A complete page, such as `buildPrintableDocumentHtml` makes. */
  html: string;
  fileName: string;
  closeLabel?: string;
  onClose: () => void;
}

/** A4 in pixels, as a browser lays it out. */
const SHEET = { width: 793.7, height: 1122.5 };

/** A certificate, card or bill as it will lie on paper, to print or keep. Mount it to open it. */
export function PrintableDocumentDialog(props: PrintableDocumentDialogProps) {
  const { title, html, fileName, closeLabel, onClose } = props;
  const { ref, width } = useElementSize();
  const [height, setHeight] = useState(SHEET.height);
  const scale = width > 0 ? Math.min(1, width / SHEET.width) : 1;
  const output = useAction(
    async (how: 'print' | 'save') =>
      how === 'print'
        ? printHtml(html, { title: fileName })
        : saveFile({
            name: fileName,
            content: await pdfOfHtml(html, { margin: 0 }),
            onSaved: place => Toast.success(`Document saved to: ${place}`),
          }),
    { failed: 'The document could not be printed or saved.' },
  );
  return (
    <Dialog
      title={title}
      size={860}
      closeLabel={closeLabel}
      onClose={onClose}
      foot={
        <>
          <ActionError of={output} w="100%" mb={0} />
          <Button
            variant="default"
            leftSection={<IconPrinter size={16} />}
            disabled={output.busy}
            onClick={() => output.run('print')}
          >
            Print
          </Button>
          <Button
            leftSection={<IconDownload size={16} />}
            disabled={output.busy}
            onClick={() => output.run('save')}
            data-autofocus
          >
            {output.running?.[0] === 'save' ? 'Downloading...' : 'Download PDF'}
          </Button>
        </>
      }
    >
      <div ref={ref}>
        <div
          style={{
            width: SHEET.width * scale,
            height: height * scale,
            margin: '0 auto',
            overflow: 'hidden',
            border: '1px solid var(--velto-line)',
          }}
        >
          <iframe
            title={title}
            // Its scripts never run; this page only measures it.
            sandbox="allow-same-origin"
            srcDoc={html}
            onLoad={event =>
              setHeight(event.currentTarget.contentDocument?.documentElement.scrollHeight ?? SHEET.height)
            }
            style={{
              width: '210mm',
              height,
              border: 0,
              transform: `scale(${scale})`,
              transformOrigin: 'top left',
            }}
          />
        </div>
      </div>
    </Dialog>
  );
}
