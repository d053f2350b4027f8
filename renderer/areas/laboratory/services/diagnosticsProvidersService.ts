import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** How the server reaches a provider for one kind of investigation. */
export interface ProviderEndpoint {
  domain: 'lab' | 'imaging';
  transport: string;
  baseUrl: string;
}

/** Only the server knows what is stored; it tells no more than that something is. */
export interface StoredCredentials {
  authType?: string;
  hasSecret?: boolean;
  hasClientId?: boolean;
  hasUsername?: boolean;
  hasTokenUrl?: boolean;
}

export interface ProviderCredentials {
  authType: string;
  clientId?: string;
  tokenUrl?: string;
  username?: string;
  secret?: string;
}

/** An outside laboratory or imaging centre, as administrators keep it. No field is certain. */
export interface ProviderRecord extends Fields {
  id: string;
  name?: string;
  providerType?: string;
  status?: string;
  contactName?: string;
  contactEmail?: string;
  contactPhone?: string;
  address?: string;
  notes?: string;
  veltoConnected?: boolean;
  veltoFacilityId?: string;
  veltoLabName?: string;
  endpoints?: ProviderEndpoint[];
  credentials?: StoredCredentials[];
}

/** A provider as it is written. */
export interface ProviderDraft extends Fields {
  name: string;
  providerType: string;
  status: string;
  veltoConnected: boolean;
  endpoints: ProviderEndpoint[];
  credentials: ProviderCredentials;
}

/** A laboratory that works on this platform. */
export interface VeltoLab {
  id: string;
  name?: string;
  address?: string;
}

const collection = 'providers';
const PROVIDERS = '/external-diagnostics/providers';

/** What is known to others must never lie on this device, neither in the queue nor in a copy. */
const holdsSecret = ({ credentials }: ProviderDraft) =>
  Object.keys(credentials).some(name => name !== 'authType');

const withoutSecret = (provider: ProviderDraft) => ({
  collection,
  noOffline: holdsSecret(provider),
  // Copies hold it as the server tells it; read otherwise, the next change would take the stored secret away.
  localOnlyFields: { credentials: [{ authType: provider.credentials.authType }] },
});

/** The outside laboratories and imaging centres that the facility orders from. */
export const diagnosticsProvidersService = {
  listProviders: async (query: Fields = {}, signal?: AbortSignal): Promise<ProviderRecord[]> =>
    expectList<ProviderRecord>(await apiClient.get(PROVIDERS, query, { collection, signal }), 'providers'),
  createProvider: (provider: ProviderDraft): Promise<unknown> =>
    apiClient.post(PROVIDERS, provider, withoutSecret(provider)),
  updateProvider: (id: string, provider: ProviderDraft): Promise<unknown> =>
    apiClient.put(PROVIDERS + path`/${id}`, provider, { ...withoutSecret(provider), itemId: id }),
  setProviderStatus: (id: string, status: string): Promise<unknown> =>
    apiClient.patch(PROVIDERS + path`/${id}/status`, { status }, { collection, itemId: id }),
  deleteProvider: (id: string): Promise<unknown> =>
    apiClient.delete(PROVIDERS + path`/${id}`, { collection, itemId: id }),
  searchVeltoLabs: async (search: string, signal?: AbortSignal): Promise<VeltoLab[]> =>
    expectList<VeltoLab>(
      await apiClient.get(`${PROVIDERS}/velto-labs`, { search }, { noOffline: true, signal }),
    ),
  getVeltoLab: async (id: string, signal?: AbortSignal): Promise<VeltoLab> =>
    expectRecord<VeltoLab>(
      await apiClient.get(PROVIDERS + path`/velto-labs/${id}`, undefined, { noOffline: true, signal }),
    ),
};
