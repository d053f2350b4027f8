import { Button, Modal, Text } from '@mantine/core';
import { IconExternalLink, IconFileText, IconPrinter, IconZoomIn } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { desktopBridge, openExternalLink } from '#core/bridge/bridge';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { printSheets } from '#ui/files/print';
import { useFileAddress } from '#ui/files/useFileAddress';
import { Awaited, screen } from '#ui/shell/screen';
import { type Attachment, attachmentName, attachmentSource, magnify } from './attachmentRules';
import { MagnifiedImage } from './MagnifiedImage';
import { pictureSheet } from './sheets';
import { type StoredDocument, useStoredDocument } from './useStoredDocument';
import { ViewerFrame } from './ViewerFrame';

const PdfPages = screen(async () => (await import('./PdfPages')).default);

interface DocumentViewerModalProps {
  attachment: Attachment | null | undefined;
  onClose: () => void;
}

/** Opens a stored file over the page. Mount it to open it. */
export function DocumentViewerModal({ attachment, onClose }: DocumentViewerModalProps) {
  const source = attachmentSource(attachment);
  const name = attachmentName(attachment);
  return (
    <ViewerFrame name={name} size={1080} onClose={onClose}>
      <Viewer key={source} source={source} name={name} onClose={onClose} />
    </ViewerFrame>
  );
}

async function printDocument({ phase, blob, address }: StoredDocument, name: string): Promise<void> {
  if (!blob) return;
  if (phase === 'image') {
    const picture = URL.createObjectURL(blob);
    const sheet = await pictureSheet(picture).finally(() => URL.revokeObjectURL(picture));
    await printSheets([sheet], { title: name });
    return;
  }
  try {
    const { pdfSheets } = await import('./pdfEngine');
    const { sheets, landscape } = await pdfSheets(new Uint8Array(await blob.arrayBuffer()));
    await printSheets(sheets, { title: name, landscape });
  } catch {
    openExternalLink(address);
  }
}

async function saveDocument({ base64, address }: StoredDocument, name: string): Promise<void> {
  const system = desktopBridge()?.system;
  if (!base64 || typeof system?.saveDocument !== 'function') return openExternalLink(address);
  const answer = await system.saveDocument({ base64, defaultFilename: name });
  if (!answer.success && !answer.canceled) throw new Error(answer.error || 'The file could not be saved.');
}

interface ViewerProps {
  source: string;
  name: string;
  onClose: () => void;
}

function Viewer({ source, name, onClose }: ViewerProps) {
  const loaded = useStoredDocument(source, name, onClose);
  const [unreadable, setUnreadable] = useState<string>();
  const file: StoredDocument = unreadable ? { ...loaded, phase: 'error', reason: unreadable } : loaded;
  const { phase, address, base64 } = file;
  const [magnifier, setMagnifier] = useState(false);
  const [magnification, setMagnification] = useState(2.5);
  const [zoom, setZoom] = useState(1);
  const print = useAction(printDocument);
  const save = useAction(saveDocument);

  const problem = print.error || save.error;
  useEffect(() => {
    if (problem) Toast.error(problem);
  }, [problem]);

  return (
    <>
      <header className="viewer-head">
        <IconFileText size={20} aria-hidden="true" />
        <Text component="h2" fw={600} truncate flex={1} title={name}>
          {name}
        </Text>
        {phase === 'image' && (
          <>
            <Button
              variant={magnifier ? 'light' : 'default'}
              aria-pressed={magnifier}
              leftSection={<IconZoomIn size={16} />}
              title="Magnifier — hover over the image to enlarge"
              onClick={() => setMagnifier(!magnifier)}
            >
              Magnifier
            </Button>
            {magnifier && (
              <Steps
                shown={`${magnification}×`}
                less="Less magnification"
                more="More magnification"
                onStep={direction => setMagnification(magnify(magnification, direction))}
              />
            )}
          </>
        )}
        {phase === 'pdf' && (
          <Steps
            shown={`${zoom * 100}%`}
            less="Smaller"
            more="Larger"
            onStep={direction => setZoom(Math.min(3, Math.max(0.5, zoom + direction * 0.25)))}
          />
        )}
        {(phase === 'image' || phase === 'pdf') && (
          <Button
            variant="default"
            title="Print"
            leftSection={<IconPrinter size={16} />}
            loading={print.busy}
            onClick={() => print.run(file, name)}
          >
            Print
          </Button>
        )}
        <Button
          variant="default"
          title="Open in browser"
          leftSection={<IconExternalLink size={16} />}
          disabled={!address}
          onClick={() => openExternalLink(address)}
        >
          Browser
        </Button>
        <Button disabled={!base64} loading={save.busy} onClick={() => save.run(file, name)}>
          Download
        </Button>
        <Modal.CloseButton aria-label="Close" />
      </header>
      <ViewerBody
        file={file}
        name={name}
        zoom={zoom}
        magnification={magnifier ? magnification : undefined}
        onUnreadable={setUnreadable}
        onDownload={() => save.run(file, name)}
      />
    </>
  );
}

interface ViewerBodyProps {
  file: StoredDocument;
  name: string;
  zoom: number;
  /** While the magnifier is in use. */
  magnification?: number;
  onUnreadable: (reason: string) => void;
  onDownload: () => void;
}

/** The picture or the pages, or why there are none and what can be done instead. */
function ViewerBody({ file, name, zoom, magnification, onUnreadable, onDownload }: ViewerBodyProps) {
  const { phase, address, blob, reason } = file;
  const picture = useFileAddress(phase === 'image' ? blob : undefined);
  return (
    <div className="viewer-body">
      {phase === 'loading' && <p role="status">Loading document…</p>}
      {picture && (
        <MagnifiedImage
          key={magnification === undefined ? 'whole' : 'magnified'}
          src={picture}
          name={name}
          magnification={magnification}
        />
      )}
      {phase === 'pdf' && blob && (
        <Awaited fallback={<p role="status">Loading document…</p>}>
          <PdfPages
            blob={blob}
            name={name}
            zoom={zoom}
            onFailed={error => onUnreadable(apiErrorMessage(error, 'Failed to load document'))}
          />
        </Awaited>
      )}
      {phase === 'unsupported' && (
        <div className="viewer-note">
          <p>This file type can’t be previewed here.</p>
          <Button variant="subtle" onClick={onDownload}>
            Download to view
          </Button>
        </div>
      )}
      {phase === 'error' && (
        <div className="viewer-note" role="alert">
          <p>{reason || 'Unable to open this document.'}</p>
          {address && (
            <Button variant="subtle" onClick={() => openExternalLink(address)}>
              Open in browser instead
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

interface StepsProps {
  shown: string;
  less: string;
  more: string;
  onStep: (direction: -1 | 1) => void;
}

function Steps({ shown, less, more, onStep }: StepsProps) {
  return (
    <Button.Group>
      <Button variant="default" px="sm" title={less} aria-label={less} onClick={() => onStep(-1)}>
        −
      </Button>
      <Button.GroupSection variant="default" miw={60} aria-live="polite">
        {shown}
      </Button.GroupSection>
      <Button variant="default" px="sm" title={more} aria-label={more} onClick={() => onStep(1)}>
        +
      </Button>
    </Button.Group>
  );
}
