import { Button, Card, Center, Group, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { Boundary } from '#ui/feedback/Boundary';

/** What a page shows when its root could not be drawn. A white window would tell nobody what to do. */
export const PageCrashBoundary = ({ children }: { children: ReactNode }) => (
  <Boundary
    failed={error => (
      <Center component="main" mih="100vh" p="lg">
        <Card withBorder padding="lg" maw={560} role="alert">
          <Text component="h1" fz={17} fw={600}>
            This page has stopped working
          </Text>
          <Text c="dimmed" my="sm">
            Open it again. If that does not help, tell your administrator: “
            {error instanceof Error ? error.message : String(error)}”
          </Text>
          <Group>
            <Button onClick={() => window.location.reload()}>Open again</Button>
            <Button variant="default" component="a" href="/admin-auth/index.html">
              Go to the sign-in page
            </Button>
          </Group>
        </Card>
      </Center>
    )}
  >
    {children}
  </Boundary>
);
