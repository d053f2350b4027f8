import type { AssignableNurse } from '#areas/laboratory/services/bloodBankService';
import {
  BLOOD_GROUPS,
  fromBloodGroupCode,
  toBloodComponentCode,
  toBloodGroupCode,
} from '#areas/laboratory/vocabulary';
import { patientOf } from '#areas/patients/services/patient';
import { asText, type Fields } from '#core/kit/answers';
import type { OrderPatient } from '../../shared/orderTypes';

/** The patient's own group, however it is written; nothing where it is not known: a guess could kill. */
export function knownBloodGroup(written: unknown): string {
  const group = asText(fromBloodGroupCode(asText(written).trim()));
  const short = group
    .toUpperCase()
    .replace(/\s+/g, '')
    .replace(/POS(ITIVE)?$/, '+')
    .replace(/NEG(ATIVE)?$/, '-');
  return BLOOD_GROUPS.includes(short) ? short : '';
}

export interface TransfusionDraft {
  bloodGroup: string;
  component: string;
  units: string;
  indication: string;
  urgency: string;
  laboratoryId: string;
  nurses: AssignableNurse[];
}

/** Of somebody whose record is not known the number that people read: the blood bank finds them by it too. */
export const requestPatientId = (patient: OrderPatient): string => {
  const { _id, veltoId, mrn } = patientOf(patient);
  return _id || veltoId || mrn;
};

/**
 * Whom the request goes to unless somebody else is chosen: who is on shift in a general ward. Where the patient lies in another
 * one, its own nurses: nobody else gives the blood, and only who is named sees the request.
 */
export function usualNurses(nurses: readonly AssignableNurse[], ward = ''): AssignableNurse[] {
  const present = nurses.filter(({ hasActiveShift }) => hasActiveShift);
  const general = present.filter(({ isGeneralWard }) => isGeneralWard);
  const own = present.filter(({ wardName }) => ward !== '' && wardName === ward);
  return own.length > 0 && !own.some(({ isGeneralWard }) => isGeneralWard) ? own : general;
}

export function toTransfusionRequest(draft: TransfusionDraft, patient: OrderPatient, name: string): Fields {
  return {
    patientId: requestPatientId(patient),
    ...(name && { patientNameSnapshot: name }),
    bloodGroupRequired: toBloodGroupCode(draft.bloodGroup),
    componentRequired: toBloodComponentCode(draft.component),
    unitsRequested: Number(draft.units),
    indication: draft.indication.trim(),
    urgency: draft.urgency,
    laboratoryId: draft.laboratoryId,
    assignedNurseIds: draft.nurses.map(({ id }) => id),
  };
}
