import { desktopBridge } from '#core/bridge/bridge';
import type { Column } from '#ui/table/tableRules';
import { type CsvLayout, toCsv } from './csv';

export interface FileToSave {
  /** With its ending, which decides the kind: "patients.csv". */
  name: string;
  content: Blob | Uint8Array<ArrayBuffer> | string;
  type?: string;
  /** What the host can't save becomes a download. */
  orDownload?: boolean;
  /** Called with the place that the person chose; a download has none. */
  onSaved?: (path: string) => void;
}

/**
 * Saves a file where the person chooses; without the host it becomes a download. False when the person
 * closed the dialog; a failure is thrown with a sentence to show.
 */
export async function saveFile(file: FileToSave): Promise<boolean> {
  const { name, content, type, orDownload, onSaved } = file;
  const blob = content instanceof Blob ? content : new Blob([content], { type: type ?? typeOf(name) });
  const invoice = desktopBridge()?.invoice;
  const isPdf = /\.pdf$/i.test(name);
  if (typeof (isPdf ? invoice?.savePDF : invoice?.saveFile) !== 'function') {
    download(blob, name);
    return true;
  }
  const bytes = new Uint8Array(await blob.arrayBuffer());
  const asked = isPdf
    ? invoice?.savePDF({ pdfBuffer: bytes, defaultFilename: name })
    : invoice?.saveFile({ buffer: bytes, defaultFilename: name });
  const answer = await (orDownload ? asked?.catch(() => undefined) : asked);
  if (answer?.success) {
    if (answer.filePath) onSaved?.(answer.filePath);
    return true;
  }
  if (answer?.canceled) return false;
  if (orDownload) {
    download(blob, name);
    return true;
  }
  throw new Error(answer?.error || 'The file could not be saved.');
}

/** Saves what a table lists, in its order. */
export const saveCsv = <Row>(
  name: string,
  rows: readonly Row[],
  columns: readonly Pick<Column<Row>, 'title' | 'value'>[],
  layout?: CsvLayout,
) => saveFile({ name, content: toCsv(rows, columns, layout) });

/** The same table as a spreadsheet, in which numbers and days can be reckoned with. */
export async function saveXlsx<Row>(
  name: string,
  rows: readonly Row[],
  columns: readonly Pick<Column<Row>, 'title' | 'value'>[],
  { sheet, orDownload }: { sheet?: string } & Pick<FileToSave, 'orDownload'> = {},
): Promise<boolean> {
  const { toXlsx } = await import('./xlsx');
  return saveFile({ name, content: await toXlsx(rows, columns, sheet), orDownload });
}

const types: Record<string, string> = {
  csv: 'text/csv;charset=utf-8',
  json: 'application/json',
  pdf: 'application/pdf',
  txt: 'text/plain;charset=utf-8',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
};

const typeOf = (name: string) =>
  types[name.split('.').at(-1)?.toLowerCase() ?? ''] ?? 'application/octet-stream';

/** For pages without the host: the browser keeps the file where it keeps downloads. */
export function download(blob: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  // The browser reads the address after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
