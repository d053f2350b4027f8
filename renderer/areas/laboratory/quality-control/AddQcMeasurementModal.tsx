/*
 * Asks for one measured value and adds it to the given control run. The draft holds the value,
 * checks it, saves it, and is handed what to reload and how to close.
 */
import { asNumber, asText, idOf } from '#core/kit/answers';
import type { ActionOptions } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { type QcRun, qualityControlService } from '../services/qualityControlService';
import { QC_LEVELS, wordOf } from './qcRules';

interface AddQcMeasurementModalProps extends Pick<ActionOptions<unknown>, 'reload'> {
  run: QcRun;
  onClose: () => void;
}

export function AddQcMeasurementModal({ run, reload, onClose }: AddQcMeasurementModalProps) {
  const draft = useDraft({
    first: { value: '' as number | string },
    // The comparison is with undefined, not with falsiness, so a measured 0 is not refused for
    // being 0.
    check: ({ value }) => ({
      value: asNumber(value) === undefined ? 'Enter the measured value.' : undefined,
    }),
    // The field may hold text, hence the conversion. Number('') would give 0, so an empty field
    // has to be stopped by the check above.
    save: ({ value }) => qualityControlService.addQcMeasurement(idOf(run), { value: Number(value) }),
    reload,
    done: 'Measurement added',
    failed: 'Failed to add measurement.',
    onDone: onClose,
  });
  const about = `Run: ${asText(run.testName) || '—'} — Lot ${asText(run.lotNumber) || '—'} — Level: ${wordOf(QC_LEVELS, run.level)}`;
  return (
    <FormDialog
      title="Add Measurement"
      sub={about}
      size={440}
      draft={draft}
      submit="Add Measurement"
      onClose={onClose}
    >
      <NumberField
        label="Measured Value"
        placeholder="Enter numeric value"
        withAsterisk
        data-autofocus
        {...draft.field('value')}
      />
    </FormDialog>
  );
}
