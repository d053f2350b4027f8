const READING_TIME_MS = 60_000;

/** Shows a PDF in a window of its own; false where none could be opened. */
export function openPdf(file: Blob): boolean {
  const address = URL.createObjectURL(file);
  // The window reads the file after it has opened.
  setTimeout(() => URL.revokeObjectURL(address), READING_TIME_MS);
  return window.open(address, '_blank') !== null;
}
