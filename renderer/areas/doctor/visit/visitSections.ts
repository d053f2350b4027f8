/*
 * Turns a half-written visit into a list of sections, each with a state and a short hint. It only
 * reads what it is given: texts are trimmed first, so blanks count as unwritten. Complaint and
 * diagnosis follow the same conditions as `checkVisit`, so the two have to change together.
 */
import type { MeasureTexts } from '#core/clinical/measureRules';
import type { VisitNotes } from './visitRecord';

export type SectionState = 'done' | 'open' | 'missing';

export interface VisitSection {
  id: string;
  name: string;
  state: SectionState;
  /** What is still open, in a word or two. */
  open: string;
}

interface Written {
  notes: VisitNotes;
  vitals: MeasureTexts;
  refusedVitals: number;
  medicines: number;
  isMedicineStarted: boolean;
  isSigned: boolean;
}

/**
 * The order matters: the first vital without a text is the one the hint names. With only blood
 * pressure written, the hint is "no heart rate".
 */
const VITALS: [key: string, name: string][] = [
  ['systolicBP', 'blood pressure'],
  ['heartRate', 'heart rate'],
  ['temperature', 'temperature'],
  ['weight', 'weight'],
  ['height', 'height'],
];

/**
 * Drops the hint of a finished section, so callers can pass one without checking the state.
 */
const section = (id: string, name: string, state: SectionState, open = ''): VisitSection => ({
  id,
  name,
  state,
  open: state === 'done' ? '' : open,
});

/** The parts of a visit and what is open in them. Only what keeps it from being saved is missing. */
export function visitSections(written: Written): VisitSection[] {
  const { notes, vitals, refusedVitals, medicines, isMedicineStarted, isSigned } = written;
  const unmeasured = VITALS.filter(([key]) => !vitals[key]?.trim());
  // Counts every text, also of vitals outside `VITALS`. "none" therefore means that nothing at all
  // was written.
  const measured = Object.values(vitals).filter(text => text.trim()).length;
  // Keeps the order of the list: with only `subjective` written, three remain and the hint reads
  // "no objective".
  const unwritten = (['subjective', 'objective', 'assessment', 'plan'] as const).filter(
    name => !notes[name].trim(),
  );
  const hasComplaint = notes.complaint.trim() !== '' || notes.categories.length > 0;
  const hasDiagnosis = notes.diagnosisText.trim() !== '' || notes.diagnoses.length > 0;
  return [
    section('complaint', 'Complaint', hasComplaint ? 'done' : 'missing', 'missing'),
    refusedVitals > 0
      ? section('vitals', 'Vital signs', 'missing', `${refusedVitals} to correct`)
      : section(
          'vitals',
          'Vital signs',
          unmeasured.length === 0 ? 'done' : 'open',
          measured === 0 ? 'none' : `no ${unmeasured[0]?.[1]}`,
        ),
    section(
      'notes',
      'Notes',
      unwritten.length === 0 ? 'done' : 'open',
      unwritten.length === 4 ? 'none' : `no ${unwritten[0]}`,
    ),
    section('diagnoses', 'Diagnoses', hasDiagnosis ? 'done' : 'missing', 'missing'),
    section(
      'prescriptions',
      'Prescriptions',
      isMedicineStarted ? 'missing' : medicines > 0 ? 'done' : 'open',
      isMedicineStarted ? 'one not added' : 'none',
    ),
    ...(medicines > 0 ? [section('signature', 'Signature', isSigned ? 'done' : 'missing', 'missing')] : []),
  ];
}
