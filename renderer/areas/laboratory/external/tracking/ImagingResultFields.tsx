/*
 * Draws the findings of one imaging test and the button that uploads its DICOM file. The entry
 * belongs to the parent: typed text goes up through onChange, and a chosen file goes to onFile,
 * which has to bring the Study Instance UID into the entry. Just the name of the uploaded file is
 * kept here.
 */
import { Button, FileButton, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import type { ResultFieldsProps } from './ManualResultModal';
import { looksLikeStudy } from './manualResultRules';

interface ImagingResultFieldsProps extends ResultFieldsProps {
  /** Files a picture and names it in the entry. */
  onFile: (picture: File) => Promise<void>;
}

/** What the pictures show, and the pictures themselves where the provider sent them along. */
export function ImagingResultFields({ entry, onChange, onFile }: ImagingResultFieldsProps) {
  // Part of the button's key as well, so a new name mounts a fresh file input.
  const [fileName, setFileName] = useState('');
  const upload = useAction(
    async (file: File) => {
      // Awaited before the name is set: if filing fails, the line that says 'Uploaded' does not
      // appear for this file.
      await onFile(file);
      setFileName(file.name);
    },
    { done: false, failed: 'Failed to upload DICOM file.' },
  );
  // An empty value gives no warning, as pictures are optional. A doubtful one is pointed out but
  // not held back here.
  const study = entry.studyInstanceUid.trim();
  return (
    <>
      <Textarea
        label="Report / findings"
        autosize
        minRows={3}
        value={entry.reportText}
        onChange={event => onChange({ reportText: event.currentTarget.value })}
      />
      <div>
        <Text size="sm" fw={500} mb={4}>
          PACS image (optional)
        </Text>
        <FileButton
          // Emptied, so that the same file can be chosen again.
          key={fileName + upload.error}
          accept=".dcm,application/dicom"
          onChange={file => file && void upload.run(file)}
          disabled={upload.busy}
        >
          {button => (
            <Button {...button} variant="default" loading={upload.busy}>
              ⬆ Upload DICOM
            </Button>
          )}
        </FileButton>
        <ActionError of={upload} mt="xs" />
        {fileName && (
          <Text size="sm" mt={6} role="status">
            Uploaded {fileName} — Study Instance UID automatically linked to the report.
          </Text>
        )}
        {study && !looksLikeStudy(study) && (
          <Text size="sm" mt={6} c="yellow.8">
            That doesn’t look like a Study Instance UID (1.3.6…) or Orthanc ID — double-check the value.
          </Text>
        )}
        <Text size="xs" c="dimmed" mt={6}>
          <b>Upload DICOM</b> uploads the file and fills in the Study Instance UID automatically. Leave it
          blank if no images were provided — the report/result alone will still be sent.
        </Text>
      </div>
    </>
  );
}
