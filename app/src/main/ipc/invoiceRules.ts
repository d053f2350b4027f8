import type { FileFilter } from 'electron';
import { suggestedName } from './fileNames';

/** Characters of HTML that may be made into a PDF. */
export const MAX_HTML_SIZE = 2_097_152;

/** 50 MiB, the largest PDF or export saved. */
const MAX_FILE_SIZE = 52_428_800;

/** The bytes that a page sent as a list or a byte array, or undefined when it sent something else. */
export function bytesOf(value: unknown): Buffer | undefined {
  if (value instanceof Uint8Array) return Buffer.from(value.buffer, value.byteOffset, value.byteLength);
  return Array.isArray(value) ? Buffer.from(value) : undefined;
}

export const hasValidSize = (bytes: Buffer) => bytes.length > 0 && bytes.length <= MAX_FILE_SIZE;

export function looksLikePdf(bytes: Buffer): boolean {
  return bytes.length < 4 || bytes.toString('latin1', 0, 4) === '%PDF';
}

export function invoiceName(defaultFilename: unknown, invoiceNumber: unknown, now = new Date()): string {
  if (typeof defaultFilename === 'string') return suggestedName(defaultFilename);
  return suggestedName(`Invoice-${invoiceNumber ?? 'N-A'}-${now.toISOString().slice(0, 10)}.pdf`);
}

const FILTERS: Record<string, FileFilter> = {
  csv: { name: 'CSV Files', extensions: ['csv'] },
  xlsx: { name: 'Excel Files', extensions: ['xlsx'] },
  xls: { name: 'Excel Files', extensions: ['xls'] },
  json: { name: 'JSON Files', extensions: ['json'] },
};

export function filterFor(name: string): FileFilter {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  return Object.hasOwn(FILTERS, extension) ? FILTERS[extension]! : { name: 'All Files', extensions: ['*'] };
}
