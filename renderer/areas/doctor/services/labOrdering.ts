/*
 * Sends one patient's lab order to the server and replaces two refusals with a sentence that
 * people can read.
 */
import { statusOf } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';

export interface NewLabOrder {
  testCodes: string[];
  priority: string;
  clinicalIndication: string;
  encounterId?: string;
  encounterType?: string;
}

const NOT_OFFERED =
  'Lab ordering is not available from this endpoint yet. Please contact support or use the laboratory workflow directly.';

/** Orders tests of the facility's own laboratory. */
export async function orderLabTests(patientId: string, order: NewLabOrder): Promise<unknown> {
  try {
    return await apiClient.post(path`/patients/${patientId}/lab-orders`, order, {
      collection: 'lab-orders',
      localOnlyFields: {
        tests: order.testCodes,
        status: 'pending',
        requestedAt: timeNow().toISOString(),
      },
    });
  } catch (failure) {
    // A failure without a status counts as 0, which is not in the list, so it is thrown on
    // unchanged, just like a 403 or a 500.
    throw [404, 405].includes(statusOf(failure) ?? 0) ? new Error(NOT_OFFERED) : failure;
  }
}
