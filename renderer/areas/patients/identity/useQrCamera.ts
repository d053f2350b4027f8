/*
 * Opens the camera while it is switched on, draws its picture to a canvas on animation frames, and
 * hands over the first code found. One effect owns the stream, the pending frame and the isWanted
 * flag, and its stop function ends all three, after a read, a failure or the cleanup. The returned
 * string is the problem to show, empty when there is none.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { loadQrDecoder, readableSurface, readQr } from './qrReader';

const NO_CAMERA = 'Could not access the camera. Use the handheld scanner or upload instead.';

/** Looks through the rear camera until it has read a code; then, and when it is no longer shown, it is off. */
export function useQrCamera(
  video: RefObject<HTMLVideoElement | null>,
  isOn: boolean,
  onRead: (text: string) => void,
): string {
  const [problem, setProblem] = useState('');
  // Holds the newest callback, so that a caller passing a new function on each render does not
  // restart the camera.
  const latest = useRef(onRead);
  useEffect(() => {
    latest.current = onRead;
  });

  useEffect(() => {
    if (!isOn) return;
    let isWanted = true;
    let stream: MediaStream | undefined;
    let frame = 0;
    const stop = () => {
      isWanted = false;
      cancelAnimationFrame(frame);
      for (const track of stream?.getTracks() ?? []) track.stop();
    };

    const watch = async () => {
      const opened = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: 'environment' },
        audio: false,
      });
      // Stored before the check below, because the person may answer the permission prompt after
      // the cleanup has run; stop can then still end the tracks.
      stream = opened;
      const shown = video.current;
      if (!isWanted || !shown) return stop();
      shown.srcObject = opened;
      await shown.play();
      const decode = await loadQrDecoder();
      const surface = readableSurface();
      const look = () => {
        // The awaits above may outlast the cleanup, so the first look needs this check too.
        if (!isWanted) return;
        if (shown.readyState >= HTMLMediaElement.HAVE_ENOUGH_DATA) {
          surface.canvas.width = shown.videoWidth;
          surface.canvas.height = shown.videoHeight;
          surface.context.drawImage(shown, 0, 0);
          const text = readQr(decode, surface);
          if (text) {
            // Stopping first ensures that a code is reported once, even if the callback takes a
            // while to switch the camera off.
            stop();
            latest.current(text);
            return;
          }
        }
        frame = requestAnimationFrame(look);
      };
      look();
    };

    setProblem('');
    watch().catch((error: unknown) => {
      // Browsers say little, such as "Requested device not found": what to do instead stands beside it.
      const reason = error instanceof Error && error.message ? ` (${error.message})` : '';
      // An error that arrives after the cleanup, such as an interrupted play, is not shown.
      if (isWanted) setProblem(NO_CAMERA + reason);
      stop();
    });
    return stop;
  }, [isOn, video]);

  return problem;
}
