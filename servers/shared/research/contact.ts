import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { Patient } from '#servers/sample/patients';
import type { StoredContact } from '#servers/sample/research';
import { contactOf, log, now } from './unit';

const STATUSES = ['yes', 'no', 'not_asked'];

/** Whether the hospital may speak to somebody about studies: one answer, wherever it was given. */
export function saveContact(call: Call, patientId: string, preference: Fields): Partial<StoredContact> {
  const patient = call.table<Patient>('ehr:patients').need(patientId);
  if (!STATUSES.includes(String(preference.status))) refuse(400, 'Say yes, no or not asked');
  const table = call.table<StoredContact>('ehr:research-contact-preferences');
  const { status, channel, language, source } = preference as unknown as StoredContact;
  const kept = table.get(patientId);
  // A consent only says yes or no: how they want to be reached stays.
  const how =
    source === 'consent' ? { channel: kept?.channel, language: kept?.language } : { channel, language };
  const fields = { status, ...how, source, recordedAt: now(), facilityId: patient.facilityId };
  if (kept) table.update(patientId, fields);
  else table.add({ _id: patientId, patientId, ...fields });
  log(call, 'contact_preference', { detail: `${status}, by ${source}` });
  return contactOf(call, patientId);
}
