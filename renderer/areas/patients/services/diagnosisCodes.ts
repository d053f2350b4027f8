import { apiClient } from '#core/http/apiClient';
import { path } from '#core/kit/paths';

const online = (signal?: AbortSignal) => ({ noOffline: true, _noMerge: true, signal });

/** The code lists from which diagnoses are picked, and the general catalogue behind them. */
export const diagnosisCodes = {
  /** Which lists this facility uses. */
  getEffectiveSettings: (signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/code-set-settings/facility/effective', undefined, online(signal)),
  listEntries: (codeSetId: string, query: { page: number; limit: number }): Promise<unknown> =>
    apiClient.get(path`/code-sets/${codeSetId}/entries`, query, online()),
  searchDiagnosisCodes: (q: string, limit = 20, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/diagnosis-codes/search', { q, limit }, online(signal)),
  getDiagnosisSuggestions: (search: string, limit: number, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/clinical-master-data/diagnoses', { search, limit }, online(signal)),
};
