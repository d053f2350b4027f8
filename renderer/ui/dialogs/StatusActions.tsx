/*
 * Turns the steps that a record's state offers into a row of buttons. `useStatusActions` decides
 * which of them are offered, starts the pressed one and tells which is running, what failed and
 * which dialog is open; the component draws that. While a step is busy no button can be pressed,
 * and the running one shows a loader.
 */
import { Button, type ButtonProps, Group } from '@mantine/core';
import { type ReactNode, useContext } from 'react';
import { ActionError } from '../data/ActionError';
import type { ActionOptions } from '../data/useAction';
import { RowPlace, useJustChanged } from '../data/useJustChanged';
import type { StatusAction } from './statusActions';
import { useStatusActions } from './useStatusActions';

interface StatusActionsProps<Rec> extends Pick<ActionOptions<unknown>, 'reload' | 'onDone'> {
  of: Rec;
  /** What its state offers: `actionsIn(table, record.status)`, in the order in which they are shown. */
  actions: readonly StatusAction<Rec>[];
  /** Whom and what it is about: "Mary Kila · wound dressing". */
  about: ReactNode;
  size?: ButtonProps['size'];
}

const LOOKS: Record<NonNullable<StatusAction<never>['tone']> | 'plain', ButtonProps> = {
  plain: { variant: 'default' },
  main: {},
  warning: { variant: 'default' },
  critical: { variant: 'default', c: 'red.7' },
};

/** The buttons for the next steps of a record, and what they ask. */
export function StatusActions<Rec>({ of, actions, about, size = 'xs', ...options }: StatusActionsProps<Rec>) {
  const status = useStatusActions<Rec>({ about: () => about, now: () => of, ...options });
  const offered = status.offered(actions, of);
  const place = useContext(RowPlace);
  // The labels are part of the key, so "Approve,Reject" turning into "Undo" counts as a change.
  // While it holds, the buttons look off and ignore a click, but keep the focus, which `disabled`
  // would take away.
  const justChanged = useJustChanged([place, ...offered.map(action => action.label)].join());
  // An open dialog or an error keeps this mounted after the last step is gone; both would vanish
  // with it.
  if (offered.length === 0 && !status.dialog && !status.error) return null;
  return (
    <>
      <ActionError of={status} />
      <Group gap="xs" role="group" aria-label="Next steps">
        {offered.map(action => (
          <Button
            key={action.label}
            size={size}
            {...LOOKS[action.tone ?? 'plain']}
            loading={status.running === action}
            disabled={status.busy}
            aria-disabled={justChanged || undefined}
            onClick={() => !justChanged && status.start(action, of)}
          >
            {action.label}
          </Button>
        ))}
      </Group>
      {status.dialog}
    </>
  );
}
