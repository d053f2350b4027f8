/*
 * Loads a visit's report as a PDF, shows its pages, and prints or saves the same file. `Report`
 * holds the state: the loaded file, whether the viewer could read it, and the last message.
 * Printing and saving both take the ready report and resolve to a message, empty when there is
 * nothing to say. `Report` is keyed by the visit, so another visit starts with fresh state.
 */
import { Button, Modal, Text } from '@mantine/core';
import { IconDownload, IconFileText, IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { desktopBridge } from '#core/bridge/bridge';
import { apiErrorMessage } from '#core/kit/errors';
import { Awaited, screen } from '#ui/shell/screen';
import { useAction } from '../../data/useAction';
import { useLoaded } from '../../data/useLoaded';
import { ViewerFrame } from '../../documents/viewer/ViewerFrame';
import { printSheets } from '../../files/print';
import { download } from '../../files/saveFile';
import { base64Of, fetchVisitSummary, type VisitSummary } from './visitSummary';

/**
 * Imported on demand, so the PDF viewer's code is fetched apart from the dialog; `Awaited` shows
 * the waiting text meanwhile.
 */
const PdfPages = screen(async () => (await import('../../documents/viewer/PdfPages')).default);

interface VisitSummaryReportDialogProps {
  visitId: string;
  title?: string;
  onClose: () => void;
}

/** Shows the server's report of a visit, to read, print or keep. Mount it to open it. */
export function VisitSummaryReportDialog(props: VisitSummaryReportDialogProps) {
  const { visitId, title = 'Visit summary', onClose } = props;
  return (
    <ViewerFrame name={title} size={1000} onClose={onClose}>
      <Report key={visitId} visitId={visitId} title={title} />
    </ViewerFrame>
  );
}

/**
 * Failures come back as text and are not thrown, so the caller can show whatever it gets.
 */
async function printReport({ pdf }: VisitSummary, title: string): Promise<string> {
  try {
    // Inside the `try`, so that an engine that fails to load gives the same advice as a failed
    // print.
    const { pdfSheets } = await import('../../documents/viewer/pdfEngine');
    const { sheets, landscape } = await pdfSheets(new Uint8Array(await pdf.arrayBuffer()));
    await printSheets(sheets, { title, landscape });
    return '';
  } catch {
    return 'Could not open the print dialog. Download the report and print it instead.';
  }
}

async function saveReport({ pdf, fileName }: VisitSummary): Promise<string> {
  const system = desktopBridge()?.system;
  // Without the desktop bridge, as in a plain browser, the file goes out as an ordinary download,
  // and no path is known to report.
  if (typeof system?.saveDocument !== 'function') {
    download(pdf, fileName);
    return '';
  }
  const failed = 'Could not save the report. Please try again.';
  try {
    const answer = await system.saveDocument({ base64: await base64Of(pdf), defaultFilename: fileName });
    if (answer.success) return `Saved to ${answer.filePath}`;
    // Closing the save dialog is a choice and not an error, so it leaves no message.
    return answer.canceled ? '' : failed;
  } catch {
    return failed;
  }
}

function Report({ visitId, title }: { visitId: string; title: string }) {
  const loaded = useLoaded({ choice: [visitId], load: signal => fetchVisitSummary(visitId, signal) });
  // Set by the viewer when a file has arrived but cannot be drawn; the loader itself counts that
  // as a success.
  const [unreadable, setUnreadable] = useState(false);
  const [status, setStatus] = useState('');
  // An unreadable file is treated as no report: the viewer is taken away, both buttons are
  // disabled and the error with its retry appears.
  const report = unreadable ? undefined : loaded.data;
  // After an unreadable file, a retry is a refresh and not a first load. Counting it here shows
  // the waiting text in place of the old error.
  const busyLoading = loaded.loading || (unreadable && loaded.refreshing);
  const output = useAction(async (make: (ready: VisitSummary) => Promise<string>) => {
    // An empty result also clears the message of an earlier action.
    if (report) setStatus(await make(report));
  });
  // Shared by both buttons, so neither can start while the other is at work.
  const buttons = { variant: 'default', disabled: !report || output.busy };

  return (
    <>
      <header className="viewer-head">
        <IconFileText size={20} aria-hidden="true" />
        <Text component="h2" fw={600} truncate flex={1} title={title}>
          {title}
        </Text>
        <Button
          {...buttons}
          title="Print"
          leftSection={<IconPrinter size={16} />}
          onClick={() => output.run(ready => printReport(ready, title))}
        >
          Print
        </Button>
        <Button {...buttons} leftSection={<IconDownload size={16} />} onClick={() => output.run(saveReport)}>
          Download
        </Button>
        <Modal.CloseButton aria-label="Close" />
      </header>
      {status && (
        <Text role="status" size="sm" px="md" py="xs" className="viewer-status">
          {status}
        </Text>
      )}
      <div className="viewer-body">
        {busyLoading && <p role="status">Preparing the visit summary…</p>}
        {report && (
          <Awaited fallback={<p role="status">Preparing the visit summary…</p>}>
            <PdfPages blob={report.pdf} name={title} zoom={1} onFailed={() => setUnreadable(true)} />
          </Awaited>
        )}
        {!busyLoading && !report && (
          <div className="viewer-note" role="alert">
            <p>{unreadable ? 'The report could not be read.' : apiErrorMessage(loaded.error)}</p>
            <Button
              variant="subtle"
              onClick={() => {
                // A message such as "Saved to …" belongs to the report before the retry.
                setStatus('');
                // The mark is lifted only after the reload is through. Lifted earlier, it would
                // bring the old file back into the viewer, which would fail on it again.
                void loaded.reload().then(() => setUnreadable(false));
              }}
            >
              Try again
            </Button>
          </div>
        )}
      </div>
    </>
  );
}
