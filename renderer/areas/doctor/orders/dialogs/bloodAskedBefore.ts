import { bloodBankService, type TransfusionRequest } from '#areas/laboratory/services/bloodBankService';
import { fromBloodComponentCode } from '#areas/laboratory/vocabulary';
import { idsOf } from '#areas/patients/services/patientReads';
import { isOfPatient } from '#areas/patients/shared/record/ownRecords';
import { isAwaited, orderState } from '#core/clinical/orderStates';
import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';

const DAY_MS = 86_400_000;

/** A request whose blood was handed out stays "issued", also once it was given: after a day it tells nothing of now. */
const isOpen = (request: TransfusionRequest): boolean =>
  isAwaited(request) &&
  (orderState(request.status) !== 'issued' ||
    serverNow().getTime() - Date.parse(asText(request.createdAt)) < DAY_MS);

/**
 * Of the same component, and still to come or just handed out. Read anew when the request is sent: a colleague may have answered
 * the same value.
 */
export async function bloodAskedBefore(patientId: string, component: string): Promise<string[]> {
  try {
    const [{ rows }, ids] = await Promise.all([
      bloodBankService.getRequests({ patientId, limit: 100 }),
      idsOf(patientId),
    ]);
    return rows
      .filter(
        request =>
          isOfPatient(request, ids) === true &&
          isOpen(request) &&
          fromBloodComponentCode(asText(request.componentRequired)) === component,
      )
      .map(({ unitsRequested, createdAt, indication }) => {
        const when = createdAt ? ` (${momentText(createdAt)})` : '';
        const why = asText(indication).trim();
        return `${counted(unitsRequested ?? 1, 'unit')} of ${component} asked for already${when}${why && `, for “${why}”`}.`;
      });
  } catch {
    return ['Whether the same blood was asked for already could not be looked up.'];
  }
}
