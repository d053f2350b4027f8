/*
 * Reaches the instruments of a laboratory over HTTP and brings the answers into typed lists and
 * records. Most calls go straight to the laboratory client, while the usage grid goes through
 * `readOfLaboratory`. Nothing is kept between calls, so a screen that changes an instrument has to
 * read it again to see what the server made of it.
 */
import { expectList, expectRecord, type Fields, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { type LabQuery, readOfLaboratory } from './labScope';

type ReadOptions = Parameters<typeof lisClient.get>[2];

export interface LabEquipment extends Fields {
  _id?: string;
  id?: string;
  name?: string;
  equipmentName?: string;
  equipmentCode?: string;
  manufacturer?: string;
  /** "operational", "maintenance" or "out_of_service". */
  status?: string;
  departmentId?: string;
  dailyCapacity?: number;
  lastMaintenanceDate?: string;
}

/** How busy one instrument was. */
export interface EquipmentUse extends Fields {
  equipmentId?: string;
  activeSlots?: number;
  testsPerformed?: number;
  utilizationPct?: number;
}

/** The instruments of a laboratory, the tests that each runs, and how busy they are. */
export const labEquipmentService = {
  getAll: async (query: LabQuery = {}, options?: ReadOptions): Promise<LabEquipment[]> =>
    expectList<LabEquipment>(await lisClient.get('/equipment', query, options), 'equipment'),
  create: async (equipment: Fields) =>
    writtenRecord<LabEquipment>(await lisClient.post('/equipment', equipment), 'equipment'),
  getById: async (id: string) =>
    expectRecord<LabEquipment>(await lisClient.get(path`/equipment/${id}`), 'equipment'),
  update: (id: string, changes: Fields): Promise<unknown> => lisClient.patch(path`/equipment/${id}`, changes),
  delete: (id: string): Promise<unknown> => lisClient.delete(path`/equipment/${id}`),
  // The answer is passed on unchecked, as `unknown`, so callers must test its shape before they
  // use it; the same holds for the utilization history.
  getOverview: (query: LabQuery = {}): Promise<unknown> => lisClient.get('/equipment/overview', query),
  // Status has an address of its own, apart from `update`. The collection and id tell the client
  // which stored item the change concerns.
  updateStatus: (id: string, body: { status: string }): Promise<unknown> =>
    lisClient.patch(path`/equipment/${id}/status`, body, { collection: 'lab-equipment', itemId: id }),
  getTests: async (id: string): Promise<Fields[]> =>
    expectList(await lisClient.get(path`/equipment/${id}/tests`), 'tests'),
  // A POST, yet it changes an existing instrument: `operation` and `itemId` mark it as an update
  // of that one, not as a new record.
  addTest: (id: string, test: Fields): Promise<unknown> =>
    lisClient.post(path`/equipment/${id}/tests`, test, { itemId: id, operation: 'update' }),
  getBubbleGrid: async (query: LabQuery = {}, signal?: AbortSignal): Promise<EquipmentUse[]> =>
    expectList<EquipmentUse>(
      await readOfLaboratory('/laboratory/equipment/utilization/bubble-grid', query, undefined, {
        noOffline: true,
        signal,
      }),
      'equipment',
    ),
  getUtilizationHistory: (id: string, query: LabQuery = {}): Promise<unknown> =>
    lisClient.get(path`/laboratory/equipment/${id}/utilization-history`, query),
};
