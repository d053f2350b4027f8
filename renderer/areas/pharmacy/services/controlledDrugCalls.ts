import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { movingStock, pharmacy, pharmacyPage } from './pharmacyCalls';

const LOGS = 'controlled-logs';

/** What is added to the register of controlled drugs afterwards: an entry itself is never changed. */
export const controlledDrugCalls = {
  /** A second entry takes the place of the first one, which stays to be read. */
  correctRegisterEntry: (id: string, correction: Fields & { reason: string; witnessToken: string }) =>
    movingStock(pharmacy.online('correctControlledLog', [id], correction, { collection: LOGS })),
  /** The register between two days, as the server writes it. */
  exportControlledLogs: (startDate: string, endDate: string): Promise<Blob> =>
    apiClient.getBlob(`${pharmacy.addressOf('exportControlledLogs')}${queryOf({ startDate, endDate })}`),
  getInvestigations: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('investigations', query, signal, 'investigations'),
  closeInvestigation: (id: string, outcome: Fields) =>
    movingStock(pharmacy.online('closeInvestigation', [id], outcome, { collection: LOGS })),
};
