/*
 * Lists the photos of one patient that wait on this device, and draws nothing when there are none.
 * Each file name carries a button that discards that file, and a last button starts a new attempt
 * to send.
 */
import { Alert, Button, CloseButton, Group } from '@mantine/core';
import { useWaitingFiles } from '#core/files/useWaitingFiles';
import { discardWaitingFiles, sendWaitingFiles } from '#core/files/waitingFiles';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { CLINICAL_PHOTOS } from '../services/clinicalPhotosService';

const OFFLINE = 'You are offline. Photos will upload when connection returns.';

/** Pictures of a patient that are kept on this device until the server can take them. */
export function WaitingPhotos({ patientId }: { patientId: string }) {
  const photos = useWaitingFiles(CLINICAL_PHOTOS, patientId);
  // The call names no patient: it asks for the waiting files as such, not for those listed here.
  const send = useAction(() => sendWaitingFiles({ force: true }));
  if (photos.length === 0) return null;
  // One message speaks for the whole list: the first problem found, or the offline text when no
  // photo reports one.
  const problem = photos.find(photo => photo.problem)?.problem;
  return (
    <Alert role="status" color="warning" p="xs" w="100%">
      {problem ? `The server could not take these photos yet: ${problem}` : OFFLINE}
      <Group gap={6} mt={6}>
        {photos.map(({ id, fileName }) => (
          <Tag key={id}>
            {fileName}
            <CloseButton
              size={16}
              aria-label={`Do not upload ${fileName}`}
              onClick={() => discardWaitingFiles(file => file.id === id)}
            />
          </Tag>
        ))}
        <Button size="compact-xs" variant="default" loading={send.busy} onClick={() => send.run()}>
          Try again
        </Button>
      </Group>
    </Alert>
  );
}
