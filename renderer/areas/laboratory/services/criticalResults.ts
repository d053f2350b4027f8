import { idsOf, readOfPatient } from '#areas/patients/services/patientReads';
import { readableUnits } from '#core/display/measures';
import { isOfflineError, statusOf } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, type Fields, firstOf, idOf, inside, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { asAmended } from './amendments';
import type { ExternalDiagnosticOrder } from './externalDiagnosticsService';
import { externalOrderTrackingService } from './externalOrderTrackingService';
import type { ImagingRequest } from './imagingRequestsService';
import { nameIn } from './labPerson';
import { labResultOf } from './labResult';
import { withSide } from './studySide';

export type CriticalSource = 'laboratory' | 'imaging' | 'outside';

/** A dangerous result of which nobody who cares for the patient has taken note. */
export interface CriticalResult {
  id: string;
  source: CriticalSource;
  patientId: string;
  /** What was examined, and what was found, with its unit. */
  name: string;
  value: string;
  referenceRange: string;
  resultedAt: string;
  orderedBy: string;
  requestNumber: string;
  /** Found and released, while its report has not been sent yet. */
  isPreliminary: boolean;
}

export interface CriticalResults {
  open: CriticalResult[];
  /** Who could not be asked: critical results of theirs may be missing, which is not "none". */
  missing: string[];
}

const withUnit = (value: string, unit: string) =>
  readableUnits(unit && !value.endsWith(unit) ? `${value} ${unit}`.trim() : value);

async function ofLaboratory(patientId: string, signal?: AbortSignal): Promise<CriticalResult[]> {
  const answer = await readOfPatient(patientId, () => '/dashboard/critical-lab-alerts', {
    query: { patientId },
    signal,
  });
  return expectList(answer, 'alerts')
    .filter(alert => !alert.acknowledgedAt)
    .flatMap(alert => {
      const about = labResultOf(alert);
      const values = listOf(alert.fields).map(labResultOf);
      return (values.length > 0 ? values : [about]).map(each => ({
        id: idOf(alert),
        source: 'laboratory' as const,
        patientId: about.patientId,
        name: each.testName || about.testName,
        value: `${withUnit(each.value || about.value, each.unit)}${each.isDoubtful ? ', may be wrong' : ''}`,
        referenceRange: each.referenceRange,
        resultedAt: about.resultedAt,
        orderedBy: about.orderedBy,
        requestNumber: about.requestNumber,
        isPreliminary: about.status === 'preliminary',
      }));
    });
}

const outsideOrders = async (patientId: string, signal?: AbortSignal): Promise<ExternalDiagnosticOrder[]> =>
  expectList<ExternalDiagnosticOrder>(
    await readOfPatient(patientId, () => '/external-diagnostics/orders', { query: { patientId }, signal }),
    'orders',
  );

/** What outside providers have found, each taken between its order and its result. */
export const outsideResults = async (patientId: string, signal?: AbortSignal) =>
  (await outsideOrders(patientId, signal)).flatMap(({ items = [], createdAt, ...order }) =>
    items
      .filter(({ result }) => result)
      .map(({ name, result, resultedAt }) => {
        const { value, unit } = labResultOf({ ...result });
        const orderedAt = asText(createdAt);
        const at = asText(firstOf(resultedAt, order.resultedAt)) || orderedAt;
        return { testName: asText(name), value, unit, orderedAt, resultedAt: at };
      }),
  );

async function ofOutside(patientId: string, signal?: AbortSignal): Promise<CriticalResult[]> {
  return (await outsideOrders(patientId, signal)).flatMap(order =>
    (order.items ?? [])
      .filter(item => item.criticalPending && !item.criticalAckAt)
      .map(item => {
        const found = labResultOf({ ...item.result });
        return {
          id: item.id,
          source: 'outside' as const,
          patientId: asText(order.patientId),
          name: asText(item.name),
          value: withUnit(found.value, found.unit),
          referenceRange: found.referenceRange,
          resultedAt: asText(firstOf(order.resultedAt, order.updatedAt, order.createdAt)),
          orderedBy: asText(order.orderingClinicianName),
          requestNumber: asText(order.placerOrderNumber),
          isPreliminary: false,
        };
      }),
  );
}

export const isCriticalImage = ({ resultStatus }: ImagingRequest): boolean =>
  asText(resultStatus).toLowerCase() === 'critical';

/** A signed report that says so; one that was amended is to be noted anew. */
export const isOpenCriticalImage = (request: ImagingRequest): boolean =>
  isCriticalImage(request) &&
  ['reported', 'dispatched'].includes(asText(request.status)) &&
  !request.criticalAcknowledgedAt;

async function ofImaging(patientId: string, signal?: AbortSignal): Promise<CriticalResult[]> {
  const requests = expectList<ImagingRequest>(
    await readOfPatient(patientId, id => path`/imaging/patients/${id}/requests`, { signal }),
    'requests',
  );
  return requests.filter(isOpenCriticalImage).map(request => ({
    id: idOf(request),
    source: 'imaging',
    patientId: asText(request.patientId) || idOf(request.patient),
    name: withSide(
      asText(firstOf(request.studyDescription, request.bodyPart, request.modality)),
      request.laterality,
    ),
    value: asAmended(asText(firstOf(request.impression, request.findings))),
    referenceRange: '',
    resultedAt: asText(request.reportedAt),
    orderedBy: nameIn(request.requestingClinicianName, inside(request.requestingClinician)),
    requestNumber: asText(request.requestNumber),
    isPreliminary: false,
  }));
}

const SOURCES = [
  ['the laboratory', ofLaboratory],
  ['imaging', ofImaging],
  ['outside providers', ofOutside],
] as const;

/**
 * What is critical for a patient and still open, wherever it was found. Fails only where nobody could be asked; a
 * hospital without imaging or outside providers has none of theirs.
 */
export async function criticalResultsOf(patientId: string, signal?: AbortSignal): Promise<CriticalResults> {
  const missing: string[] = [];
  let failure: unknown;
  const found = await Promise.all(
    SOURCES.map(async ([name, read]) => {
      try {
        return await read(patientId, signal);
      } catch (error) {
        const isThere = read === ofLaboratory || isOfflineError(error);
        if (!isThere && [403, 404].includes(statusOf(error) ?? 0)) return [];
        missing.push(name);
        failure = error;
        return [];
      }
    }),
  );
  if (missing.length === SOURCES.length) throw failure;
  // Whoever was registered on this device may still be open under the name that they had here.
  const ids = await idsOf(patientId);
  const open = found.flat().filter(each => !each.patientId || ids.includes(each.patientId));
  return { open: open.sort((a, b) => b.resultedAt.localeCompare(a.resultedAt)), missing };
}

/**
 * Somebody who cares for the patient takes note: for everybody, wherever the result came from. Only the server may say
 * so, which is why it never waits on the device.
 */
export async function acknowledgeCritical(
  { id, source, patientId }: Pick<CriticalResult, 'id' | 'source' | 'patientId'>,
  note?: string,
): Promise<void> {
  if (source === 'outside') {
    await externalOrderTrackingService.ackCritical(id, note);
  } else if (source === 'laboratory') {
    const address = path`/patients/${patientId}/lab-results/${id}/acknowledge`;
    const options = { collection: 'lab-results', itemId: id, noOffline: true };
    await apiClient.patch(address, note ? { signatureNote: note } : ({} as Fields), options);
  } else {
    const options = { collection: 'imaging-requests', itemId: id, noOffline: true };
    await apiClient.patch(path`/dashboard/alerts/${id}/acknowledge`, {}, options);
  }
}
