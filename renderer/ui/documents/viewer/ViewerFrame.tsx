/*
 * Wraps its children in a centred modal that is open for as long as it is mounted, so the parent
 * closes it by unmounting it in onClose. Mantine's own Escape handling is off; useLayer receives
 * onClose too.
 */
import { Modal } from '@mantine/core';
import type { ReactNode } from 'react';
import { keptInside } from '#ui/dialogs/ModalFrame';
import { useLayer } from '#ui/dialogs/useLayer';
import './viewer.css';

interface ViewerFrameProps {
  /** What is shown, for assistive technology. */
  name: string;
  size: number;
  onClose: () => void;
  children: ReactNode;
}

/** Shows a paper over the page. */
export function ViewerFrame({ name, size, onClose, children }: ViewerFrameProps) {
  const layer = useLayer(onClose);
  return (
    <Modal.Root
      opened
      onClose={onClose}
      closeOnEscape={false}
      size={size}
      centered
      radius="lg"
      {...layer}
      {...keptInside}
    >
      <Modal.Overlay />
      <Modal.Content aria-label={name} classNames={{ content: 'viewer' }}>
        {children}
      </Modal.Content>
    </Modal.Root>
  );
}
