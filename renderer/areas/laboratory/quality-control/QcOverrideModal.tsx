/*
 * Records that a failed run is overridden, with a written reason and, where possible, the user who
 * did it. The form itself does not check who may override or whether the run has failed:
 * QcRunDetail decides that before offering the button. After a save it reloads what it was given
 * and reports back through its two callbacks.
 */
import { Alert, Textarea } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { asText, idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { ActionOptions } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type QcRun, qualityControlService } from '../services/qualityControlService';
import { uuidOrNone } from './qcRules';

interface QcOverrideModalProps extends Pick<ActionOptions<unknown>, 'reload'> {
  run: QcRun;
  user: StoredSessionUser;
  onOverridden: () => void;
  onClose: () => void;
}

/** Lets results go out although the control has failed; whoever does it says why, and is named. */
export function QcOverrideModal({ run, user, reload, onOverridden, onClose }: QcOverrideModalProps) {
  const draft = useDraft({
    first: { overrideReason: '' },
    // A reason of spaces alone counts as empty. Trimming happens only for this check; the text is
    // sent as it was typed.
    check: ({ overrideReason }) => ({
      overrideReason: overrideReason.trim() ? undefined : 'Override reason is required.',
    }),
    save: ({ overrideReason }) => {
      // When the user's id is not usable as a UUID, the field is left out of the request
      // altogether instead of being sent empty.
      const overriddenBy = uuidOrNone(user.id);
      return qualityControlService.overrideQcRun(idOf(run), {
        overrideReason,
        ...(overriddenBy && { overriddenBy }),
      });
    },
    reload,
    done: 'Run overridden: results can be reported again',
    failed: 'Failed to override run.',
    // The dialog closes first, because onOverridden makes the page leave the run, which removes
    // the view that holds this dialog.
    onDone: () => {
      onClose();
      onOverridden();
    },
  });
  return (
    <FormDialog
      title="Supervisor Override"
      sub={`Overriding failed run: ${asText(run.testName)} — ${asText(run.lotNumber)}`}
      size={520}
      draft={draft}
      submit="Override Run"
      danger
      onClose={onClose}
    >
      <Alert color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
        This will allow patient results to be reported despite a failed QC run. This action is logged.
      </Alert>
      <Textarea
        label="Clinical Justification"
        placeholder="Provide a clinical justification for this override..."
        withAsterisk
        data-autofocus
        autosize
        minRows={3}
        {...draft.field('overrideReason')}
      />
    </FormDialog>
  );
}
