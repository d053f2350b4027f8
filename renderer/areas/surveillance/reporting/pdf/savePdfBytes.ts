import { desktopBridge } from '#core/bridge/bridge';
import { download } from '#ui/files/saveFile';

/** Saves a PDF through the host; what the host can't save, such as a file over its limit, is downloaded instead. */
export async function savePdfBytes(bytes: Uint8Array<ArrayBuffer>, name: string): Promise<void> {
  try {
    const save = desktopBridge()?.invoice?.savePDF;
    const answer = await save?.({ pdfBuffer: bytes, defaultFilename: name });
    if (answer?.success || answer?.canceled) return;
  } catch {
    // The download below takes its place.
  }
  download(new Blob([bytes], { type: 'application/pdf' }), name);
}
