import type { OperativeNote } from '../services/theatreRecords';

/** Notes without a word in them are shown nowhere. */
export const hasContent = (note: OperativeNote): boolean =>
  [note.procedurePerformed, note.procedurePlanned, note.findings, note.drainDetails].some(text =>
    text.trim(),
  ) ||
  note.complications.length > 0 ||
  note.specimensTaken.length > 0 ||
  (note.estimatedBloodLoss ?? 0) > 0;

/** "a, , b" as its parts. */
export const partsOf = (text: string): string[] =>
  text
    .split(',')
    .map(part => part.trim())
    .filter(Boolean);
