import type { MeasureTexts } from '#core/clinical/measureRules';
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { type KeptPrescription, readPrescription } from '../prescribing/keptPrescription';
import { EMPTY_NOTES, type VisitNotes } from './visitRecord';
import type { PickerOption } from './visitWords';

/** What is kept of an open visit, to go on with it later. */
export interface VisitDraft extends KeptPrescription {
  notes: VisitNotes;
  vitals: MeasureTexts;
  /** Diagnoses that an earlier save has counted already. */
  reported: readonly string[];
  /** The appointment for which the patient is seen; empty where none was chosen. */
  appointmentId: string;
}

const isOption = (value: unknown): value is PickerOption =>
  isRecord(value) && ['id', 'label', 'code'].every(name => typeof value[name] === 'string');

/** Values of the kind that the form holds there; anything else of a stored draft is left behind. */
function readNotes(stored: Fields): VisitNotes {
  const notes: Fields = { ...EMPTY_NOTES };
  for (const [name, empty] of Object.entries(EMPTY_NOTES)) {
    const value = stored[name];
    if (typeof empty === 'string' && typeof value === 'string') notes[name] = value;
    if (Array.isArray(empty) && Array.isArray(value))
      notes[name] = value.filter(each => (name === 'suspected' ? typeof each === 'string' : isOption(each)));
  }
  return notes as unknown as VisitNotes;
}

export function readVisitDraft(stored: unknown): VisitDraft {
  const draft = isRecord(stored) ? stored : {};
  const vitals = Object.entries(isRecord(draft.vitals) ? draft.vitals : {});
  return {
    notes: readNotes(isRecord(draft.notes) ? draft.notes : {}),
    vitals: Object.fromEntries(vitals.filter(([, text]) => typeof text === 'string')) as MeasureTexts,
    ...readPrescription(draft),
    reported: Array.isArray(draft.reported) ? draft.reported.filter(each => typeof each === 'string') : [],
    appointmentId: asText(draft.appointmentId),
  };
}
