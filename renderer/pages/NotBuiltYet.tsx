import { Card, Center, Text } from '@mantine/core';
import type { ComponentType } from 'react';
import { type PageName, pageRow } from './pageTable';

/** Stands in for a page whose root does not exist yet. */
export function notBuiltYet(page: PageName): ComponentType {
  return () => (
    <Center component="main" mih="100vh">
      <Card withBorder padding="xl">
        <Text component="h1" fz={15} fw={600}>
          {pageRow(page).title}
        </Text>
        <Text c="dimmed">This page is not built yet.</Text>
      </Card>
    </Center>
  );
}
