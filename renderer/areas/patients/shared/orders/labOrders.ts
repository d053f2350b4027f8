import { labCatalogService, type TestNames } from '#areas/laboratory/services/labCatalogService';
import { type LabOrder, labOrderOf, orderedTestNames } from '#areas/laboratory/services/labOrder';
import type { LabReport } from '#areas/laboratory/services/labReport';
import { labRequestsService } from '#areas/laboratory/services/labRequestsService';
import { dataSharingService } from '#areas/referrals/services/dataSharingService';
import { statusOf } from '#core/http/ApiError';
import { getAuthToken } from '#core/http/request';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { asText, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { setLisTokenProvider } from '#core/lab/lisClient';
import { isLocalId } from '#core/offline/localIds';
import { getFacilityId } from '#core/session/sessionStore';
import { getSessionOwner } from '#core/session/sessionUser';
import { readOfPatient, serverIdOf } from '../../services/patientReads';

/** A laboratory order of a patient, from the laboratory's server or from the health records. */
export interface ChartLabOrder extends LabOrder {
  isFromLaboratory?: true;
}

export interface LabOrders {
  orders: ChartLabOrder[];
  /** Test names by their codes. */
  names: TestNames;
  /** The laboratory could not be asked: orders that only it knows are missing. */
  isPartial: boolean;
}

/** The reports by their order's identifier; null where one exists or not could not be found out. */
export type LabReports = ReadonlyMap<string, LabReport | null>;

/** Whoever has asked for a patient's records elsewhere sees the laboratory's only once that is granted. */
async function mayAskLaboratory(patientId: string, signal?: AbortSignal): Promise<boolean> {
  const requests = await dataSharingService.getForPatient(patientId, signal).then(listOf, () => []);
  const ours = requests.filter(each => asText(each.requestingFacilityId) === getFacilityId());
  return ours.length === 0 || ours.some(each => ['approved', 'emergency'].includes(asText(each.status)));
}

async function ordersOfLaboratory(patientId: string, signal?: AbortSignal): Promise<ChartLabOrder[]> {
  const orders = await labRequestsService.getByPatient(patientId, { limit: 100 }, signal);
  return orders.map(order => ({ ...order, isFromLaboratory: true }));
}

/** Those that the laboratory can't know yet: whoever does not see them orders the same tests again. */
async function ordersWaitingHere(patientId: string): Promise<ChartLabOrder[]> {
  const user = getSessionOwner();
  return (await waitingWrites()).changes
    .filter(change => change.kind === 'new' && change.collection === 'lab-orders' && !isTaken(change))
    .filter(({ owners, refused, userId }) => owners.includes(patientId) && (!refused || userId === user))
    .map(({ fields }) => labOrderOf(fields));
}

async function ordersOfHealthRecord(patientId: string, signal?: AbortSignal): Promise<ChartLabOrder[]> {
  const options = { signal, collection: 'lab-orders' };
  return labOrderOf.list(await readOfPatient(patientId, id => path`/patients/${id}/lab-orders`, options));
}

/** The laboratory orders of one patient; fails where "none" would only be a guess. */
export async function loadLabOrders(patientId: string, signal?: AbortSignal): Promise<LabOrders> {
  setLisTokenProvider(getAuthToken);
  const naming = labCatalogService.getTestNameMap().catch((): TestNames => ({}));
  const serverId = await serverIdOf(patientId);
  let failure: unknown;
  if (serverId && (await mayAskLaboratory(serverId, signal))) {
    const orders = await ordersOfLaboratory(serverId, signal).catch((error): ChartLabOrder[] => {
      failure = error;
      return [];
    });
    if (orders.length > 0) {
      const waiting = await ordersWaitingHere(serverId);
      return { orders: [...waiting, ...orders], names: await naming, isPartial: false };
    }
  }
  const orders = await ordersOfHealthRecord(patientId, signal);
  if (failure && orders.length === 0) throw failure;
  return { orders, names: await naming, isPartial: failure !== undefined };
}

const REPORTED = ['completed', 'resulted', 'reported'];

const mayHaveReport = ({ _id, isFromLaboratory, status, dispatchedAt }: ChartLabOrder) =>
  !isLocalId(_id) && (!isFromLaboratory || dispatchedAt !== '' || REPORTED.includes(status));

/** The reports that exist of these orders. */
export async function loadLabReports(
  patientId: string,
  orders: readonly ChartLabOrder[],
  signal?: AbortSignal,
): Promise<LabReports> {
  const found = await Promise.all(
    orders
      .filter(order => order._id && mayHaveReport(order))
      .map(async ({ _id: id, isFromLaboratory }): Promise<[string, LabReport | null] | undefined> => {
        const read = isFromLaboratory ? labRequestsService.getReport : labRequestsService.getReportByFhir;
        try {
          const report = await read(id, { patientId }, signal);
          return report.results.length > 0 ? [id, report] : undefined;
        } catch (error) {
          return statusOf(error) === 404 ? undefined : [id, null];
        }
      }),
  );
  return new Map(found.filter(each => each !== undefined));
}

/** The tests of an order, by name. */
export function testsOfOrder(order: LabOrder, names: TestNames): string[] {
  // A code in place of a name is looked up like any other.
  const tests = order.tests.map(test => (test.name === test.code ? { ...test, name: '' } : test));
  return orderedTestNames({ tests }, names);
}

/** What was ordered, by name. */
export const labOrderName = (order: LabOrder, names: TestNames): string =>
  testsOfOrder(order, names).join(', ') || 'Lab Request';
