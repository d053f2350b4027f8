import { Button, FileButton, Text } from '@mantine/core';
import { IconFileUpload, IconPhotoScan } from '@tabler/icons-react';
import { useState } from 'react';
import { isRecord } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { pacsService } from '../../services/pacsService';
import './imaging.css';

const NOT_IN_ARCHIVE =
  'This study could not be found in PACS. Make sure a DICOM study with this Orthanc ID was uploaded and linked.';

/** The archive and its store each have words of their own for a study that they don't have. */
function isMissing(error: unknown): boolean {
  const { status, message } = isRecord(error) ? error : {};
  return status === 404 || /404|not found|unknown resource/i.test(String(message));
}

async function openPictures({ orthancStudyId, studyInstanceUid = '' }: StudyPicturesProps): Promise<void> {
  const open = orthancStudyId
    ? pacsService.openViewer(orthancStudyId)
    : pacsService.openViewerByUid(studyInstanceUid);
  await open.catch(error => {
    throw isMissing(error) ? new Error(NOT_IN_ARCHIVE) : error;
  });
}

interface StudyPicturesProps {
  /** The archive's own identifier of the study; without it, the number that the pictures carry. */
  orthancStudyId?: string;
  studyInstanceUid?: string;
  /** Files a picture; left out where people only look. */
  onFile?: (file: File) => Promise<unknown>;
}

/** Opens an examination's pictures in the archive's viewer, and takes new ones in. */
export function StudyPictures(props: StudyPicturesProps) {
  const { orthancStudyId, studyInstanceUid, onFile } = props;
  const hasPictures = Boolean(orthancStudyId || studyInstanceUid);
  // Emptied, so that the same file can be chosen again.
  const [chosen, setChosen] = useState(0);
  const opening = useAction(() => openPictures(props), {
    done: false,
    failed: 'Failed to open the DICOM viewer.',
  });
  const filing = useAction(async (file: File) => onFile?.(file), {
    done: 'Pictures uploaded',
    failed: 'Failed to upload DICOM file.',
  });
  return (
    <>
      <ActionError of={opening} />
      <ActionError of={filing} />
      <div className="im-pictures">
        {hasPictures ? (
          <Button
            variant="light"
            leftSection={<IconPhotoScan size={16} />}
            loading={opening.busy}
            onClick={() => opening.run()}
          >
            View images
          </Button>
        ) : (
          <Text size="sm" c="dimmed">
            No pictures are linked yet
          </Text>
        )}
        {onFile && (
          <FileButton
            key={chosen}
            accept=".dcm,application/dicom"
            disabled={filing.busy}
            onChange={file => {
              if (!file) return;
              setChosen(count => count + 1);
              void filing.run(file);
            }}
          >
            {button => (
              <Button
                {...button}
                variant="default"
                leftSection={<IconFileUpload size={16} />}
                loading={filing.busy}
              >
                Upload DICOM
              </Button>
            )}
          </FileButton>
        )}
      </div>
    </>
  );
}
