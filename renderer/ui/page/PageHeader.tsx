import { Group, Text, Title } from '@mantine/core';
import { type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';
import { TitlePlace } from './titlePlace';

interface PageHeaderProps {
  title: ReactNode;
  /** One quiet line under the title; undefined while it loads. */
  detail?: ReactNode;
  /** Before the title: the way back. */
  back?: ReactNode;
  /** Buttons at the right; the main one last. */
  children?: ReactNode;
}

/** Title and main action of a screen, in one row. */
export function PageHeader(props: PageHeaderProps) {
  const { title, back, children } = props;
  // Until it is known, its line stays free: nothing below moves.
  const detail = 'detail' in props && props.detail === undefined ? '\u00a0' : props.detail;
  const place = useContext(TitlePlace);
  const header = (
    <Group component="header" justify="space-between" wrap="nowrap" gap="md" mb="md" mih={36}>
      <Group gap="sm" wrap="nowrap" miw={0}>
        {back}
        <div style={{ minWidth: 0 }}>
          <Title order={1} lineClamp={1}>
            {title}
          </Title>
          {detail && (
            <Text size="sm" c="gray.7" style={{ textWrap: 'pretty' }}>
              {detail}
            </Text>
          )}
        </div>
      </Group>
      {children && (
        <Group gap="xs" wrap="nowrap" style={{ flexShrink: 0 }}>
          {children}
        </Group>
      )}
    </Group>
  );
  return place === undefined ? header : place && createPortal(header, place);
}
