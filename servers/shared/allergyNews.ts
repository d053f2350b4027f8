import type { Patient } from '#servers/sample/patients';
import { warningsOf, warningsOfNamesakes } from '../ehr/pharmacy/prescribing';
import type { Call } from '../kit/routes';
import { hearersOf } from './laboratoryCriticals';
import { currentMedicinesOf } from './medicines';
import { notify } from './notifications';

export interface AgainstMedicine {
  kind?: unknown;
  message: string;
  doctorId: unknown;
}

/** What is found against a medicine after its prescription: whoever can stop it hears at once. */
export function tellPrescribers(
  call: Call,
  { _id: patientId, fullName: patientName }: Patient,
  title: string,
  found: readonly AgainstMedicine[],
): void {
  for (const { message, doctorId } of found)
    for (const userId of hearersOf(call, { _id: patientId, doctorId, patientId }))
      notify(call, userId, {
        title,
        message: `${patientName}: ${message}`,
        patientId,
        patientName,
        type: 'critical',
        priority: 'urgent',
      });
}

/** As somebody reads it to whom no department opens its forms: whoever wrote one there may read more than those who hear of it. */
export const asAnybody = (call: Call): Call => ({
  ...call,
  user: { ...call.user, _id: '', departmentId: undefined },
});

/** What the known allergies say against the medicines that the patient takes, and what a record says that may be theirs. */
const againstMedicines = (call: Call, patient: Patient): AgainstMedicine[] =>
  currentMedicinesOf(call, patient._id).flatMap(order =>
    [
      ...warningsOf(call, { ...order, patientId: patient._id }).filter(({ kind }) => kind === 'allergy'),
      ...warningsOfNamesakes(call, order, patient),
    ].map(({ kind, message }) => ({
      kind,
      message: `${order.medicationName}: ${message}`,
      doctorId: order.doctorId,
    })),
  );

/** To be asked before somebody's allergies, or who they are, change: the answer is called afterwards, and tells what is new. */
export function followAllergies(call: Call, patientId: string): () => void {
  const patientNow = () => call.table<Patient>('ehr:patients').need(patientId);
  const read = () => againstMedicines(asAnybody(call), patientNow());
  const known = new Set(read().map(({ message }) => message));
  return () => {
    const patient = patientNow();
    const fresh = read().filter(({ message }) => !known.has(message));
    const isAllergy = ({ kind }: AgainstMedicine) => kind === 'allergy';
    tellPrescribers(call, patient, 'Allergy to a running medicine', fresh.filter(isAllergy));
    const others = fresh.filter(each => !isAllergy(each));
    tellPrescribers(call, patient, 'Running medicine against one of an older record', others);
  };
}
