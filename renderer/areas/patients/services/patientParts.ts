import type { ComponentType, ReactNode } from 'react';
import type { Grant } from '#core/access/screenRules';
import type { Patient } from './patient';

export type EncounterType = 'IPD' | 'OPD' | 'ED';

/** Where the patient is now. */
export interface PresentEncounter {
  type?: EncounterType;
  admissionId?: string;
  emergencyVisitId?: string;
}

/** The visit or stay of now: what is recorded belongs to it. */
export interface PresentVisit {
  type: 'inpatient' | 'emergency' | 'outpatient';
  id: string;
  /** When a stay began: what was measured during it still speaks of now. */
  began?: string;
  ward: string;
  bed: string;
  /** Of a stay in a ward: who covers it in this shift looks after the patient. */
  bedId?: string;
  /** Admitted, and no ward has given them a bed yet. */
  isWithoutBed?: boolean;
  /** What the ward has to know: "Fall risk, nothing by mouth after midnight". */
  notes?: string;
  /** The day on which they may go home. */
  expectedDischarge?: string;
  /** Who is responsible for the patient now. */
  doctor: string;
  doctorId: string;
}

export interface ObservationProps {
  formCode: string;
  patientId: string;
  admissionId?: string;
  readOnly?: boolean;
  onSaved?: () => void;
}

/** Whose record is open, and what may be done there. */
export interface OpenRecord {
  patientId: string;
  name: string;
  /** What is known of them so far; the names are those of `Patient`. */
  patient: { [Name in keyof Patient]?: Patient[Name] };
  encounter: PresentEncounter;
  visit?: PresentVisit;
  /** Nothing is recorded from here: of somebody who has died, or by somebody who may only read. */
  readOnly: boolean;
  /** The sheet at the foot of the bed, for forms that are filled in line by line. */
  Observations: ComponentType<ObservationProps>;
}

/** A section of the patient's record: of the chart that doctors and nurses open, and of the profile at the desk. */
export interface PatientSection {
  id: string;
  label: string;
  /** The record itself, what was ordered, or what is done for the patient. */
  group: 'record' | 'orders' | 'care';
  /** The section that it follows; else it ends its group. */
  after?: string;
  offered?: (who: OpenRecord) => boolean;
  draw: (who: OpenRecord) => ReactNode;
}

/** Something that is done for a patient from the head of their record, in a dialog. */
export interface PatientAction {
  id: string;
  label: string;
  Icon: ComponentType<{ size?: number }>;
  color?: string;
  /** Asked for by the patient's situation: it stands before the everyday ones. */
  isPressing?: boolean;
  /** Without this right it is not offered. */
  right?: Grant;
  offered?: (who: OpenRecord) => boolean;
  /** `onDone` looks at the record anew; a discharge names the stay that it has ended. */
  draw: (who: OpenRecord, dialog: { onClose: () => void; onDone: (endedStay?: string) => void }) => ReactNode;
}

/**
 * What else the record shows of other areas, with what each is given. An area says it of its own:
 *
 *     declare module '#areas/patients/services/patientParts' {
 *       interface PatientViews { operativeReport: { bookingId: string; onClose: () => void } }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: areas fill it
export interface PatientViews {}

/** What an area gives to the patient's record: `parts` of its `patientParts.tsx`, which is found by being there. */
export interface PatientParts {
  sections?: readonly PatientSection[];
  actions?: readonly PatientAction[];
  views?: { readonly [Name in keyof PatientViews]?: ComponentType<PatientViews[Name]> };
}
