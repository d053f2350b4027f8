import { patientService } from '#areas/patients/services/patientService';
import { typedNumber } from '#core/kit/typedNumber';

export interface NurseNoteForm {
  mode: 'soap' | 'free';
  subjective: string;
  objective: string;
  assessment: string;
  plan: string;
  /** From 0 to 10; empty when nobody asked. */
  painScore: string;
  note: string;
}

export const EMPTY_NOTE: NurseNoteForm = {
  mode: 'soap',
  subjective: '',
  objective: '',
  assessment: '',
  plan: '',
  painScore: '',
  note: '',
};

const PARTS = ['subjective', 'objective', 'assessment', 'plan'] as const;

export function checkNurseNote(form: NurseNoteForm): Partial<Record<keyof NurseNoteForm, string>> {
  if (form.mode === 'free') return form.note.trim() ? {} : { note: 'Write the note.' };
  const missing = PARTS.filter(part => !form[part].trim());
  const score = form.painScore.trim() ? typedNumber(form.painScore) : 0;
  return {
    ...Object.fromEntries(missing.map(part => [part, 'This part is missing.'])),
    ...((score === undefined || score < 0 || score > 10) && {
      painScore: 'Pain score must be a number between 0 and 10.',
    }),
  };
}

/** The note as it stands in the chart at once. */
export function saveNurseNote(patientId: string, form: NurseNoteForm): Promise<unknown> {
  if (form.mode === 'free') return patientService.createMedicalNote(patientId, { note: form.note.trim() });
  const [subjective, objective, assessment, plan] = PARTS.map(part => form[part].trim());
  const painScore = typedNumber(form.painScore);
  return patientService.createSoapNote({ patientId, subjective, objective, assessment, plan, painScore });
}
