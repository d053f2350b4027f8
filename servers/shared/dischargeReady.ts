import { isAwaited } from '#core/clinical/orderStates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';

const LONG_STAY = 6 * 86_400_000;

/** What the desk and the wards have to do for a patient before they can go. */
export function flagsOf(call: Call, stay: Encounter & Row, patient: Patient) {
  const orders = call.table('orders').by('encounterId', stay._id);
  const pendingLabs = orders.some(order => order.kind === 'laboratory' && isAwaited(order as Fields));
  const isWell = patient.condition === 'stable' && Date.now() - Date.parse(stay.startedAt) > LONG_STAY;
  const dischargeReady = stay.status === 'active' && stay.type === 'IPD' && isWell && !pendingLabs;
  return { pendingLabs, dischargeReady, needsAction: pendingLabs || dischargeReady };
}
