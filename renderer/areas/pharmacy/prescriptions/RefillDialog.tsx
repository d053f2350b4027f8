import { Text } from '@mantine/core';
import type { ActionOptions } from '#ui/data/useAction';
import {
  mayBeRefilled,
  type PharmacyPrescriptionRow,
  type PrescriptionLine,
} from '../services/prescriptionRows';
import { CheckedMedicinesDialog } from '../shared/CheckedMedicinesDialog';
import type { MedicineToCheck } from '../shared/useCheckedMedicines';

interface RefillDialogProps extends Pick<ActionOptions<unknown>, 'reload'> {
  row: PharmacyPrescriptionRow;
  /** Gets why an order is given on where something speaks against it by now; the others need no reason. */
  send: (reasonFor: (orderId: string) => string | undefined) => Promise<unknown>;
  onClose: () => void;
}

const orderedIn = ({ name, facts }: PrescriptionLine): MedicineToCheck => ({
  medicationName: name === 'N/A' ? facts.name : name,
  brandName: facts.brand,
  strength: facts.strength,
  form: facts.form,
  dosage: facts.dose,
  route: facts.route,
  frequency: facts.frequency,
  instructions: facts.instructions,
});

/** The refill of what still waits to be handed out comes on top of it. */
function notHandedOut({ lines }: PharmacyPrescriptionRow): string {
  const waiting = lines.filter(({ dispensed }) => dispensed === 0);
  const named = (isRefilled: boolean) =>
    waiting
      .filter(line => mayBeRefilled(line) === isRefilled)
      .map(({ name }) => name)
      .join(', ');
  return [
    named(true) && `Not handed out yet: ${named(true)}. With a refill the patient would get it twice.`,
    named(false) && `Not refilled: ${named(false)}, a single dose that has not been handed out yet.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** A second press would be a second order; and what was right months ago may harm by now. */
export const RefillDialog = ({ row, send, reload, onClose }: RefillDialogProps) => (
  <CheckedMedicinesDialog
    title="Refill"
    patientId={row.patientId}
    name={row.patient}
    medicines={row.lines.filter(mayBeRefilled).map(orderedIn)}
    options={{ isRepeat: true }}
    notice={
      <>
        <Text size="sm" mb="sm">
          This orders the same medicines again, as in {row.rxId}. The order then waits for review.
        </Text>
        {notHandedOut(row) && (
          <Text size="sm" mb="sm" c="critical.7" fw={600}>
            {notHandedOut(row)}
          </Text>
        )}
      </>
    }
    submit="Create refill"
    keep="No refill"
    send={reasons =>
      send(id => {
        const line = row.lines.find(({ orderId }) => orderId === id);
        return line && reasons[orderedIn(line).medicationName];
      })
    }
    done="Refill created: it waits for review"
    reload={reload}
    onDone={onClose}
    onClose={onClose}
  />
);
