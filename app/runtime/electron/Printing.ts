/*
 * Renders a page to PDF and hands it to the `lp` command or writes it to a file the person picks.
 * `print` chooses the route: a job nobody waits for goes to the view's own printing, while an
 * awaited one is rendered first and then goes to `send` when silent, or to `offer`, which asks
 * where it should go. A `receiver` takes the job on either route. An expected refusal comes back
 * as a text, whereas a failing command or file write rejects.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { View } from '../screens/Screen.ts';
import type { Dialogs } from './Dialogs.ts';

const run = promisify(execFile);

export interface PrintOptions {
  silent?: boolean;
  printBackground?: boolean;
  deviceName?: string;
  margins?: { marginType?: string };
  /** In micrometres. */
  pageSize?: { width: number; height: number };
}

/** What a print job was asked to be, for tests: no machine of ours has a printer. */
export interface PrintJob extends PrintOptions {
  pdf?: Uint8Array;
}

const SAVE_AS_PDF = 'Save as PDF';
const MICROMETRES_PER_INCH = 25_400;

/** Prints through the machine's print system, where it has one that takes PDF files (macOS and Linux). */
export class Printing {
  /** Takes the jobs in place of the print system, and gives the reason of a failure, or "". */
  receiver: ((job: PrintJob) => string | Promise<string>) | undefined;

  constructor(private readonly dialogs: () => Dialogs) {}

  async list() {
    // A failing `lpstat` counts as empty output, so a machine without a print system gives an
    // empty list and no error.
    const { stdout } = await run('lpstat', ['-e']).catch(() => ({ stdout: '' }));
    // The default's name stands at the end of this line, after a colon. The test below includes ":
    // ", so "system default destination: Back-Office" does not make a printer called "Office" the
    // default.
    const { stdout: preferred } = await run('lpstat', ['-d']).catch(() => ({ stdout: '' }));
    const names = stdout.split('\n').filter(Boolean);
    return names.map(name => ({
      name,
      displayName: name,
      description: '',
      isDefault: preferred.trim().endsWith(`: ${name}`),
      status: 0,
      options: {},
    }));
  }

  /** Gives "" when it was printed, else why not. */
  async print(view: View, options: PrintOptions, isAwaited: boolean): Promise<string> {
    if (this.receiver && !isAwaited) return this.receiver(options);
    if (!isAwaited) {
      view.print();
      return '';
    }
    const { pageSize } = options;
    // Paper is passed in inches: 210000 by 297000 micrometres become about 8.27 by 11.69. Only
    // without a given size does the page's own CSS size take precedence.
    const pdf = await view.pdf({
      printBackground: options.printBackground,
      margin: options.margins?.marginType === 'none' ? 0 : undefined,
      preferCSSPageSize: !pageSize,
      paper: pageSize && {
        width: pageSize.width / MICROMETRES_PER_INCH,
        height: pageSize.height / MICROMETRES_PER_INCH,
      },
    });
    if (this.receiver) return this.receiver({ ...options, pdf });
    return options.silent ? this.send(pdf, options.deviceName) : this.offer(pdf);
  }

  private async offer(pdf: Uint8Array): Promise<string> {
    const printers = await this.list();
    const chosen = await this.dialogs().choosePrinter('Print', [
      ...printers.map(({ name }) => name),
      SAVE_AS_PDF,
    ]);
    if (!chosen) return 'Print job canceled';
    // `send` lists the printers again, so one that vanished while the dialog was open gives a
    // reason instead of a job.
    if (chosen !== SAVE_AS_PDF) return this.send(pdf, chosen);
    const { filePath } = await this.dialogs().showSaveDialog({
      title: SAVE_AS_PDF,
      defaultPath: 'document.pdf',
    });
    if (!filePath) return 'Print job canceled';
    await writeFile(filePath, pdf);
    return '';
  }

  private async send(pdf: Uint8Array, printer?: string): Promise<string> {
    const printers = await this.list();
    // This comes before the check for an empty list, so a named printer on a machine with none is
    // reported as an invalid name.
    if (printer && !printers.some(({ name }) => name === printer)) return 'Invalid deviceName provided';
    if (printers.length === 0) return 'No printers available on the network';
    // Each job has a folder of its own, so two at once can both call their file job.pdf.
    const folder = await mkdtemp(join(tmpdir(), 'velto-print-'));
    const file = join(folder, 'job.pdf');
    try {
      await writeFile(file, pdf, { mode: 0o600 });
      // Without a name, `lp` picks its default printer. Waiting for it here keeps the file in
      // place until the command has ended; then the folder goes, even after a failure.
      await run('lp', [...(printer ? ['-d', printer] : []), '--', file]);
      return '';
    } finally {
      await rm(folder, { recursive: true });
    }
  }
}
