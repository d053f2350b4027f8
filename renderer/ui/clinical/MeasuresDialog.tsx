/*
 * Binds the state of `useMeasures` to a dialog: submitting, leaving, the busy state, the status
 * line and the error all come from that one object, and the fields are passed in as children.
 * Cancel calls the `leave` that the dialog hands to its foot, not `onClose` directly.
 */
import { Button, Text } from '@mantine/core';
import type { ComponentProps, ReactNode } from 'react';
import { ActionError } from '../data/ActionError';
import { Dialog } from '../dialogs/Dialog';
import type { useMeasures } from './useMeasures';

interface MeasuresDialogProps
  extends Pick<ComponentProps<typeof Dialog>, 'title' | 'sub' | 'size' | 'onClose'> {
  /**
   * Everything the hook returns except `of`, which is not needed here. While `busy`, Cancel is
   * disabled and the submit button shows that it is loading.
   */
  measures: Omit<ReturnType<typeof useMeasures>, 'of'>;
  /** The words on its button. */
  submit: string;
  children: ReactNode;
}

/** A dialog in which values are measured: its button waits until something can be saved, and says why it does. */
export const MeasuresDialog = ({ measures, submit, children, ...dialog }: MeasuresDialogProps) => (
  <Dialog
    {...dialog}
    onSubmit={measures.submit}
    onLeave={measures.leave}
    busy={measures.busy}
    foot={leave => (
      <>
        <Text size="sm" mr="auto" role="status">
          {measures.status}
        </Text>
        <Button variant="default" onClick={leave} disabled={measures.busy}>
          Cancel
        </Button>
        <Button
          type="submit"
          loading={measures.busy}
          disabled={!measures.canSave}
          title={measures.refused > 0 ? 'Correct the highlighted values first' : undefined}
        >
          {submit}
        </Button>
      </>
    )}
  >
    <ActionError of={measures} />
    {children}
  </Dialog>
);
