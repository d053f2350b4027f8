/*
 * Turns a PDF into one picture per page and hands these to the system's print dialog; a failure
 * becomes a toast.
 */
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { printSheets } from '#ui/files/print';

const FAILED = 'Could not print. Use Save PDF and print the file.';

/** Prints a PDF through the system's dialog: `const [print, printing] = usePrintPdf();` */
export function usePrintPdf(): [print: (file: Blob, title?: string) => void, printing: boolean] {
  const printing = useAction(
    async (file: Blob, title: string) => {
      // Imported on demand, so pdf.js is not loaded until something is printed.
      const { pdfSheets } = await import('./pdfEngine');
      const { sheets, landscape } = await pdfSheets(new Uint8Array(await file.arrayBuffer()));
      await printSheets(sheets, { title, landscape });
    },
    { done: false, onFailed: error => Toast.error(apiErrorMessage(error, FAILED)) },
  );
  // The promise is dropped on purpose: callers follow the work through the busy flag.
  return [(file, title = 'Report') => void printing.run(file, title), printing.busy];
}
