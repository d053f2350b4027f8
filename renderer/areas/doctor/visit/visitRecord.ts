import { diagnosisCodeFields } from '#areas/patients/shared/diagnosis/diagnosisCoding';
import type { Fields } from '#core/kit/answers';
import { filledFields } from '#core/kit/answers';
import { keyForm, type PickerOption } from './visitWords';

/** What the doctor wrote of one consultation, without its prescriptions. */
export interface VisitNotes {
  complaint: string;
  categories: readonly PickerOption[];
  symptoms: readonly PickerOption[];
  diagnosisText: string;
  diagnoses: readonly PickerOption[];
  /** Those that are only suspected, by their identifiers. */
  suspected: readonly string[];
  subjective: string;
  objective: string;
  assessment: string;
  plan: string;
}

export type ChangeNotes = (
  changes: Partial<VisitNotes> | ((before: VisitNotes) => Partial<VisitNotes>),
) => void;

export const EMPTY_NOTES: VisitNotes = {
  complaint: '',
  categories: [],
  symptoms: [],
  diagnosisText: '',
  diagnoses: [],
  suspected: [],
  subjective: '',
  objective: '',
  assessment: '',
  plan: '',
};

/** Only what somebody measured, by the names of the request. */
export type MeasuredVitals = Readonly<Record<string, number>>;

function complaintsOf({ complaint, categories }: VisitNotes, accepted: ReadonlySet<string>): Fields[] {
  const text = complaint.trim();
  if (categories.length === 0) return text ? [{ category: 'other', description: text }] : [];
  return categories.map(({ code, label }) => {
    const own = code || keyForm(label) || 'other';
    const category = accepted.has(own) ? own : 'other';
    return filledFields({ category, description: text || (category === 'other' ? label : '') });
  });
}

/** Each diagnosis, picked or in the doctor's own words. */
export function diagnosesOf({ diagnoses, suspected, diagnosisText }: VisitNotes): Fields[] {
  const text = diagnosisText.trim();
  if (diagnoses.length === 0) return text ? [{ diagnosisText: text, diagnosisType: 'primary' }] : [];
  return diagnoses.map(option =>
    filledFields({
      diagnosisText: option.label || option.id,
      icdCode: option.icdCode ?? undefined,
      ...diagnosisCodeFields(option),
      diagnosisType: suspected.includes(option.id) ? 'working' : 'primary',
    }),
  );
}

/** Visits keep temperatures in °F, without saying so; the form measures in °C. */
const toFahrenheit = (celsius: number) => Math.round((celsius * 9 * 10) / 5 + 320) / 10;

function vitalsOf({ temperature, systolicBP, diastolicBP, ...others }: MeasuredVitals): Fields | undefined {
  const vitals = filledFields({
    systolicBP: systolicBP === undefined ? undefined : Math.round(systolicBP),
    diastolicBP: diastolicBP === undefined ? undefined : Math.round(diastolicBP),
    ...others,
    temperature: temperature === undefined ? undefined : toFahrenheit(temperature),
  });
  return Object.keys(vitals).length > 0 ? vitals : undefined;
}

interface VisitFrame {
  patientId: string;
  clinicianId: string;
  /** The visit that is open already. */
  visitId?: string;
  /** The one for which the patient is seen: it ends with the visit. */
  appointmentId?: string;
  keepOpen: boolean;
  /** Complaint codes that the server knows. */
  accepted: ReadonlySet<string>;
}

export function toVisitRequest(notes: VisitNotes, measured: MeasuredVitals, frame: VisitFrame): Fields {
  const { patientId, clinicianId, visitId, appointmentId, keepOpen, accepted } = frame;
  const complaints = complaintsOf(notes, accepted);
  const diagnoses = diagnosesOf(notes);
  const soapNotes = filledFields({
    soapSubjective: notes.subjective.trim(),
    soapObjective: notes.objective.trim(),
    soapAssessment: notes.assessment.trim(),
    soapPlan: notes.plan.trim(),
  });
  return filledFields({
    patientId,
    visitId,
    appointmentId,
    keepOpen: visitId && keepOpen ? true : undefined,
    clinicianId,
    department: 'General',
    clinic: 'Main Clinic',
    visitType: 'new_consultation',
    chiefComplaints: complaints.length > 0 ? complaints : undefined,
    symptoms:
      notes.symptoms.length > 0
        ? notes.symptoms.map(({ label, id }) => ({ symptomName: label || id }))
        : undefined,
    vitals: vitalsOf(measured),
    diagnosisNote: notes.diagnosisText.trim(),
    diagnoses: diagnoses.length > 0 ? diagnoses : undefined,
    soapNotes: Object.keys(soapNotes).length > 0 ? soapNotes : undefined,
  });
}

/** Why a visit cannot be saved as it stands; the first thing that is missing. */
export function checkVisit(notes: VisitNotes, refusedVitals: number): string {
  if (!notes.complaint.trim() && notes.categories.length === 0)
    return 'Please enter a Chief Complaint or select a category.';
  // An empty one was not measured, which is no mistake.
  if (refusedVitals > 0) return 'Please enter valid numeric values for all Vital Signs.';
  if (!notes.diagnosisText.trim() && notes.diagnoses.length === 0)
    return 'Please enter a Diagnosis or select a diagnosis category.';
  return '';
}
