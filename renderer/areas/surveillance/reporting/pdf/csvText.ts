import { readFilledRows } from '#core/kit/csvRows';

/** The rows of a report that the server sent as CSV. */
export const parseCsvText = (text: string | null | undefined): string[][] =>
  readFilledRows((text ?? '').replace(/\r\n?/g, '\n'));
