import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { usePermissions } from '#core/access/accessHooks';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';

const medicineStep = statusActionOf<MedicationOrder>();

const goOn = medicineStep({
  label: 'Continue',
  tone: 'main',
  warn: order => `${order.medicationName} is due again from now on, as it was ordered.`,
  send: order => medicationOrdersService.update(order._id, { status: 'active' }),
  done: order => `${order.medicationName} goes on`,
});
const stop = medicineStep({
  label: 'Discontinue',
  tone: 'critical',
  keep: 'Keep medicine',
  warn: order =>
    `Nobody gives or dispenses ${order.medicationName} any more. To go on later, it has to be prescribed anew.${
      order.isDispensed ? ' Some of it has been handed out already: tell the ward or the patient.' : ''
    }`,
  send: order => medicationOrdersService.discontinue(order._id),
  done: order => `${order.medicationName} is stopped`,
});

const STEPS = { current: [stop], paused: [goOn, stop], past: [] };

/** Whoever prescribes can stop any medicine of a patient, whoever ordered it, and confirm those of a former stay. */
export function useMedicineSteps(name: string, orders: { reload: () => Promise<void> }) {
  const { has } = usePermissions();
  const mayPrescribe = has('order', 'update');
  return useStatusActions<MedicationOrder>({
    about: order => [name, order.medicationName].filter(Boolean).join(' · '),
    actions: order => (mayPrescribe ? STEPS[medicineState(order)] : []),
    reload: orders,
  });
}
