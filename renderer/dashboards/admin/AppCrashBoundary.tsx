import { Button, Card, Center, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { Boundary } from '#ui/feedback/Boundary';
import { ErrorDetails } from '#ui/shell/ErrorDetails';

/** The last resort of the page: what no view's own boundary has caught. */
export const AppCrashBoundary = ({ children }: { children: ReactNode }) => (
  <Boundary
    failed={error => (
      <Center component="main" mih="100vh" p="lg">
        <Card withBorder padding="lg" maw={720} role="alert">
          <Text component="h1" fz={17} fw={600}>
            Application crash
          </Text>
          <Text c="dimmed" my="sm">
            An unrecoverable error crashed the admin panel.
          </Text>
          <ErrorDetails error={error} />
          <Button mt="md" onClick={() => window.location.reload()} style={{ alignSelf: 'end' }}>
            Reload
          </Button>
        </Card>
      </Center>
    )}
  >
    {children}
  </Boundary>
);
