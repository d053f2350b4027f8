/*
 * Decides whether a stored note has anything to show, and checks and shapes a new one before it is
 * sent. The form holds complications and specimens as plain text, which become lists only in the
 * body.
 */
import { typedList } from '#core/kit/words';
import type { Problems } from '#ui/dialogs/useDraft';
import type { OperativeNote } from '../services/theatreRecords';

/** Notes without a word in them are shown nowhere. */
export const hasContent = (note: OperativeNote): boolean =>
  [note.procedurePerformed, note.procedurePlanned, note.findings, note.drainDetails].some(text =>
    text.trim(),
  ) ||
  note.complications.length > 0 ||
  note.specimensTaken.length > 0 ||
  (note.estimatedBloodLoss ?? 0) > 0;

export const NO_NOTE = {
  procedurePlanned: '',
  procedurePerformed: '',
  laterality: 'na',
  estimatedBloodLoss: '' as number | '',
  findings: '',
  complications: '',
  specimens: '',
  drainDetails: '',
};
type Note = typeof NO_NOTE;

/**
 * One of the two is enough, and blanks do not count; the problem is put at the procedure either
 * way.
 */
export const checkNote = ({ procedurePerformed, findings }: Note): Problems<Note> =>
  procedurePerformed.trim() || findings.trim()
    ? {}
    : { procedurePerformed: 'Enter the procedure performed or the findings' };

export function noteBody(form: Note) {
  const { procedurePlanned, procedurePerformed, laterality, estimatedBloodLoss, findings, drainDetails } =
    form;
  const [complications, specimensTaken] = [typedList(form.complications), typedList(form.specimens)];
  // A blood loss of 0 is an answer and is sent; an empty field leaves its key out.
  return {
    procedurePerformed,
    findings,
    laterality,
    ...(procedurePlanned && { procedurePlanned }),
    ...(drainDetails && { drainDetails }),
    ...(estimatedBloodLoss !== '' && { estimatedBloodLoss }),
    ...(complications.length > 0 && { complications }),
    ...(specimensTaken.length > 0 && { specimensTaken }),
  };
}
