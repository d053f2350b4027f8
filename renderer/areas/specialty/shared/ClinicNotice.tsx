import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useInSight } from '#ui/data/useInSight';

interface ClinicNoticeProps {
  /** Nothing is shown while it is empty. */
  text: string;
  /** Missing for what stays until somebody has acted. */
  onClose?: () => void;
}

/** What a clinic's server has to say of a write: it stands above the record, and whoever pressed may be far below. */
export function ClinicNotice({ text, onClose }: ClinicNoticeProps) {
  const place = useInSight<HTMLDivElement>(text);
  return text ? (
    <Alert
      ref={place}
      className="ui-in-sight"
      color={onClose ? 'yellow' : 'red'}
      role={onClose ? 'status' : 'alert'}
      icon={onClose ? undefined : <IconAlertTriangle size={18} />}
      withCloseButton={Boolean(onClose)}
      closeButtonLabel="Close message"
      onClose={onClose}
    >
      {text}
    </Alert>
  ) : null;
}
