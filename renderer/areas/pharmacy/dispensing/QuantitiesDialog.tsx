/*
 * Edits the quantities of all medicines of one prescription together. The draft starts from what
 * was typed before or what is outstanding, keyed by order id, and each field is bound to its key.
 * Saving hands the whole set to the shared dispensing state in one call, so closing without saving
 * leaves that state as it was.
 */
import { Text } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { countText, unitFor } from '../services/countedUnits';
import { outstandingOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import type { Dispensing } from './useDispense';

interface QuantitiesDialogProps {
  row: PharmacyPrescriptionRow;
  dispensing: Dispensing;
  onClose: () => void;
}

/** How much of each medicine of one prescription is handed out. */
export function QuantitiesDialog({ row, dispensing, onClose }: QuantitiesDialogProps) {
  // What was typed wins, then the outstanding amount, then an empty box. Only null and undefined
  // fall through: a typed 0 or a box that was cleared on purpose is kept and not refilled.
  const first: Record<string, string | number> = Object.fromEntries(
    row.lines.map(line => [line.orderId, dispensing.typed[line.orderId] ?? outstandingOf(line) ?? '']),
  );
  const draft = useDraft({
    first,
    save: async quantities => dispensing.setQuantities(quantities),
    done: false,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Quantities"
      sub={`${row.patient} · ${row.rxId}`}
      draft={draft}
      submit="Save quantities"
      onClose={onClose}
    >
      {row.lines.map(line => {
        const { strength, dose, frequency, route } = line.facts;
        // Two tablets of 500 mg would read as a dose of 500 mg.
        const ownDose = dose !== strength && dose && `dose ${dose}`;
        const given = draft.values[line.orderId];
        // The field may hold text, so it is made a number first: "14" against 14 outstanding is no
        // change, "10" is one. An empty box is left out because it would count as 0. Below, false
        // becomes undefined so that the data-changed attribute is absent rather than "false".
        const isChanged = given !== '' && Number(given) !== outstandingOf(line);
        return (
          <NumberField
            key={line.orderId}
            label={line.name}
            description={
              <>
                {[strength, ownDose, frequency, route].filter(Boolean).join(' · ')}
                {line.prescribed !== undefined && (
                  <span className="dq-prescribed" data-changed={isChanged || undefined}>
                    Doctor prescribed: {countText(line.prescribed, line.unit)}
                    {line.dispensed > 0 && `, ${line.dispensed.toLocaleString('en')} of them dispensed`}
                  </span>
                )}
              </>
            }
            min={0}
            decimals={0}
            mb="md"
            rightSection={<Text size="xs">{unitFor(given, line.unit)}</Text>}
            rightSectionWidth={84}
            inputWrapperOrder={['label', 'description', 'input', 'error']}
            {...draft.field(line.orderId)}
          />
        );
      })}
    </FormDialog>
  );
}
