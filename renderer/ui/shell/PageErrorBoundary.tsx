import { Button, Card, Center, Group, Text } from '@mantine/core';
import { Component, type ReactNode } from 'react';
import { ErrorDetails } from './ErrorDetails';
import { drawOnceMore } from './screen';

interface PageErrorBoundaryProps {
  /** Another view gets another try. */
  view: string;
  /** The dashboard itself is shown: going there would change nothing, so it is drawn again. */
  isHome: boolean;
  onHome: () => void;
  children: ReactNode;
}

/** Keeps the page alive when one of its views fails while drawing. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override componentDidUpdate(before: PageErrorBoundaryProps) {
    if (before.view === this.props.view) return;
    this.wasDrawnAgain = false;
    if (this.state.failure) this.again();
  }

  again = () => this.setState({ failure: undefined });

  private wasDrawnAgain = false;

  /** What fails a second time may come back with the whole page. */
  drawAgain = () => {
    if (this.wasDrawnAgain) return window.location.reload();
    this.wasDrawnAgain = true;
    drawOnceMore(this.state.failure?.error, this.again);
  };

  override render() {
    const { failure } = this.state;
    const { isHome, onHome, children } = this.props;
    if (!failure) return children;
    return (
      <Center mih="70vh" p="lg">
        <Card withBorder padding="lg" maw={720} role="alert">
          <Text component="h1" fz={17} fw={600}>
            This page failed to load
          </Text>
          <Text c="dimmed" my="sm">
            We hit an unexpected issue while opening this section. You can return to the dashboard and try
            again.
          </Text>
          <ErrorDetails error={failure.error} />
          <Group mt="md" justify="flex-end">
            {!isHome && (
              <Button variant="default" onClick={this.drawAgain}>
                Reload
              </Button>
            )}
            <Button onClick={isHome ? this.drawAgain : onHome}>Go To Dashboard</Button>
          </Group>
        </Card>
      </Center>
    );
  }
}
