import { Alert, type AlertProps } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useLayoutEffect } from 'react';
import { lieOverRows } from './lieOverRows';
import { useInSight } from './useInSight';
import './data.css';

interface ActionErrorProps extends AlertProps {
  /** The action whose error belongs here. */
  of: {
    error: string;
    clearError: () => void;
    /** The first wrong field is shown instead: it has the focus and its own message. */
    atField?: boolean;
  };
}

/**
 * Why an action failed. It comes into view by itself, but stands best where the person acted: above a form's
 * fields, beside a row's buttons.
 */
export function ActionError({ of, ...others }: ActionErrorProps) {
  return of.error ? <Shown of={of} {...others} /> : null;
}

/** The same for several actions of one screen. */
export const ActionErrors = ({ of: actions }: { of: readonly ActionErrorProps['of'][] }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: a screen always has the same actions
  actions.map((action, at) => <ActionError key={at} of={action} />);

function Shown({ of, ...others }: ActionErrorProps) {
  const place = useInSight<HTMLDivElement>(of.error, !of.atField, of.error);
  useLayoutEffect(() => (place.current ? lieOverRows(place.current) : undefined), [place]);
  return (
    <Alert
      ref={place}
      role="alert"
      color="red"
      className="ui-in-sight"
      icon={<IconAlertTriangle size={18} />}
      withCloseButton
      closeButtonLabel="Close message"
      onClose={of.clearError}
      mb="md"
      {...others}
    >
      {of.error}
    </Alert>
  );
}
