import type { Patient } from '#servers/sample/patients';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';

export interface MessagePreferences {
  preferredChannel?: string;
  readyForCollectionEnabled?: boolean;
  refillRemindersEnabled?: boolean;
  contactPhone?: string;
  contactEmail?: string;
  optedOut?: boolean;
}

/** What the patient chose, with the phone of the record until they gave another. */
export function messagePreferences(call: Call, patientId: string): MessagePreferences & Fields {
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  const contactPhone = String(patient?.phoneNumber ?? '');
  return { contactPhone, ...call.table('ehr:message-preferences').get(patientId) };
}

/** Sends a message as the patient wants it, and tells what became of it. */
export function messagePatient(call: Call, patientId: string, text: string, isWanted = true) {
  const { preferredChannel = 'sms', optedOut, ...wishes } = messagePreferences(call, patientId);
  const isSuppressed = optedOut || !isWanted || preferredChannel === 'none';
  const address = preferredChannel === 'email' ? wishes.contactEmail : wishes.contactPhone;
  const status = isSuppressed ? 'suppressed' : address ? 'delivered' : 'failed';
  call.table('ehr:patient-messages').add({ patientId, text, channel: preferredChannel, status });
  return status;
}

/** Sends a message of the pharmacy, or refuses with why none goes out. */
export function sendToPatient(call: Call, patientId: string, kind: 'ready' | 'refill', text: string): void {
  const wishes = messagePreferences(call, patientId);
  const isWanted =
    kind === 'ready' ? wishes.readyForCollectionEnabled !== false : wishes.refillRemindersEnabled !== false;
  const status = messagePatient(call, patientId, text, isWanted);
  if (status === 'suppressed')
    refuse(422, 'The patient does not want such messages. Call or tell them in person.');
  if (status === 'failed') refuse(422, 'The pharmacy has no number or address of this patient.');
}
