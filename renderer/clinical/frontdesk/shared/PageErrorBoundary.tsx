import { Button, Card, Center, Code, Text } from '@mantine/core';
import { Component, type ReactNode } from 'react';

interface PageErrorBoundaryProps {
  /** Another view gets another try. */
  view: string;
  onHome: () => void;
  children: ReactNode;
}

const detailsOf = (error: unknown): string => {
  const text = error instanceof Error ? error.message || String(error) : String(error || 'Unknown error');
  return error instanceof Error && error.stack ? `${text}\n\n${error.stack}` : text;
};

/** Keeps the page alive when one of its views fails while drawing. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override componentDidUpdate(before: PageErrorBoundaryProps) {
    if (this.state.failure && before.view !== this.props.view) this.setState({ failure: undefined });
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <Center component="main" mih="100vh" p="lg">
        <Card withBorder padding="lg" maw={720} role="alert">
          <Text component="h1" fz={17} fw={600}>
            This page failed to load
          </Text>
          <Text c="dimmed" my="sm">
            We hit an unexpected issue while opening this section. You can return to the dashboard and try
            again.
          </Text>
          <Code block mah={240} style={{ overflow: 'auto' }}>
            {detailsOf(failure.error)}
          </Code>
          <Button mt="md" onClick={this.props.onHome} style={{ alignSelf: 'end' }}>
            Go To Dashboard
          </Button>
        </Card>
      </Center>
    );
  }
}
