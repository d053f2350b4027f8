import { apiClient } from '#core/http/apiClient';
import { expectRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';

const onlineOnly = { noOffline: true };

/** Settings of one facility, which its administrators change one by one. */
export const facilitySettingsService = {
  getById: (facilityId: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/facilities/${facilityId}`, undefined, { ...onlineOnly, signal }),
  /** Whether everybody in the wards gets a task for the daily visit by itself. */
  getAutoWardRoundTasks: async (facilityId: string, signal?: AbortSignal): Promise<boolean> =>
    Boolean(expectRecord(await facilitySettingsService.getById(facilityId, signal)).autoWardRoundTasks),
  setAutoWardRoundTasks: (facilityId: string, enabled: boolean): Promise<unknown> =>
    apiClient.patch(
      path`/facilities/${facilityId}/auto-ward-round-tasks`,
      { enabled },
      { ...onlineOnly, collection: 'auto-ward-round-tasks' },
    ),
};
