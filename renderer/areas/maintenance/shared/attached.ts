import type { StoredFile } from '../services/maintenanceRecords';

/** A file of a form. Without a key it is still on its way to the server. */
export interface Attached {
  id: string;
  key: string;
  name: string;
  kind: string | null;
  amount: number | '';
}

/** Sent without a file that is on its way, a form would lose it. */
export const stillUploading = (files: readonly Attached[]): string =>
  files.some(({ key }) => !key) ? 'Wait until the files are uploaded, or remove them.' : '';

/** As the server gets them; the amount only of those that have one. */
export const attachedBody = (files: readonly Attached[]) =>
  files.map(({ key, name, kind, amount }) => ({ key, name, kind, ...(amount !== '' && { amount }) }));

export const attachedOf = (files: readonly StoredFile[]): Attached[] =>
  files.map(({ key, name, kind, amount }) => ({ id: key, key, name, kind, amount: amount ?? ('' as const) }));
