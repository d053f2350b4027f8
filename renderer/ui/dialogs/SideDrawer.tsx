import { Drawer, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { keptInside } from './ModalFrame';
import { useLayer } from './useLayer';

interface SideDrawerProps {
  title: string;
  sub?: ReactNode;
  onClose: () => void;
  foot?: ReactNode;
  children?: ReactNode;
}

/** The details of one record, laid over the page at its right edge. Mount it to open it. */
export function SideDrawer({ title, sub, onClose, foot, children }: SideDrawerProps) {
  const layer = useLayer(onClose);
  return (
    <Drawer.Root
      opened
      onClose={onClose}
      closeOnEscape={false}
      position="right"
      size={480}
      padding="md"
      shadow="xl"
      {...layer}
      {...keptInside}
    >
      <Drawer.Overlay />
      <Drawer.Content aria-label={title} styles={{ content: { display: 'flex', flexDirection: 'column' } }}>
        <Drawer.Header style={{ borderBottom: '1px solid var(--velto-line)' }}>
          <div>
            <Drawer.Title fz="xl" fw={600}>
              {title}
            </Drawer.Title>
            {sub && (
              <Text component="div" size="sm" c="dimmed">
                {sub}
              </Text>
            )}
          </div>
          <Drawer.CloseButton aria-label="Close" />
        </Drawer.Header>
        <div className="side-drawer-body">{children}</div>
        {foot && <div className="side-drawer-foot">{foot}</div>}
      </Drawer.Content>
    </Drawer.Root>
  );
}
