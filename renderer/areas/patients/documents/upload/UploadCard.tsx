/*
 * Lets the user pick a document by dropping it, from the file picker or with the camera, asks for
 * its purpose and starts the upload. All three ways end in the same choose function of the upload
 * object, which the parent passes in and which also holds the file, the answers and the outcome.
 * The card itself remembers only whether the camera dialog is open and whether something is being
 * dragged over the drop area.
 */
import { Alert, Button, CloseButton, FileButton, Group, Stack, Text, Tooltip } from '@mantine/core';
import { IconCamera, IconFileText, IconFileUpload, IconUpload } from '@tabler/icons-react';
import { type DragEvent, useState } from 'react';
import { CameraDialog } from '#ui/files/CameraDialog';
import { PageCard } from '#ui/page/PageCard';
import { useIsOnline } from '../drafts/connection';
import { DocumentPurposeForm } from './DocumentPurposeForm';
import type { DocumentUpload } from './useDocumentUpload';

/**
 * Filters only what the file picker offers. Dropped files and photographs go straight to choose
 * without passing this list.
 */
const ACCEPTED = 'application/pdf,image/jpeg,image/png,image/webp';

/**
 * Below 1 MB the size is given in whole KB and never as 0: 300 bytes show as "1 KB", 1,572,864
 * bytes as "1.5 MB".
 */
const sizeText = (bytes: number) =>
  bytes < 1024 * 1024
    ? `${Math.max(1, Math.round(bytes / 1024))} KB`
    : `${(bytes / 1024 / 1024).toFixed(1)} MB`;

/** Takes a scan or a photograph and asks what it is. */
export function UploadCard({ upload }: { upload: DocumentUpload }) {
  const { file, selection, setSelection, result, error, busy, problem, refusal, choose, removeFile } = upload;
  const online = useIsOnline();
  // The camera dialog is mounted only while this is true, so each opening starts afresh.
  const [isFilming, setIsFilming] = useState(false);
  const [isOver, setIsOver] = useState(false);
  const drop = (event: DragEvent) => {
    // Comes before the test for busy, because the browser would otherwise open the dropped file in
    // place of the page, even during an upload.
    event.preventDefault();
    setIsOver(false);
    // Takes the first of several files. Dragged text brings no file, and choose then gets
    // undefined.
    if (!busy) choose(event.dataTransfer.files[0]);
  };
  // Says why the upload cannot start yet; an empty value means that it can. The button below is
  // marked with data-disabled and aria-disabled, because a truly disabled one gets no mouse events
  // and the tooltip with this reason would not open.
  const missing = file ? problem : 'Choose a file or take a photograph.';

  return (
    <PageCard title="Upload a document">
      <Stack gap="md">
        {refusal && !error && <Alert color="yellow">{refusal}</Alert>}
        {!online && <Alert color="gray">Uploading needs a connection to the server.</Alert>}
        {error && (
          <Alert color="red" role="alert">
            {error}
          </Alert>
        )}
        {result && (
          <Alert color={result.kind === 'success' ? 'green' : 'yellow'} role="status">
            {result.text}
          </Alert>
        )}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: dropping a file is only a short cut for the button */}
        <div
          className="du-drop"
          data-over={isOver || undefined}
          onDragOver={event => {
            // Browsers allow a drop only where dragover is cancelled; without this the drop
            // handler would not run.
            event.preventDefault();
            setIsOver(true);
          }}
          onDragLeave={() => setIsOver(false)}
          onDrop={drop}
        >
          {file ? (
            <Group wrap="nowrap" gap="sm" w="100%">
              <IconFileText size={28} stroke={1.5} aria-hidden />
              <div className="du-file">
                <Text fw={600} fz="sm" truncate title={file.name}>
                  {file.name}
                </Text>
                <Text fz="xs" c="dimmed">
                  {sizeText(file.size)}
                </Text>
              </div>
              <CloseButton aria-label="Remove the file" disabled={busy} onClick={removeFile} />
            </Group>
          ) : (
            <>
              <IconFileUpload size={28} stroke={1.5} aria-hidden />
              <Text fz="sm" c="gray.7">
                Drop a scan here: a PDF, or a JPG, PNG or WebP picture
              </Text>
              <Group gap="xs" justify="center">
                <FileButton accept={ACCEPTED} onChange={choose} disabled={busy}>
                  {button => (
                    <Button {...button} variant="default" size="xs">
                      Choose a file
                    </Button>
                  )}
                </FileButton>
                <Button
                  variant="default"
                  size="xs"
                  leftSection={<IconCamera size={14} />}
                  disabled={busy}
                  onClick={() => setIsFilming(true)}
                >
                  Use the camera
                </Button>
              </Group>
            </>
          )}
        </div>
        <DocumentPurposeForm selection={selection} onChange={setSelection} disabled={busy} />
        <Group justify="flex-end">
          <Tooltip label={missing} disabled={!missing}>
            <Button
              leftSection={<IconUpload size={16} />}
              loading={busy}
              data-disabled={Boolean(missing) || undefined}
              aria-disabled={Boolean(missing)}
              onClick={upload.upload}
            >
              Upload
            </Button>
          </Tooltip>
        </Group>
      </Stack>
      {isFilming && <CameraDialog onPhoto={choose} onClose={() => setIsFilming(false)} />}
    </PageCard>
  );
}
