import { Modal, type ModalProps, Text } from '@mantine/core';
import type { KeyboardEvent, ReactNode, SyntheticEvent } from 'react';
import { wholeNumbers } from '../page/wholeNumbers';
import { useLayer } from './useLayer';
import './dialogs.css';

export interface ModalFrameProps {
  title: ReactNode;
  /** One line under the title: whom or what it is about. */
  sub?: ReactNode;
  /** The backdrop and, where it is shown, the close button. */
  onClose: () => void;
  onEscape?: () => void;
  withCloseButton?: boolean;
  closeLabel?: string;
  /** A click beside it and Escape do nothing: what it shows is not shown again. */
  byButtonsOnly?: boolean;
  size?: ModalProps['size'];
  className?: string;
  zIndex?: number;
  children: ReactNode;
}

const stop = (event: SyntheticEvent) => event.stopPropagation();
/** Tab goes on to the document, where the dialog keeps the keyboard from leaving it. */
const stopKey = (event: KeyboardEvent) => event.key !== 'Tab' && event.stopPropagation();

/** Events of a portal reach the components around it: a click here must not open the row behind it. */
export const keptInside = {
  onClick: stop,
  onDoubleClick: stop,
  onMouseDown: stop,
  onPointerDown: stop,
  onKeyDown: stopKey,
  onSubmit: stop,
};

const FIELDS = [
  'input:not([type="hidden"], [disabled])',
  'textarea:not([disabled])',
  'select:not([disabled])',
  'fieldset:not([disabled]) .sc-segments button',
].join(', ');

/** People open a dialog to fill it in: the first field gets the focus, not the close button before it. */
function preferFirstField(body: HTMLElement | null): void {
  if (!body || body.querySelector('[data-autofocus]')) return;
  const first = body.querySelector<HTMLInputElement>(FIELDS);
  // Of several choices the one that holds: the next key would change it.
  const chosen =
    first?.type === 'radio' &&
    [...body.querySelectorAll<HTMLInputElement>(':checked')].find(({ name }) => name === first.name);
  (chosen || first)?.setAttribute('data-autofocus', 'true');
}

/** The frame of every dialog; shown while mounted. */
export function ModalFrame(props: ModalFrameProps) {
  const { title, sub, onClose, onEscape, withCloseButton = false, size = 440, className, zIndex } = props;
  const layer = useLayer(props.byButtonsOnly ? undefined : onEscape);
  return (
    <Modal
      opened
      title={title}
      onClose={onClose}
      closeOnEscape={false}
      closeOnClickOutside={!props.byButtonsOnly}
      withCloseButton={withCloseButton}
      closeButtonProps={{ 'aria-label': props.closeLabel ?? 'Close' }}
      size={size}
      zIndex={zIndex}
      className={className}
      {...layer}
      {...keptInside}
    >
      <div ref={preferFirstField}>
        {sub && (
          <Text size="sm" c="dimmed" mb="md">
            {wholeNumbers(sub)}
          </Text>
        )}
        {props.children}
      </div>
    </Modal>
  );
}
