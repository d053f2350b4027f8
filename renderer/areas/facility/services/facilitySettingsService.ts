import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';

const onlineOnly = { noOffline: true };

export interface LaboratoryRef {
  id: string;
  name: string;
}

function toLaboratoryRef(value: unknown): LaboratoryRef | undefined {
  const id = idOf(value);
  const name = isRecord(value) ? asText(value.name) : '';
  return id && name ? { id, name } : undefined;
}

/** Settings of one facility, which its administrators change one by one. */
export const facilitySettingsService = {
  getById: (facilityId: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/facilities/${facilityId}`, undefined, { ...onlineOnly, signal }),
  rename: (facilityId: string, name: string): Promise<unknown> =>
    apiClient.patch(path`/facilities/${facilityId}/name`, { name }, { ...onlineOnly, collection: 'name' }),
  setBilling: (facilityId: string, billing: { currency: string; taxRate: number }): Promise<unknown> =>
    apiClient.patch(path`/facilities/${facilityId}/billing`, billing, {
      ...onlineOnly,
      collection: 'billing',
    }),
  /** Whether everybody in the wards gets a task for the daily visit by itself. */
  getAutoWardRoundTasks: async (facilityId: string, signal?: AbortSignal): Promise<boolean> =>
    Boolean(expectRecord(await facilitySettingsService.getById(facilityId, signal)).autoWardRoundTasks),
  setAutoWardRoundTasks: (facilityId: string, enabled: boolean): Promise<unknown> =>
    apiClient.patch(
      path`/facilities/${facilityId}/auto-ward-round-tasks`,
      { enabled },
      { ...onlineOnly, collection: 'auto-ward-round-tasks' },
    ),
  /** Where the facility sends its samples by itself; nothing where it has not chosen. */
  getDefaultLaboratory: async (
    facilityId: string,
    signal?: AbortSignal,
  ): Promise<LaboratoryRef | undefined> => {
    const address = path`/facilities/${facilityId}/default-laboratory`;
    const body = recordOf(await apiClient.get(address, undefined, { ...onlineOnly, signal })) ?? {};
    const record = firstOf(body.laboratory, body.defaultLaboratory, body);
    const named = toLaboratoryRef(record);
    if (named) return named;
    const id = idOf(record) || asText(firstOf(body.defaultLaboratoryId, body.laboratoryId));
    if (!id) return undefined;
    return (await facilitySettingsService.getAllLaboratories(signal)).find(each => each.id === id);
  },
  getAllLaboratories: async (signal?: AbortSignal): Promise<LaboratoryRef[]> =>
    expectList(
      await lisClient.get('/laboratory/all-list', undefined, { ...onlineOnly, signal }),
      'laboratories',
    )
      .map(toLaboratoryRef)
      .filter(each => each !== undefined),
};
