/*
 * Shows one notice as an alert whose colour, icon and role follow its kind. With a detail, the
 * text becomes the title and the detail the body; without one, the text is the body. Line breaks
 * in the body are kept, which multi-line details rely on.
 */
import { Alert } from '@mantine/core';
import { IconAlertTriangle, IconInfoCircle } from '@tabler/icons-react';
import { useInSight } from '#ui/data/useInSight';
import type { Notice } from './rosterRules';

/**
 * Needs an entry for each kind of notice, since the kind is used directly as the key.
 */
const COLORS = { info: 'blue', warn: 'yellow', error: 'red' };

/** What the last step has come to, until somebody closes it or takes the next one. */
export function NoticeBar({ of, onClose }: { of: Notice; onClose: () => void }) {
  const place = useInSight<HTMLDivElement>(of.text);
  const Icon = of.kind === 'info' ? IconInfoCircle : IconAlertTriangle;
  return (
    <Alert
      ref={place}
      className="ui-in-sight"
      role={of.kind === 'error' ? 'alert' : 'status'}
      color={COLORS[of.kind]}
      icon={<Icon size={18} />}
      withCloseButton
      closeButtonLabel="Dismiss"
      onClose={onClose}
      mx="md"
      my="xs"
      title={of.detail ? of.text : undefined}
    >
      <span style={{ whiteSpace: 'pre-line' }}>{of.detail ?? of.text}</span>
    </Alert>
  );
}
