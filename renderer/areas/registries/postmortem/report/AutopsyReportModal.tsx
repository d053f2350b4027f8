/*
 * Runs the dialog in which an autopsy report is viewed, issued, regenerated and saved as a PDF.
 * The report on screen is either the loaded one or the one just issued here, and a new document
 * number sets off the preparation of its photos. Those are turned into data URLs first, because
 * the PDF is made from the very element that is on screen. Issuing always passes through a
 * question, and afterwards other views are told that the cases have changed.
 */
import { Alert, Button, Text } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { desktopBridge } from '#core/bridge/bridge';
import { emitDataChanged } from '#core/events/dataChanged';
import { dataUrlOf } from '#core/files/dataUrl';
import { storageService } from '#core/files/storageService';
import { today } from '#core/kit/dates';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { savePdf } from '#ui/files/pdf';
import { type AutopsyReport, collectPostmortemImages } from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import { AutopsyReportDocument, type PreparedPhotos } from './AutopsyReportDocument';

interface AutopsyReportModalProps {
  postmortemId: string;
  /** "generate" for a case without a report: it is issued once somebody has agreed. */
  mode?: 'view' | 'generate';
  /**
   * Brings up the Regenerate button, which opens the question and issues nothing by itself.
   */
  canRegenerate?: boolean;
  onClose: () => void;
}

/** The picture itself: an address runs out, and a paper has to keep what it shows. */
async function toImageDataUrl(address: string | undefined): Promise<string | undefined> {
  // Nothing to fetch: a missing address goes back as it came, and a data URL already holds its
  // picture.
  if (!address || address.startsWith('data:')) return address;
  // The desktop bridge is tried first. Without a bridge, or when its call is rejected, the answer
  // is undefined and the plain fetch below takes over.
  const answer = await desktopBridge()
    ?.system?.fetchDocument?.(address)
    .catch(() => undefined);
  if (answer?.ok && answer.base64)
    return `data:${answer.contentType || 'image/jpeg'};base64,${answer.base64}`;
  try {
    const response = await fetch(address);
    // The inner await keeps a failure while reading the blob within this try; a bare promise would
    // escape the catch.
    return response.ok ? await dataUrlOf(await response.blob()) : undefined;
  } catch {
    return undefined;
  }
}

async function preparePhotos({ content }: AutopsyReport): Promise<PreparedPhotos> {
  // The same picture may be listed in several places, but is fetched once.
  const keys = [...new Set(collectPostmortemImages(content).map(({ key }) => key))];
  if (keys.length === 0) return {};
  const addresses = await storageService.getSignedUrls(keys);
  // All pictures load side by side. Each result carries its key, and a failed fetch ends as
  // undefined rather than a rejection, so one lost picture doesn't cost the others.
  const found = await Promise.all(
    keys.map(async key => [key, await toImageDataUrl(addresses[key])] as const),
  );
  // Failed pictures are left out of the map, and the document prints its notice in their place.
  return Object.fromEntries(found.filter((each): each is [string, string] => each[1] !== undefined));
}

/** Shows the numbered report of a case, issues it, and saves it as a paper. */
export function AutopsyReportModal(props: AutopsyReportModalProps) {
  const { postmortemId, mode = 'view', canRegenerate = false, onClose } = props;
  // Set by issuing in this dialog; from then on it takes precedence over the loaded report.
  const [issued, setIssued] = useState<AutopsyReport>();
  // Whether the question is open. It starts open in "generate" mode, where it is all the dialog
  // shows until a report exists.
  const [asks, setAsks] = useState(mode === 'generate');
  const sheet = useRef<HTMLDivElement>(null);
  // In "generate" mode nothing is loaded, as the case has no report to ask for yet.
  const loaded = useLoaded({
    choice: [postmortemId],
    when: mode === 'view',
    load: signal => postmortemService.getReport(postmortemId, signal),
  });
  // The number that was issued last is the one that counts, whatever the load still answers.
  const report = issued ?? loaded.data;
  // Tied to the document number, so a regenerated report has its own photos prepared.
  const photos = useLoaded({
    choice: [report?.documentNumber],
    when: report !== undefined,
    // The condition above holds this back until there is a report, which is what permits the "!".
    load: () => preparePhotos(report!),
  });
  // Serves the first issue and a regeneration alike; the question's wording is all that differs.
  const issue = useAction(() => postmortemService.generateReport(postmortemId), {
    done: ({ documentNumber }) => `Autopsy report ${documentNumber} issued.`,
    failed: 'Could not regenerate the report.',
    // The new report is shown from the answer itself, without another load. The event reaches
    // whoever listens for "postmortems", among them the badge counts, which then count again.
    onDone: made => {
      setIssued(made);
      setAsks(false);
      emitDataChanged('postmortems', 'update');
    },
  });
  const save = useAction(
    async () => {
      if (!report || !sheet.current) return;
      // A report without a number is saved under the id of its case, so the file name still tells
      // which one it is.
      const number = report.documentNumber || postmortemId;
      await savePdf(`Autopsy_Report-${number}-${today()}.pdf`, sheet.current, { title: 'Autopsy Report' });
    },
    { done: false, failed: 'Could not create the PDF. Please try again.' },
  );
  // Either action locks the buttons and marks the dialog as busy, so a report isn't replaced while
  // its PDF is being made.
  const isWorking = issue.busy || save.busy;
  // Holds back the download, as a PDF made now would say "Photo unavailable" for pictures that are
  // still on their way.
  const isPreparing = photos.loading;
  return (
    <Dialog
      title="Autopsy report"
      sub={report && `Report no. ${report.documentNumber || '—'}`}
      size={900}
      busy={isWorking}
      onClose={onClose}
      foot={
        <>
          {canRegenerate && report && !asks && (
            <Button variant="default" mr="auto" disabled={isWorking} onClick={() => setAsks(true)}>
              Regenerate
            </Button>
          )}
          {report && (
            <Button
              leftSection={<IconDownload size={16} />}
              disabled={isWorking || isPreparing}
              onClick={() => save.run()}
            >
              {isWorking ? 'Working…' : isPreparing ? 'Preparing photos…' : 'Download PDF'}
            </Button>
          )}
        </>
      }
    >
      <ActionErrors of={[issue, save]} />
      {asks && (
        <Alert color="orange" mb="md">
          <Text size="sm" mb="sm">
            {report
              ? `Regenerating voids report ${report.documentNumber} and issues a new number with the case as it is now.`
              : 'The report gets a number of its own and shows the case as it is now. A later one voids it.'}
          </Text>
          <Button size="xs" mr="xs" loading={issue.busy} onClick={() => issue.run()}>
            {report ? 'Regenerate' : 'Issue report'}
          </Button>
          <Button
            size="xs"
            variant="default"
            disabled={issue.busy}
            onClick={() => (report ? setAsks(false) : onClose())}
          >
            {report ? 'Keep current' : 'Not yet'}
          </Button>
        </Alert>
      )}
      {report ? (
        <AutopsyReportDocument ref={sheet} report={report} photos={photos.data ?? {}} />
      ) : (
        mode === 'view' && (
          <Loaded from={loaded} failed="Could not load the report.">
            {() => null}
          </Loaded>
        )
      )}
    </Dialog>
  );
}
