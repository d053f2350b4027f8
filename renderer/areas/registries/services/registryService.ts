import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { birthCalls } from './birthCalls';
import { deathCalls } from './deathCalls';
import { immunizationCalls } from './immunizationCalls';
import { nicuCalls } from './nicuCalls';

export type { Immunization } from './immunizationCalls';

/** Registers of births, deaths and vaccinations, and the documents that they issue. */
export const registryService = {
  ...birthCalls,
  ...deathCalls,
  ...nicuCalls,
  ...immunizationCalls,
  /** Numbers a document; only the server can. */
  generateDocument: (documentType: string, sourceRecordId: string, extra: Fields = {}): Promise<unknown> =>
    apiClient.post('/documents/generate', { documentType, sourceRecordId, ...extra }, { noOffline: true }),
};
