import { bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { fromBloodComponentCode } from '#areas/laboratory/vocabulary';
import { idsOf } from '#areas/patients/services/patientReads';
import { isOfPatient } from '#areas/patients/shared/record/ownRecords';
import { isAwaited } from '#core/clinical/orderStates';
import { counted } from '#core/display/counts';
import { asText } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';

/** Of the same component, and not given yet. Read anew when the request is sent: a colleague may have answered the same value. */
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
          isAwaited(request) &&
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
