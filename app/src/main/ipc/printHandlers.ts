/*
 * Lists printers, and prints labels and documents that pages send. The HTML is loaded through
 * withHiddenPage, and print turns the platform's callback into a result that the handlers can
 * await. Labels can go out without a dialog and in several copies, each under a time limit;
 * documents go through the print dialog and wait as long as it takes.
 */
import type { BrowserWindow, PrinterInfo, WebContents, WebContentsPrintOptions } from 'electron';
import type { HostActionResult, Printer } from '../../shared/bridgeTypes';
import { log, messageOf } from '../log';
import { withHiddenPage } from '../windows/hiddenPage';
import { failed, noWindow } from './answers';
import { fieldsOf, isText } from './arguments';
import { handle } from './handle';
import { copiesOf, pageSizeOf, printDocument, readPages } from './printRules';

export const MAX_HTML_BYTES = 2_097_152;
export const PRINT_TIMEOUT_MS = 20_000;

function print(contents: WebContents, options: WebContentsPrintOptions, timeout?: number) {
  // Failure is a resolved result too, so callers must look at success. Whichever comes first,
  // timer or callback, settles the promise, and the later one changes nothing. The timer ends only
  // the waiting, not the print job.
  return new Promise<HostActionResult>(resolve => {
    const timer = timeout && setTimeout(() => resolve(failed('Printing timed out')), timeout);
    contents.print(options, (success, reason) => {
      if (timer) clearTimeout(timer);
      resolve(success ? { success } : failed(reason || 'Print failed'));
    });
  });
}

/** Older runtimes say which printer is the default one, newer ones only in the platform's own fields. */
function describePrinter(printer: PrinterInfo): Printer {
  const { isDefault, status } = printer as PrinterInfo & { isDefault?: boolean; status?: number };
  // The state may come as text among the options: '3' becomes 3, and a missing or unreadable one
  // becomes 0.
  const options = fieldsOf(printer.options);
  return {
    name: printer.name,
    displayName: printer.displayName,
    isDefault: isDefault ?? false,
    status: status ?? (Number(options['printer-state']) || 0),
  };
}

export function registerPrintHandlers(getMainWindow: () => BrowserWindow | undefined): void {
  handle('print:listPrinters', async () => {
    const window = getMainWindow();
    if (!window) return noWindow;
    try {
      const printers = await window.webContents.getPrintersAsync();
      return { success: true, printers: printers.map(describePrinter) };
    } catch (error) {
      log.error('Failed to list printers:', messageOf(error));
      return failed('Could not read the printer list');
    }
  });

  handle('print:label', async argument => {
    const { html, deviceName, silent, pageSize, copies } = fieldsOf(argument);
    if (!isText(html)) return failed('No label content supplied');
    // Counted in UTF-8 bytes, where 'é' takes two, so the limit can be reached with fewer
    // characters than its number.
    if (Buffer.byteLength(html) > MAX_HTML_BYTES) return failed('Label content is too large');
    if (deviceName !== undefined && deviceName !== null && typeof deviceName !== 'string') {
      return failed('Invalid printer name');
    }
    try {
      // Only an explicit false for silent brings up the dialog. An empty printer name is left out,
      // and a malformed page size throws here, which the catch below answers.
      const options: WebContentsPrintOptions = {
        silent: silent !== false,
        printBackground: true,
        margins: { marginType: 'none' },
        ...(deviceName ? { deviceName } : {}),
        ...(pageSize ? { pageSize: pageSizeOf(pageSize) } : {}),
      };
      return await withHiddenPage(
        html,
        async contents => {
          let outcome = failed('Print failed');
          // Copies are separate jobs, one after another, each with its own 20 seconds, so five
          // copies may take up to 100. The first failure stops the rest, though earlier copies may
          // already be printed. copiesOf gives at least 1, so the loop always runs and replaces
          // the first outcome.
          for (let copy = copiesOf(copies); copy > 0; copy--) {
            outcome = await print(contents, options, PRINT_TIMEOUT_MS);
            if (!outcome.success) break;
          }
          return outcome;
        },
        getMainWindow(),
      );
    } catch (error) {
      log.error('Failed to print label:', messageOf(error));
      return failed('Could not print the label');
    }
  });

  handle('print:document', async argument => {
    const { title, pages } = fieldsOf(argument);
    // A string here is the reason for refusal, ready to be shown; otherwise it is the list of
    // checked pages.
    const read = readPages(pages);
    if (typeof read === 'string') return failed(read);
    try {
      const options: WebContentsPrintOptions = {
        silent: false,
        printBackground: true,
        margins: { marginType: 'none' },
      };
      // No time limit is given, since the user may leave the dialog open for long.
      return await withHiddenPage(
        printDocument(title, read),
        contents => print(contents, options),
        getMainWindow(),
      );
    } catch (error) {
      log.error('Failed to print document:', messageOf(error));
      return failed('Could not print. Save the PDF and print it.');
    }
  });

  // The platform has no raw printing, and a printer's name handed to a print command could change the command.
  handle('print:rawToPrinter', () => ({
    success: false,
    unsupported: true,
    error: 'Raw ZPL/EPL printing is not enabled in this build — use the HTML label path.',
  }));
}
