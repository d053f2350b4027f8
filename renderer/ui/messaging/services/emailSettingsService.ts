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

/** What a server says of them; `masterUsual` is the master switch where it says nothing. */
export function emailSettingsOf(answer: unknown, masterUsual = true): FacilityEmailSettings {
  const record = recordOf(answer);
  if (!record) throw new Error('');
  const { masterEnabled, types, catalog, adminTogglesEnabledAtPlatform } = record;
  return {
    masterEnabled: masterUsual ? masterEnabled !== false : masterEnabled === true,
    types: isRecord(types) ? (types as EmailTypes) : {},
    catalog: Array.isArray(catalog) ? (catalog as EmailCatalogEntry[]).filter(each => asText(each?.key)) : [],
    adminTogglesEnabledAtPlatform: adminTogglesEnabledAtPlatform !== false,
    isQueued: isRecord(answer) && answer._offlineQueued === true,
  };
}

/** The calls behind a page of e-mail switches, whichever server keeps them. */
export interface EmailSettingsCalls {
  get: (facilityId: string) => Promise<FacilityEmailSettings>;
  update: (facilityId: string, change: EmailSettingsChange) => Promise<FacilityEmailSettings>;
  reset: (facilityId: string) => Promise<FacilityEmailSettings>;
}

const collection = 'email-settings';

/** Which automated e-mails a facility sends. */
export const emailSettingsService: EmailSettingsCalls = {
  get: async (facilityId: string) =>
    emailSettingsOf(await apiClient.get(path`/facilities/${facilityId}/email-settings`)),
  update: async (facilityId: string, change: EmailSettingsChange) =>
    emailSettingsOf(
      await apiClient.put(path`/facilities/${facilityId}/email-settings`, change, {
        collection,
        itemId: facilityId,
      }),
    ),
  reset: async (facilityId: string) =>
    emailSettingsOf(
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
