import { timeNow } from '#core/kit/dates';
/** The camera's present picture as a file, at the size in which it films. */
export async function captureCameraPhoto(video: HTMLVideoElement, now = timeNow()): Promise<File> {
  const { videoWidth, videoHeight } = video;
  if (!videoWidth || !videoHeight)
    throw new Error('The camera is not ready yet. Wait for the preview and try again.');
  const canvas = document.createElement('canvas');
  canvas.width = videoWidth;
  canvas.height = videoHeight;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Could not capture an image from the camera.');
  context.drawImage(video, 0, 0, videoWidth, videoHeight);
  const photo = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', 0.92));
  if (!photo) throw new Error('Could not create an image from the captured photo.');
  const name = `camera-capture-${now.toISOString().replace(/[:.]/g, '-')}.jpg`;
  return new File([photo], name, { type: 'image/jpeg' });
}
