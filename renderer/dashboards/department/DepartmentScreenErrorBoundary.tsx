import { Alert, Text } from '@mantine/core';
import { Component, type ReactNode } from 'react';
import { ErrorDetails } from '#ui/shell/ErrorDetails';

interface DepartmentScreenErrorBoundaryProps {
  /** Another screen gets another try. */
  resetKey: string;
  children: ReactNode;
}

/** Keeps the department's sidebar in use when one of its screens fails while drawing. */
export class DepartmentScreenErrorBoundary extends Component<
  DepartmentScreenErrorBoundaryProps,
  { failure?: { error: unknown } }
> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override componentDidUpdate(before: DepartmentScreenErrorBoundaryProps) {
    if (this.state.failure && before.resetKey !== this.props.resetKey) this.setState({ failure: undefined });
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <Alert color="red" role="alert" title="This screen hit an unexpected error.">
        <Text size="sm" mb="sm">
          Pick another screen from the sidebar and try again. Details:
        </Text>
        <ErrorDetails error={failure.error} />
      </Alert>
    );
  }
}
