import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';

export const PROVIDERS = 'diagnostic-providers';

/** Each hospital has its own contracts, addresses and passwords, also where two of them order from one laboratory. */
export const providersHere = (call: Call): Row[] =>
  call
    .table(`ehr:${PROVIDERS}`)
    .all()
    .filter(({ facilityId }) => !facilityId || facilityId === call.facilityId);
