import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { getLaboratoryScope, scopeRefusedResult } from '#core/session/requestScope';

type ReadOptions = Parameters<typeof lisClient.get>[2];

const BUBBLE_GRID = '/laboratory/equipment/utilization/bubble-grid';

/** The instruments of a laboratory, the tests that each runs, and how busy they are. */
export const labEquipmentService = {
  getAll: (query: Fields = {}, options?: ReadOptions) => lisClient.get('/equipment', query, options),
  create: (equipment: Fields) => lisClient.post('/equipment', equipment),
  getById: (id: string) => lisClient.get(path`/equipment/${id}`),
  update: (id: string, changes: Fields) => lisClient.patch(path`/equipment/${id}`, changes),
  delete: (id: string) => lisClient.delete(path`/equipment/${id}`),
  getOverview: (query: Fields = {}) => lisClient.get('/equipment/overview', query),
  updateStatus: (id: string, body: { status: string }) =>
    lisClient.patch(path`/equipment/${id}/status`, body),
  getTests: (id: string) => lisClient.get(path`/equipment/${id}/tests`),
  addTest: (id: string, test: Fields) => lisClient.post(path`/equipment/${id}/tests`, test),
  getBubbleGrid(query: Fields & { laboratoryId?: string } = {}): Promise<unknown> {
    const scope = getLaboratoryScope(query);
    if (!scope) return scopeRefusedResult(BUBBLE_GRID, []);
    return lisClient.get(BUBBLE_GRID, { ...scope, ...query }, { noOffline: true });
  },
  getUtilizationHistory: (id: string, query: Fields = {}) =>
    lisClient.get(path`/laboratory/equipment/${id}/utilization-history`, query),
};
