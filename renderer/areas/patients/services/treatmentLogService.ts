import { getUserDisplayName } from '#core/display/names';
import { apiClient } from '#core/http/apiClient';
import { serverNow } from '#core/http/serverTime';
import { readAllPages } from '#core/kit/allPages';
import { path } from '#core/kit/paths';
import { getCurrentUser } from '#core/session/sessionStore';
import { readOfPatient } from './patientReads';
import type { EncounterLink } from './vitalTypes';

/** A treatment that somebody gave, signed by who wrote it down. */
export interface TreatmentLogEntry extends EncounterLink {
  _id?: string;
  id?: string;
  treatmentProvided?: string;
  /** When it was given. */
  dateTime?: string;
  officerId?: string;
  officerName?: string;
  _isLocal?: boolean;
}

export interface NewTreatment extends EncounterLink {
  treatmentProvided: string;
  /** Now, when nothing is said. */
  dateTime?: string;
}

const collection = 'treatment-logs';

/** The running list of treatments of one patient. */
export const treatmentLogService = {
  /** All of them: what was given weeks ago in a long stay is asked for, too. */
  getByPatient: async (patientId: string, signal?: AbortSignal): Promise<TreatmentLogEntry[]> => {
    const address = (id: string) => path`/patients/${id}/treatment-log`;
    const { rows } = await readAllPages<TreatmentLogEntry>(
      (page, limit) => readOfPatient(patientId, address, { query: { page, limit }, signal, collection }),
      { limit: 50 },
    );
    return rows;
  },
  /** The time is taken here: an entry that waits on this device may reach the server hours later. */
  create: (
    patientId: string,
    { dateTime = serverNow().toISOString(), ...entry }: NewTreatment,
  ): Promise<unknown> =>
    apiClient.post(
      path`/patients/${patientId}/treatment-log`,
      { ...entry, dateTime },
      { collection, localOnlyFields: { patientId, officerName: getUserDisplayName(getCurrentUser()) } },
    ),
  delete: (patientId: string, entryId: string): Promise<unknown> =>
    apiClient.delete(path`/patients/${patientId}/treatment-log/${entryId}`, { collection, itemId: entryId }),
};
