/*
 * Finds a patient from the QR code on a Health ID card. The three scan views differ only in how
 * they get the text; each hands it to `resolve`, which extracts the token and asks the server for
 * the patient. A match replaces the scan views with HealthIdResult, and an error stays beneath
 * them for another try. The scanner closes itself before it passes a patient to its caller.
 * `isResolving` is shared with the views, so they can hold back while a lookup runs.
 */
import { Alert, Button, FileButton, Loader, Text, TextInput } from '@mantine/core';
import { IconId, IconUpload } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Dialog } from '#ui/dialogs/Dialog';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { Patient } from '../services/patient';
import { patientService } from '../services/patientService';
import { HealthIdResult, type ScannedPatient } from './HealthIdResult';
import { extractHealthIdToken } from './healthIdRules';
import { readQrFile } from './qrReader';
import { useQrCamera } from './useQrCamera';
import './health-id.css';

interface HealthIdScannerProps {
  /** Offers the record of whose card it is. */
  onOpenPatient?: (patient: ScannedPatient) => void;
  /** Takes the patient for what one is doing, in place of opening the record. */
  onUse?: (patient: Patient) => void;
  onAddedToFacility?: () => void;
  onClose: () => void;
}

type Mode = 'camera' | 'usb' | 'upload';

/**
 * The order here is the order of the tabs.
 */
const MODES: { value: Mode; label: string }[] = [
  { value: 'camera', label: 'Camera' },
  { value: 'usb', label: 'Handheld scanner' },
  { value: 'upload', label: 'Upload' },
];

/** Finds a patient by their Health ID card: held before the camera, scanned by hand, or as a file. */
export function HealthIdScanner(props: HealthIdScannerProps) {
  const { onOpenPatient, onUse, onAddedToFacility, onClose } = props;
  const [mode, setMode] = useState<Mode>('camera');
  const [result, setResult] = useState<Patient>();
  const [error, setError] = useState('');
  const [isResolving, setIsResolving] = useState(false);
  // A handheld scanner is faster than a paint.
  const isBusy = useRef(false);

  // Takes the raw text from whichever view read it. Its own failures end up in `error`, so the
  // views can call it without waiting or catching.
  const resolve = async (scanned: string) => {
    const token = extractHealthIdToken(scanned);
    // Text without a token is ignored, and so is a scan that arrives during a lookup. The ref has
    // to do this, because `isResolving` would still hold its old value until the next render.
    if (!token || isBusy.current) return;
    isBusy.current = true;
    setIsResolving(true);
    setError('');
    try {
      // An answer without an `_id` counts as no match, since the later steps open or add the
      // patient by that id.
      const found = await patientService.resolveHealthIdCard({ token });
      if (found?._id) setResult(found);
      else setError('This card could not be matched to a patient.');
    } catch (failure) {
      setError(apiErrorMessage(failure, 'This Health ID QR code is invalid or has expired.'));
    } finally {
      // Released after a failure too; otherwise one bad card would block each scan after it.
      isBusy.current = false;
      setIsResolving(false);
    }
  };
  const choose = (next: Mode) => {
    setMode(next);
    // An error from one way of scanning would mislead beside another.
    setError('');
  };
  const scanAnother = () => {
    // Clearing the result brings the scan views back newly mounted, so the camera view starts with
    // nothing read. The chosen mode is kept.
    setResult(undefined);
    setError('');
  };

  return (
    <Dialog title="Scan Health ID" size={460} onClose={onClose}>
      {result ? (
        <HealthIdResult
          card={result}
          onOpenPatient={patient => {
            // Closes first, so the scanner is not left lying over whatever the caller opens.
            onClose();
            onOpenPatient?.(patient);
          }}
          onUse={
            onUse &&
            (() => {
              // The function is passed down only if the caller gave onUse; HealthIdResult picks
              // its button by whether it is there.
              onClose();
              onUse(result);
            })
          }
          onAddedToFacility={onAddedToFacility}
          onScanAnother={scanAnother}
        />
      ) : (
        <>
          <ViewTabs label="How to scan" value={mode} onChange={choose} options={MODES} />
          <div className="hid-scan">
            {mode === 'camera' && <CameraScan isResolving={isResolving} onRead={resolve} />}
            {mode === 'usb' && <HandheldScan isResolving={isResolving} onRead={resolve} />}
            {mode === 'upload' && (
              <UploadScan isResolving={isResolving} onRead={resolve} onError={setError} />
            )}
          </div>
          <div aria-live="polite">
            {isResolving && (
              <Text size="sm" c="dimmed">
                <Loader size={12} mr={6} />
                Resolving…
              </Text>
            )}
            {error && <Alert color="critical">{error}</Alert>}
          </div>
        </>
      )}
    </Dialog>
  );
}

interface ScanProps {
  isResolving: boolean;
  onRead: (text: string) => void;
}

function CameraScan({ isResolving, onRead }: ScanProps) {
  const video = useRef<HTMLVideoElement>(null);
  // Once a code is read the camera is switched off, so the same card is not sent again and again.
  // It stays off after a failed lookup until the button below is pressed.
  const [hasRead, setHasRead] = useState(false);
  // The hook gets the video element, whether to run, and what to do with a text. It returns a
  // problem to show in place of the picture, if there is one.
  const problem = useQrCamera(video, !hasRead, text => {
    setHasRead(true);
    onRead(text);
  });
  if (problem) return <Alert color="warning">{problem}</Alert>;
  return (
    <>
      <div className="hid-camera" data-off={hasRead || undefined}>
        <video ref={video} muted playsInline aria-label="Camera picture" />
        <span className="hid-frame" />
      </div>
      {!hasRead && (
        <Text size="sm" c="dimmed" ta="center" mt="xs">
          Hold the card's QR code inside the frame.
        </Text>
      )}
      {hasRead && !isResolving && (
        <Button variant="default" fullWidth mt="xs" onClick={() => setHasRead(false)}>
          Start the camera again
        </Button>
      )}
    </>
  );
}

/**
 * Works with scanners that act as a keyboard: they type into the field, and their Enter submits
 * the form.
 */
function HandheldScan({ isResolving, onRead }: ScanProps) {
  const [code, setCode] = useState('');
  const field = useRef<HTMLInputElement>(null);
  // The typed code goes to whatever has the focus, so the field takes it as soon as the view
  // appears.
  useEffect(() => field.current?.focus(), []);
  return (
    <form
      onSubmit={event => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        onRead(code);
        // The next scan must not be typed behind this one.
        field.current?.select();
      }}
    >
      <TextInput
        ref={field}
        label="Scan the card with the handheld scanner"
        placeholder="Waiting for scan…"
        description="The scanner types the code and presses Enter automatically."
        inputWrapperOrder={['label', 'input', 'description']}
        leftSection={<IconId size={16} />}
        autoComplete="off"
        readOnly={isResolving}
        value={code}
        onChange={event => setCode(event.currentTarget.value)}
      />
    </form>
  );
}

function UploadScan({ isResolving, onRead, onError }: ScanProps & { onError: (text: string) => void }) {
  const [isReading, setIsReading] = useState(false);
  const read = async (file: File | null) => {
    // Nothing was chosen, so an earlier message is left as it is.
    if (!file) return;
    // Clears the message of the previous file, which would otherwise stand beside the new attempt.
    onError('');
    setIsReading(true);
    try {
      const text = await readQrFile(file);
      // The lookup is not awaited. `resolve` sets `isResolving` before its first wait, so the
      // button goes from reading to resolving without a gap in its loading state.
      if (text) onRead(text);
      else onError('No QR code found in that file.');
    } catch (failure) {
      // Covers a file that could not be read at all, as opposed to one that was read but holds no
      // code.
      onError(apiErrorMessage(failure, 'Failed to read the file.'));
    } finally {
      setIsReading(false);
    }
  };
  return (
    <div className="hid-upload">
      <FileButton onChange={read} accept="image/*,application/pdf">
        {props => (
          <Button
            {...props}
            variant="default"
            leftSection={<IconUpload size={16} />}
            loading={isReading || isResolving}
          >
            Choose an image or PDF of the card
          </Button>
        )}
      </FileButton>
      <Text size="sm" c="dimmed">
        Decodes the QR from a saved card image or PDF.
      </Text>
    </div>
  );
}
