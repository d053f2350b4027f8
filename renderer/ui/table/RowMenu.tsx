import { Menu } from '@mantine/core';
import type { ReactNode } from 'react';

export interface RowAction {
  label: string;
  /** What it does, where the label alone may not tell. */
  hint?: string;
  onClick: () => void;
  icon?: ReactNode;
  danger?: boolean;
  disabled?: boolean;
}

export interface OpenMenu {
  button: HTMLElement;
  actions: readonly RowAction[];
}

/** One menu for all rows, laid over the button that opened it: a menu a row would slow a long table. */
export function RowMenu({ open, onClose }: { open: OpenMenu | undefined; onClose: () => void }) {
  if (!open) return null;
  const { left, top, width, height } = open.button.getBoundingClientRect();
  const close = () => {
    onClose();
    open.button.focus({ preventScroll: true });
  };
  return (
    <Menu
      opened
      onClose={close}
      position="bottom-end"
      returnFocus={false}
      // Not "keydown": the key that opens the menu would close it again.
      clickOutsideEvents={['mousedown', 'touchstart']}
    >
      <Menu.Target>
        <span aria-hidden style={{ position: 'fixed', left, top, width, height, pointerEvents: 'none' }} />
      </Menu.Target>
      <Menu.Dropdown aria-label="Row actions">
        {open.actions.map(action => (
          <Menu.Item
            key={action.label}
            leftSection={action.icon}
            color={action.danger ? 'red' : undefined}
            disabled={action.disabled}
            title={action.hint}
            onClick={action.onClick}
          >
            {action.label}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  );
}
