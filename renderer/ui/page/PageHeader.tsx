import { Group, Text, Title } from '@mantine/core';
import { type ReactNode, useContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { TitlePlace } from './titlePlace';
import './page.css';

interface PageHeaderProps {
  title: ReactNode;
  /** One quiet line under the title; undefined while it loads. */
  detail?: ReactNode;
  /** Before the title: the way back. */
  back?: ReactNode;
  /** Buttons at the right; the main one last. */
  children?: ReactNode;
}

/**
 * Title and main action of a screen, in one row. The detail has the whole width below them: beside buttons it would wrap,
 * and push the page down whenever one of them comes or changes its word.
 */
export function PageHeader(props: PageHeaderProps) {
  const { title, back, children } = props;
  const isAwaited = 'detail' in props && props.detail === undefined;
  // Its line stays free until it is known, and then if there is none: nothing below moves.
  const [wasAwaited] = useState(isAwaited);
  const detail = props.detail || ((isAwaited || wasAwaited) && '\u00a0');
  const place = useContext(TitlePlace);
  const header = (
    <header className="ui-page-head">
      <Group justify="space-between" wrap="nowrap" gap="md" mih={36}>
        <Group gap="sm" wrap="nowrap" miw={0}>
          {back}
          <Title order={1} lineClamp={1}>
            {title}
          </Title>
        </Group>
        {children && (
          <Group gap="xs" wrap="nowrap" style={{ flexShrink: 0 }}>
            {children}
          </Group>
        )}
      </Group>
      {detail && (
        <Text size="sm" c="gray.7" className="ui-page-detail">
          {detail}
        </Text>
      )}
    </header>
  );
  return place === undefined ? header : place && createPortal(header, place);
}
