import { Button, Card, Center, Text } from '@mantine/core';
import { Component, type ReactNode } from 'react';
import { ErrorDetails } from '#ui/shell/ErrorDetails';

/** The last resort of the page: what no view's own boundary has caught. */
export class AppCrashBoundary extends Component<{ children: ReactNode }, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <Center component="main" mih="100vh" p="lg">
        <Card withBorder padding="lg" maw={720} role="alert">
          <Text component="h1" fz={17} fw={600}>
            Application crash
          </Text>
          <Text c="dimmed" my="sm">
            An unrecoverable error crashed the admin panel.
          </Text>
          <ErrorDetails error={failure.error} />
          <Button mt="md" onClick={() => window.location.reload()} style={{ alignSelf: 'end' }}>
            Reload
          </Button>
        </Card>
      </Center>
    );
  }
}
