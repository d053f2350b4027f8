import { apiClient } from '#core/http/apiClient';
import { asText, isRecord, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';

export interface EmailCatalogEntry {
  key: string;
  label: string;
  recipient?: string;
  description?: string;
  group?: string;
}

export type EmailTypes = Readonly<Record<string, boolean | undefined>>;

export interface FacilityEmailSettings {
  masterEnabled: boolean;
  /** Only `false` turns an e-mail off. */
  types: EmailTypes;
  catalog: EmailCatalogEntry[];
  /** False while the platform's operator has bypassed the facility's switches. */
  adminTogglesEnabledAtPlatform: boolean;
  /** The answer is what waits on this device to be sent. */
  isQueued: boolean;
}

/** Only what differs from the stored settings. */
export interface EmailSettingsChange {
  masterEnabled?: boolean;
  types?: Record<string, boolean>;
}

function settingsOf(answer: unknown): FacilityEmailSettings {
  const record = recordOf(answer);
  if (!record) throw new Error('');
  const { masterEnabled, types, catalog, adminTogglesEnabledAtPlatform } = record;
  return {
    masterEnabled: masterEnabled !== false,
    types: isRecord(types) ? (types as EmailTypes) : {},
    catalog: Array.isArray(catalog) ? (catalog as EmailCatalogEntry[]).filter(each => asText(each?.key)) : [],
    adminTogglesEnabledAtPlatform: adminTogglesEnabledAtPlatform !== false,
    isQueued: isRecord(answer) && answer._offlineQueued === true,
  };
}

const collection = 'email-settings';

/** Which automated e-mails a facility sends. */
export const emailSettingsService = {
  get: async (facilityId: string) =>
    settingsOf(await apiClient.get(path`/facilities/${facilityId}/email-settings`)),
  update: async (facilityId: string, change: EmailSettingsChange) =>
    settingsOf(
      await apiClient.put(path`/facilities/${facilityId}/email-settings`, change, {
        collection,
        itemId: facilityId,
      }),
    ),
  reset: async (facilityId: string) =>
    settingsOf(
      await apiClient.post(
        path`/facilities/${facilityId}/email-settings/reset`,
        {},
        {
          collection,
          itemId: facilityId,
        },
      ),
    ),
};
