import { apiClient } from '#core/http/apiClient';

/** The facility's currency as its server keeps it. */
export const currencySettingsService = {
  get: () => apiClient.get('/settings/currency'),
  update: (currency: string) => apiClient.patch('/settings/currency', { currency }),
};
