import { Alert, Button } from '@mantine/core';
import { IconCamera } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { captureCameraPhoto } from './captureCameraPhoto';
import './camera-dialog.css';

function problemOf(error: unknown): string {
  if (!('mediaDevices' in navigator)) return 'Camera access is not available on this computer.';
  return error instanceof DOMException && error.name === 'NotAllowedError'
    ? 'Camera permission was denied. Allow camera access and try again.'
    : 'Could not access the camera. Choose a file instead.';
}

interface CameraDialogProps {
  onPhoto: (photo: File) => void;
  onClose: () => void;
  title?: string;
  /** Stays open for the next page; how many there are by now stands on it. */
  pages?: number;
}

/** Photographs a paper with the workstation's camera. */
export function CameraDialog({
  onPhoto,
  onClose,
  title = 'Photograph a document',
  pages,
}: CameraDialogProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [problem, setProblem] = useState('');
  const capture = useAction(() => captureCameraPhoto(video.current!), {
    onDone: photo => {
      onPhoto(photo);
      if (pages === undefined) onClose();
    },
  });

  useEffect(() => {
    let isWanted = true;
    let stream: MediaStream | undefined;
    const stop = () => {
      for (const track of stream?.getTracks() ?? []) track.stop();
    };
    const open = async () => {
      // Small print needs every point that the camera has.
      const wish = { facingMode: 'environment', width: { ideal: 2560 }, height: { ideal: 1440 } };
      stream = await navigator.mediaDevices.getUserMedia({ video: wish, audio: false });
      if (!isWanted || !video.current) return stop();
      video.current.srcObject = stream;
      await video.current.play();
    };
    open().catch((error: unknown) => isWanted && setProblem(problemOf(error)));
    return () => {
      isWanted = false;
      stop();
    };
  }, []);

  return (
    <Dialog
      title={title}
      sub={pages === undefined ? undefined : 'Hold the page flat, fill the frame, good light.'}
      size={760}
      onClose={onClose}
      busy={capture.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            {pages ? `Done (${pages})` : 'Cancel'}
          </Button>
          <Button
            data-autofocus
            leftSection={<IconCamera size={16} />}
            disabled={problem !== ''}
            loading={capture.busy}
            onClick={capture.run}
          >
            {pages === undefined ? 'Take photo' : 'Capture page'}
          </Button>
        </>
      }
    >
      <ActionError of={capture} />
      {problem ? (
        <Alert color="red" role="alert" mb="md">
          {problem}
        </Alert>
      ) : (
        <video ref={video} className="ui-camera" muted playsInline aria-label="Camera preview" />
      )}
    </Dialog>
  );
}
