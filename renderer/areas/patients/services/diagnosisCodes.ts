import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

const online = (signal?: AbortSignal) => ({ noOffline: true, _noMerge: true, signal });

/** The code lists from which diagnoses are picked, and the general catalogue behind them. */
export const diagnosisCodes = {
  /** Which lists this facility uses, under `sets`. */
  getEffectiveSettings: async (signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get('/code-set-settings/facility/effective', undefined, online(signal))),
  listEntries: async (codeSetId: string, query: { page: number; limit: number }): Promise<Fields[]> =>
    expectList(await apiClient.get(path`/code-sets/${codeSetId}/entries`, query, online())),
  searchDiagnosisCodes: async (q: string, limit = 20, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await apiClient.get('/diagnosis-codes/search', { q, limit }, online(signal))),
  getDiagnosisSuggestions: async (search: string, limit: number, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await apiClient.get('/clinical-master-data/diagnoses', { search, limit }, online(signal)),
      'diagnoses',
    ),
};
