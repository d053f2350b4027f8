import { Alert, type AlertProps } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';

interface ActionErrorProps extends AlertProps {
  /** The action whose error belongs here. */
  of: { error: string; clearError: () => void };
}

/** Why an action failed, at the place where the person started it: above a form's fields or a row's buttons. */
export function ActionError({ of, ...others }: ActionErrorProps) {
  if (!of.error) return null;
  return (
    <Alert
      role="alert"
      color="red"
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
