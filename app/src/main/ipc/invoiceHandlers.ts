/*
 * Makes PDFs from the main window or from sent HTML, saves bytes that pages send, and prints the
 * main window. The requests that end in a file share askAndSave, which asks for a place and then
 * writes there; invoice:htmlToPDF hands its PDF back to the page instead. The window is fetched
 * anew for each request that needs it, because it may be gone by then. What pages send is checked
 * before a dialog opens, and failures come back as results.
 */
import { type BrowserWindow, dialog, type SaveDialogOptions } from 'electron';
import type { HostActionResult } from '../../shared/bridgeTypes';
import { log, messageOf } from '../log';
import { withHiddenPage } from '../windows/hiddenPage';
import { canceled, failed, noWindow } from './answers';
import { fieldsOf, isText } from './arguments';
import { suggestedName } from './fileNames';
import { handle } from './handle';
import { bytesOf, filterFor, hasValidSize, invoiceName, looksLikePdf, MAX_HTML_SIZE } from './invoiceRules';
import { saveBytes } from './saveBytes';

const pdfFilter = [{ name: 'PDF Files', extensions: ['pdf'] }];

async function askAndSave(
  window: BrowserWindow,
  options: SaveDialogOptions,
  bytes: Uint8Array,
): Promise<HostActionResult> {
  // A closed dialog gives an empty path and the answer canceled, which has no error text. A failed
  // write is thrown on, so each caller words its own message.
  const { filePath } = await dialog.showSaveDialog(window, options);
  if (!filePath) return canceled;
  await saveBytes(filePath, bytes);
  return { success: true, filePath };
}

export function registerInvoiceHandlers(getMainWindow: () => BrowserWindow | undefined): void {
  handle('invoice:printToPDF', async argument => {
    const window = getMainWindow();
    if (!window) return noWindow;
    const { defaultFilename, title, invoiceNumber } = fieldsOf(argument);
    try {
      const pdf = await window.webContents.printToPDF({ printBackground: true });
      // The user may close the window while the PDF is being made, and a destroyed window can't
      // own the dialog.
      if (window.isDestroyed()) return failed('Window closed during PDF generation');
      const options: SaveDialogOptions = {
        title: typeof title === 'string' ? title.slice(0, 100) : 'Save Invoice PDF',
        defaultPath: invoiceName(defaultFilename, invoiceNumber),
        filters: pdfFilter,
      };
      // The await matters: without it a failed save would slip past this catch, and the page would
      // get only the general 'Request failed' from handle.
      return await askAndSave(window, options, pdf);
    } catch (error) {
      log.error('Failed to generate PDF:', error);
      return failed(messageOf(error));
    }
  });

  handle('invoice:htmlToPDF', async argument => {
    const { html } = fieldsOf(argument);
    // The limit counts UTF-16 units, not bytes, so text outside ASCII may take more memory than
    // the number suggests.
    if (!isText(html) || html.length > MAX_HTML_SIZE) return failed('Invalid document HTML');
    try {
      // A page size in the document's own CSS wins over A4. The margins are zero, so any white
      // border must come from the document itself.
      const pdfBuffer = await withHiddenPage(html, contents =>
        contents.printToPDF({
          printBackground: true,
          pageSize: 'A4',
          margins: { top: 0, bottom: 0, left: 0, right: 0 },
          preferCSSPageSize: true,
        }),
      );
      return { success: true, pdfBuffer };
    } catch (error) {
      log.error('Failed to render document PDF:', messageOf(error));
      return failed('Failed to render PDF');
    }
  });

  handle('invoice:savePDF', async argument => {
    const window = getMainWindow();
    if (!window) return noWindow;
    const { pdfBuffer, defaultFilename } = fieldsOf(argument);
    const bytes = bytesOf(pdfBuffer);
    if (!bytes) return failed('Invalid PDF buffer');
    // Zero bytes are refused, and so is anything above 52,428,800.
    if (!hasValidSize(bytes)) return failed(`PDF size invalid (${bytes.length} bytes)`);
    if (!looksLikePdf(bytes)) return failed('Invalid PDF file format');
    const defaultPath = typeof defaultFilename === 'string' ? suggestedName(defaultFilename) : 'invoice.pdf';
    // Letters and reports are saved this way too.
    const title = /invoice/i.test(defaultPath) ? 'Save Invoice PDF' : 'Save PDF';
    try {
      return await askAndSave(window, { title, defaultPath, filters: pdfFilter }, bytes);
    } catch (error) {
      log.error('Failed to save PDF:', messageOf(error));
      return failed('Failed to save PDF');
    }
  });

  handle('invoice:saveFile', async argument => {
    const window = getMainWindow();
    if (!window) return noWindow;
    const { buffer, defaultFilename } = fieldsOf(argument);
    const bytes = bytesOf(buffer);
    if (!bytes) return failed('Invalid buffer');
    if (!hasValidSize(bytes)) return failed(`File size invalid (${bytes.length} bytes)`);
    const defaultPath = typeof defaultFilename === 'string' ? suggestedName(defaultFilename) : 'export.csv';
    try {
      // The ending of the suggested name picks the filter: 'stock.CSV' offers CSV files,
      // 'notes.txt' offers all files.
      const options = { title: 'Save File', defaultPath, filters: [filterFor(defaultPath)] };
      return await askAndSave(window, options, bytes);
    } catch (error) {
      log.error('Failed to save file:', messageOf(error));
      return failed('Failed to save file');
    }
  });

  handle('invoice:print', () => {
    const window = getMainWindow();
    if (!window) return noWindow;
    try {
      // No callback is passed, so the success below means that printing was started, not that a
      // sheet came out.
      window.webContents.print({
        silent: false,
        printBackground: true,
        margins: { marginType: 'printableArea' },
      });
      return { success: true };
    } catch (error) {
      log.error('Failed to print:', error);
      return failed(messageOf(error));
    }
  });
}
