import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';

/** One diagnosis made at a consultation, for the counts of diseases. Nobody waits for it. */
export const ingestDiagnosisEvent = (event: Fields): Promise<unknown> =>
  apiClient.post('/diagnosis-events', event, { collection: 'diagnosis-events' });
