import { Alert, Button } from '@mantine/core';
import { Component, type ReactNode } from 'react';
import { asText } from '#core/kit/answers';

interface OrdersErrorBoundaryProps {
  onClose?: () => void;
  children: ReactNode;
}

/** A view that fails while it is drawn can be closed, and the list under it goes on. */
export class OrdersErrorBoundary extends Component<OrdersErrorBoundaryProps, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <Alert
        role="alert"
        color="red"
        title="Something went wrong"
        pos="fixed"
        inset={0}
        style={{ zIndex: 500, alignContent: 'center' }}
      >
        <p>{asText(error.message) || 'Unknown error'}</p>
        <Button
          onClick={() => {
            this.setState({ error: undefined });
            this.props.onClose?.();
          }}
        >
          Close
        </Button>
      </Alert>
    );
  }
}
