import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { usePermissions } from '#core/access/accessHooks';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PatientView } from '../patientParts';

const medicineStep = statusActionOf<MedicationOrder>();

/** Earlier orders of a medicine that a list shows as one with this. */
type AlsoRunning = (order: MedicationOrder) => readonly string[];

/** Stops an order, and with it those that run beside it: where one fails, it is listed by itself from then on. */
export async function stopMedicine(id: string, alsoRunning: readonly string[]): Promise<unknown> {
  const answer = await medicationOrdersService.discontinue(id);
  for (const each of alsoRunning) await medicationOrdersService.discontinue(each);
  return answer;
}

const goOn = (name: string): StatusAction<MedicationOrder> => ({
  label: 'Continue',
  tone: 'main',
  dialog: (order, onClose, reload) => (
    <PatientView view="continueMedicine" order={order} name={name} reload={reload} onClose={onClose} />
  ),
});
const stop = (alsoRunning: AlsoRunning) =>
  medicineStep({
    label: 'Discontinue',
    tone: 'critical',
    keep: 'Keep medicine',
    warn: order =>
      `Nobody gives or dispenses ${order.medicationName} any more. To go on later, it has to be prescribed again.${
        order.isDispensed || alsoRunning(order).length > 0
          ? ' Some of it has been handed out already: tell the ward or the patient.'
          : ''
      }`,
    send: order => stopMedicine(order._id, alsoRunning(order)),
    done: order => `${order.medicationName} is stopped`,
  });

/** Whoever prescribes can stop any medicine of a patient, whoever ordered it, and confirm those of a former stay. */
export function useMedicineSteps(
  name: string,
  orders: { reload: () => Promise<void> },
  alsoRunning: AlsoRunning = () => [],
) {
  const { has } = usePermissions();
  const mayPrescribe = has('order', 'update');
  const ends = stop(alsoRunning);
  const steps = { current: [ends], paused: [goOn(name), ends], past: [] };
  return useStatusActions<MedicationOrder>({
    about: order => [name, order.medicationName].filter(Boolean).join(' · '),
    actions: order => (mayPrescribe ? steps[medicineState(order)] : []),
    reload: orders,
  });
}
