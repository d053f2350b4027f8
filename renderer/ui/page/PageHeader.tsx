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
  /** Buttons at the right; the main one last. Tabs that change which buttons there are stand behind them, and so stay in place. */
  children?: ReactNode;
}

/**
 * Title and main action of a screen, in one row. The detail stands under the title, as wide as the page: beside buttons it would
 * wrap, and push the page down whenever one of them comes or changes its word.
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
      {back && <div className="ui-page-back">{back}</div>}
      <Title order={1} lineClamp={1} className="ui-page-title">
        {title}
      </Title>
      {children && (
        <Group gap="xs" wrap="nowrap" className="ui-page-buttons">
          {children}
        </Group>
      )}
      {detail && (
        <Text size="sm" c="gray.7" className="ui-page-detail">
          {detail}
        </Text>
      )}
    </header>
  );
  return place === undefined ? header : place && createPortal(header, place);
}
