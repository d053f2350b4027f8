import { conditionNames } from '#areas/patients/services/healthLists';
import { namesNoAllergy } from '#core/clinical/allergyState';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { ICD10 } from '#servers/sample/icd10';
import type { Patient } from '#servers/sample/patients';
import { isOfSexualHealth } from './referrals/scope';

const CODED = new Map(ICD10.map(entry => [entry.display.toLowerCase(), entry]));

/** In a text of several illnesses a name's own commas are slashes. */
function illnessNamed(told: string): { condition: string; icdCode?: string } {
  const entry = CODED.get(told.toLowerCase().replace(/\s*\/\s*/g, ', '));
  return entry ? { condition: entry.display, icdCode: entry.code } : { condition: told };
}

const illnessesIn = (told: unknown) =>
  (Array.isArray(told) ? told : String(told ?? '').split(','))
    .map(name => String(name).trim())
    // "None known" is said of illnesses in the same words as of allergies.
    .filter(name => name && !namesNoAllergy(name))
    .map(illnessNamed);

/** A confidential one whose name alone does not tell so would be read at every desk. */
const isTold = ({ condition: diagnosis, icdCode }: Fields): boolean =>
  isOfSexualHealth({ diagnosis }) || !isOfSexualHealth({ icdCode });

/**
 * Lists and desks read the illnesses in the patient's own record, which therefore follows their entries. What it alone
 * names stays.
 */
export function followIllnesses(call: Call, patientId: unknown, removed: readonly Fields[] = []): void {
  const patients = call.table<Patient>('patients');
  const patient = patients.get(String(patientId));
  if (!patient) return;
  const gone = removed.map(entry => ({ ...entry, status: 'resolved' }));
  const entries = [...call.table('conditions').by('patientId', patient._id).filter(isTold), ...gone];
  const names = conditionNames(entries, patient.chronicConditions ?? '').filter(Boolean);
  patients.update(patient._id, { chronicConditions: names.join(', ') });
}

/** Each lasting illness that somebody is registered with gets an entry: it can be coded, taken back and sent along. */
export function listIllnesses(
  call: Call,
  { _id: patientId, chronicConditions, acuteConditions }: Patient,
): void {
  for (const illness of illnessesIn(chronicConditions))
    call.table('conditions').add({
      ...illness,
      patientId,
      type: 'chronic',
      status: 'active',
      facilityId: call.facilityId,
      createdBy: call.user._id,
    });
  // No entries of their own tell there which comma belongs to a name.
  const acute = illnessesIn(acuteConditions).map(({ condition }) => condition.replace(/\s*,\s*/g, ' / '));
  const named = { chronicConditions: '', acuteConditions: acute.join(', ') || undefined };
  call.table<Patient>('patients').update(patientId, named);
  followIllnesses(call, patientId);
}
