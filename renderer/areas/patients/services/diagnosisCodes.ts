import { codeSetsService } from '#areas/facility/services/codeSetsService';
import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';

/** The code lists from which diagnoses are picked, and the general catalogue behind them. */
export const diagnosisCodes = {
  /** Which lists this facility uses, under `sets`. */
  getEffectiveSettings: (signal?: AbortSignal) => codeSetsService.getEffectiveSettings(signal),
  listEntries: async (codeSetId: string, query: { page: number; limit: number }): Promise<Fields[]> =>
    (await codeSetsService.listEntries(codeSetId, query)).rows.map(({ _id: id, ...entry }) => ({
      id,
      ...entry,
    })),
  searchDiagnosisCodes: (q: string, limit = 20, signal?: AbortSignal): Promise<Fields[]> =>
    codeSetsService.searchDiagnosisCodes(q, limit, signal),
  getDiagnosisSuggestions: async (search: string, limit: number, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await apiClient.get(
        '/clinical-master-data/diagnoses',
        { search, limit },
        { noOffline: true, _noMerge: true, signal },
      ),
      'diagnoses',
    ),
};
