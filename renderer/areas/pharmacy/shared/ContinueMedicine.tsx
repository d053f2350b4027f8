/*
 * Fits the checking dialog to a single paused order. The order itself serves as the medicine to
 * check. On submit one update sets the status to active and carries the override reason along, so
 * the two are not sent apart. The dialog closes through the same callback whether the user goes
 * back or the update is done.
 */
import { Text } from '@mantine/core';
import type { ActionOptions } from '#ui/data/useAction';
import type { MedicationOrder } from '../services/medicationOrder';
import { medicationOrdersService } from '../services/medicationOrdersService';
import { overrideOf } from '../services/medicineChecks';
import { CheckedMedicinesDialog } from './CheckedMedicinesDialog';

interface ContinueMedicineProps extends Pick<ActionOptions<unknown>, 'reload'> {
  /**
   * Its medicationName is also the key under which the typed reason is found.
   */
  order: MedicationOrder;
  /** The patient's. */
  name: string;
  onClose: () => void;
}

/** A paused medicine goes on: by now an allergy, a pregnancy or another medicine may speak against it. */
export const ContinueMedicine = ({ order, name, reload, onClose }: ContinueMedicineProps) => (
  <CheckedMedicinesDialog
    title="Continue"
    patientId={order.patientId}
    name={name}
    medicines={[order]}
    notice={
      <Text size="sm" mb="sm">
        {order.medicationName} is due again from now on, as it was ordered.
        {!order.isDispensed && ' The pharmacy has yet to hand it out.'}
      </Text>
    }
    submit="Continue"
    keep="Go back"
    send={reasons =>
      medicationOrdersService.update(order._id, {
        status: 'active',
        ...overrideOf(reasons[order.medicationName]),
      })
    }
    done={`${order.medicationName} goes on`}
    reload={reload}
    onDone={onClose}
    onClose={onClose}
  />
);
