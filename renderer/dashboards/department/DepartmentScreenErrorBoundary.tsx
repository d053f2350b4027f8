import { Alert, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { Boundary } from '#ui/feedback/Boundary';
import { ErrorDetails } from '#ui/shell/ErrorDetails';

interface DepartmentScreenErrorBoundaryProps {
  /** Another screen gets another try. */
  resetKey: string;
  children: ReactNode;
}

/** Keeps the department's sidebar in use when one of its screens fails while drawing. */
export const DepartmentScreenErrorBoundary = ({ resetKey, children }: DepartmentScreenErrorBoundaryProps) => (
  <Boundary
    of={resetKey}
    failed={error => (
      <Alert color="red" role="alert" title="This screen hit an unexpected error.">
        <Text size="sm" mb="sm">
          Pick another screen from the sidebar and try again. Details:
        </Text>
        <ErrorDetails error={error} />
      </Alert>
    )}
  >
    {children}
  </Boundary>
);
