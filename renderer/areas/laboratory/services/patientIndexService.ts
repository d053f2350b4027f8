import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** Somebody who walks in, as the desk writes them down. */
export interface WalkIn {
  firstName: string;
  lastName: string;
  dateOfBirth: string;
  gender: string;
  phoneNumber: string;
  nationalId: string;
  village: string;
  email: string;
}

/** A patient of the index who may be the same person. */
export interface MatchCandidate {
  patientId: string;
  name?: string;
  dateOfBirth?: string;
  gender?: string;
  phone?: string;
  nationalId?: string;
  /** From 0 to 1. */
  score?: number;
  reasons?: string[];
}

export interface MatchAnswer {
  /** "match", "review", or anything else for no match. */
  decision?: string;
  bestScore?: number;
  candidates?: MatchCandidate[];
  aiAssessment?: string;
}

export interface RegistrationAnswer {
  decision?: string;
  patient?: { id?: string; firstName?: string; lastName?: string };
  taskId?: string;
}

/** A registration of which somebody must say whether it is a new person. */
export interface DedupReviewTask extends Fields {
  id: string;
  status?: string;
  demographics?: Partial<WalkIn>;
  createdAt?: string;
  matches?: MatchCandidate[];
  resolutionNotes?: string;
}

const reviewed = (itemId: string) => ({ collection: 'mpi-review', itemId, noOffline: true });

/** The index of all patients: one person, one record. It decides by itself, so nothing here waits on a device. */
export const patientIndexService = {
  /** Files nothing, so that no copy of the device takes the question for a patient. */
  matchPatient: async (person: WalkIn): Promise<MatchAnswer> =>
    expectRecord<MatchAnswer>(
      await apiClient.request('/mpi/match', { method: 'POST', body: JSON.stringify(person) }),
    ),
  async registerPatient(person: WalkIn): Promise<RegistrationAnswer> {
    // Filed apart: the answer is a decision, and what was typed is no patient before it.
    const options = { collection: 'mpi-registrations', noOffline: true };
    const answer = await apiClient.post('/mpi/register', person, options);
    emitDataChanged('patients', 'create');
    return expectRecord<RegistrationAnswer>(answer);
  },
  listDedupReview: async (signal?: AbortSignal): Promise<DedupReviewTask[]> =>
    expectList<DedupReviewTask>(
      await apiClient.get('/mpi/dedup-review', undefined, { _noMerge: true, signal }),
    ),
  resolveDedupReview: (
    id: string,
    decision: { action: 'link'; patientId: string } | { action: 'create' },
  ): Promise<unknown> => apiClient.patch(path`/mpi/dedup-review/${id}/resolve`, decision, reviewed(id)),
  rejectDedupReview: (id: string, notes: string): Promise<unknown> =>
    apiClient.patch(path`/mpi/dedup-review/${id}/reject`, { notes }, reviewed(id)),
};
