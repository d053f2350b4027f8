import { Badge, Box, Group, Paper, Title } from '@mantine/core';
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef } from 'react';
import { keepRoom } from './cardRooms';

interface PageCardProps {
  title?: ReactNode;
  /** By what its height is remembered, where the title names a patient or a day. */
  room?: string;
  /** Beside the title: how many there are. */
  count?: number;
  /** At the right of the title. */
  tools?: ReactNode;
  /** The content reaches the edges: a table, a list. */
  flush?: boolean;
  children?: ReactNode;
}

/** A white card of the page. */
export function PageCard({ title, room, count, tools, flush = false, children }: PageCardProps) {
  const id = useId();
  const card = useRef<HTMLElement>(null);
  // Whatever loads in it later, `InTurn` hides no card that somebody reads.
  useEffect(() => card.current?.setAttribute('data-seen', ''), []);
  const name = room ?? (typeof title === 'string' ? title : '');
  useLayoutEffect(() => (card.current ? keepRoom(card.current, name) : undefined), [name]);
  const headed = title !== undefined || tools !== undefined;
  return (
    <Paper
      ref={card}
      component="section"
      className="ui-card"
      withBorder
      radius="lg"
      aria-labelledby={title === undefined ? undefined : id}
      style={{ overflow: 'clip', borderColor: 'var(--velto-line)' }}
    >
      {headed && (
        <Group
          justify="space-between"
          px="md"
          py="sm"
          mih={52}
          style={flush ? { borderBottom: '1px solid var(--velto-line)' } : undefined}
        >
          <Group gap="xs">
            {title !== undefined && (
              <Title order={3} id={id}>
                {title}
              </Title>
            )}
            {count !== undefined && (
              <Badge className="ui-card-count" color="gray" radius="xl">
                {count.toLocaleString('en')}
              </Badge>
            )}
          </Group>
          {tools}
        </Group>
      )}
      <Box px={flush ? 0 : 'md'} pb={flush ? 0 : 'md'} pt={flush || headed ? 0 : 'md'}>
        {children}
      </Box>
    </Paper>
  );
}
