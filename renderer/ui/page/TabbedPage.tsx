import { Box } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { TitlePlace } from './titlePlace';

interface TabbedPageProps {
  tabs: ReactNode;
  /** The chosen part, with a `PageHeader` of its own: it is drawn above the tabs, as on every page. */
  children: ReactNode;
}

/** A page of several parts, each with its own title and buttons. */
export function TabbedPage({ tabs, children }: TabbedPageProps) {
  const [place, setPlace] = useState<HTMLElement | null>(null);
  return (
    <TitlePlace value={place}>
      {/* As high with a line under the title as without: the tabs stay where they are pressed. */}
      <Box ref={setPlace} mih={62} />
      <Box mb="md">{tabs}</Box>
      {children}
    </TitlePlace>
  );
}
