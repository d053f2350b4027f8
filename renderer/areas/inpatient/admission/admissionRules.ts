import { namedVisitOf } from '#areas/patients/services/patient';
import type { Fields } from '#core/kit/answers';
import type { AdmitTransferMode } from '../shared/admissionTypes';
import type { GenderWarning } from '../shared/wardGenderWarning';
import { genderPolicyText } from '../shared/wardGenderWarning';

export interface ModeOption {
  value: AdmitTransferMode;
  label: string;
}

// Where a warning in the dialog leads to, though the patient's row did not offer it.
export const FROM_EMERGENCY: ModeOption = {
  value: 'ed-to-ipd',
  label: 'Emergency → Inpatient (Admit)',
};
export const MOVE: ModeOption = { value: 'ipd-transfer', label: 'Ward Transfer (IPD)' };

/** Where the patient is now: "OPD", "ED", "IPD", or "NONE". */
function encounterTypeOf(patient: Fields): string {
  const word = namedVisitOf(patient).type.toUpperCase();
  return word === 'EMERGENCY' ? 'ED' : word || 'NONE';
}

/** What can be done with a patient from where they are. */
export function admitModeOptions(patient: Fields | undefined, mayAdmit: boolean): ModeOption[] {
  if (!patient)
    return mayAdmit
      ? [
          { value: 'opd-to-ipd', label: 'Admit — Elective (OPD)' },
          { value: 'ed-to-ipd', label: 'Admit — From Emergency (ED)' },
          { value: 'emergency-admit', label: 'Admit — Emergency (Direct)' },
        ]
      : [{ value: 'opd-to-ipd', label: 'Admit Patient' }];
  const offers: Record<string, ModeOption[]> = {
    OPD: [
      { value: 'opd-to-ipd', label: 'Admit — Elective' },
      { value: 'emergency-admit', label: 'Admit — Emergency' },
    ],
    ED: [FROM_EMERGENCY],
    IPD: [MOVE],
  };
  const type = encounterTypeOf(patient);
  const place = type === 'NONE' ? 'OPD' : type;
  const toEmergency: ModeOption = { value: 'opd-to-ed', label: 'Transfer to ED (no bed)' };
  return [...(mayAdmit ? (offers[place] ?? []) : []), ...(place === 'OPD' ? [toEmergency] : [])];
}

export const needsBed = (mode: AdmitTransferMode | ''): boolean => mode !== '' && mode !== 'opd-to-ed';
export const isTransfer = (mode: AdmitTransferMode | ''): boolean => mode === 'ipd-transfer';

/** The open visit or stay that the patient comes from, as far as one was found. */
export interface OpenEncounter {
  outpatientVisitId?: string;
  /** Also looked up where somebody is to be admitted as an outpatient. */
  emergencyVisitId?: string;
  /** The stay in a ward that the patient has now. */
  admissionId?: string;
  /** "MW-01, Medical Ward" of that stay. */
  place?: string;
  /** The bed out of which somebody is moved, as the screen knew it; empty where they have none. */
  bedNumber?: string;
  /** Whether there is a stay or an emergency visit could not be found out: that is not "none". */
  isUnsure?: boolean;
}

export interface AdmissionForm {
  mode: AdmitTransferMode | '';
  wardId: string;
  bedId: string;
  condition: string;
  department: string;
  chiefComplaint: string;
  priority: string;
  notes: string;
  reason: string;
}

export interface AdmissionState {
  form: AdmissionForm;
  open: OpenEncounter;
  /** No open visit was found, so what brings the patient is typed instead. */
  isManual: boolean;
  /** The person has read that the patient is admitted, or not admitted, and wants to go on. */
  isAnyway: boolean;
  genderWarning: GenderWarning | undefined;
  doctorId: string;
  /** Doctors can't be looked up without a connection: whoever lies in a bed then gets one later. */
  isOffline?: boolean;
}

/** Whoever is admitted and lies in no bed is given one: nobody is moved, and nobody asks why. */
export const getsFirstBed = ({ form, open }: Pick<AdmissionState, 'form' | 'open'>): boolean =>
  isTransfer(form.mode) && Boolean(open.admissionId) && open.bedNumber === '';

/** An admission that starts from no visit: it needs a reason and a doctor of its own. */
export const isFreshAdmission = ({ form, isManual }: Pick<AdmissionState, 'form' | 'isManual'>): boolean =>
  form.mode === 'emergency-admit' || (isManual && needsBed(form.mode) && !isTransfer(form.mode));

/** An outpatient's way for somebody who is in the emergency department. */
export const isInEmergency = ({ form, open }: Pick<AdmissionState, 'form' | 'open'>): boolean =>
  Boolean(open.emergencyVisitId) && ['opd-to-ipd', 'opd-to-ed'].includes(form.mode);

/** No open visit was found from which the patient could be taken. */
export const lacksVisit = (mode: AdmitTransferMode | '', open: OpenEncounter): boolean =>
  mode === 'ed-to-ipd'
    ? !open.emergencyVisitId
    : ['opd-to-ed', 'opd-to-ipd'].includes(mode) && !open.outpatientVisitId;

type Problem = { message: string; isManual?: true };

/** The first thing that keeps the admission from being sent, in the order in which people fill it in. */
export function problemWith(state: AdmissionState): Problem | undefined {
  const { form, open, isManual, isAnyway, genderWarning, doctorId, isOffline } = state;
  const { mode, wardId, bedId } = form;
  const says = (message: string): Problem => ({ message });
  if (!mode) return says('Please select a transfer type.');
  if (open.admissionId && !isTransfer(mode) && !isAnyway)
    return says(
      'This patient already has an active admission. Transfer the bed/ward or click "Proceed Anyway" to create a new admission.',
    );
  if (isInEmergency(state) && !isAnyway)
    return says(
      mode === 'opd-to-ed'
        ? 'This patient is in the emergency department already.'
        : 'This patient is in the emergency department. Admit them from there, or choose "Admit as elective".',
    );
  if (needsBed(mode) && !wardId) return says('Please select a destination ward.');
  if (genderWarning) return says(genderPolicyText(genderWarning));
  if (needsBed(mode) && !bedId) return says('Please select a destination bed.');
  if ((isManual || mode === 'emergency-admit') && !form.chiefComplaint.trim() && !isTransfer(mode))
    return says('Please enter the chief complaint / reason.');
  if (isFreshAdmission(state) && !doctorId && !isOffline)
    return says('Choose the admitting doctor — a new admission needs one.');
  const lacks = (kind: string): Problem => ({
    message: `No active ${kind} visit found. Enter the chief complaint below to continue.`,
    isManual: true,
  });
  if (!isManual && lacksVisit(mode, open)) return lacks(mode === 'ed-to-ipd' ? 'emergency' : 'outpatient');
  if (isTransfer(mode) && !getsFirstBed(state) && !form.reason.trim())
    return says('Please provide a reason for the ward transfer.');
  if (isTransfer(mode) && !open.admissionId && !isAnyway)
    return says(
      open.isUnsure
        ? 'Whether this patient is admitted could not be checked. Please try again.'
        : open.emergencyVisitId
          ? 'This patient is in the emergency department. Admit them from there.'
          : 'This patient is not admitted, so there is no stay to transfer. Choose "Admit and transfer" to admit them now.',
    );
  return undefined;
}
