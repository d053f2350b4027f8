/*
 * Shows the live camera in a dialog and hands a still from it to the caller as a file. The stream
 * is opened on mount and played in the video element that the capture reads, and its tracks are
 * stopped on unmount. If opening fails, an alert replaces the video and the photo button is
 * disabled.
 */
import { Alert, Button } from '@mantine/core';
import { IconCamera } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { captureCameraPhoto } from './captureCameraPhoto';

const NO_CAMERA = 'Could not access the camera. Choose a file instead.';

interface CameraDialogProps {
  onPhoto: (photo: File) => void;
  onClose: () => void;
}

/** Photographs a paper with the workstation's camera. */
export function CameraDialog({ onPhoto, onClose }: CameraDialogProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [problem, setProblem] = useState('');
  // The ref is empty once the alert has replaced the video, but the button is disabled then.
  const capture = useAction(() => captureCameraPhoto(video.current!), {
    onDone: photo => {
      onPhoto(photo);
      onClose();
    },
  });

  useEffect(() => {
    // The user may close the dialog before the camera is granted. The cleanup then finds no stream
    // yet, so open checks this flag and stops the late one itself.
    let isWanted = true;
    let stream: MediaStream | undefined;
    const stop = () => {
      for (const track of stream?.getTracks() ?? []) track.stop();
    };
    const open = async () => {
      // Small print needs every point that the camera has.
      const wish = { facingMode: 'environment', width: { ideal: 2560 }, height: { ideal: 1440 } };
      // The wishes are not demands: a camera with fewer points or one facing the user still opens.
      stream = await navigator.mediaDevices.getUserMedia({ video: wish, audio: false });
      if (!isWanted || !video.current) return stop();
      video.current.srcObject = stream;
      await video.current.play();
    };
    open().catch(() => isWanted && setProblem(NO_CAMERA));
    return () => {
      isWanted = false;
      stop();
    };
  }, []);

  return (
    <Dialog
      title="Photograph a document"
      size={760}
      onClose={onClose}
      busy={capture.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Cancel
          </Button>
          <Button
            data-autofocus
            leftSection={<IconCamera size={16} />}
            disabled={problem !== ''}
            loading={capture.busy}
            onClick={capture.run}
          >
            Take photo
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
        <video ref={video} className="du-camera" muted playsInline aria-label="Camera preview" />
      )}
    </Dialog>
  );
}
