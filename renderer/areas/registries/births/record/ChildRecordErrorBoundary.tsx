import { Alert, Button } from '@mantine/core';
import { Component, type ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';

interface ChildRecordErrorBoundaryProps {
  onBack: () => void;
  children: ReactNode;
}

/** One record that can't be drawn leads back to the list, and takes nothing else from the page. */
export class ChildRecordErrorBoundary extends Component<
  ChildRecordErrorBoundaryProps,
  { failure?: { error: unknown } }
> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <>
        <Button variant="default" mb="md" onClick={this.props.onBack}>
          ‹ Back
        </Button>
        <Alert color="red" role="alert" title="Couldn't display this child record.">
          {apiErrorMessage(failure.error, 'Unexpected error')}
        </Alert>
      </>
    );
  }
}
