import { Alert, Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Boundary } from '#ui/feedback/Boundary';

interface ChildRecordErrorBoundaryProps {
  onBack: () => void;
  children: ReactNode;
}

/** One record that can't be drawn leads back to the list, and takes nothing else from the page. */
export const ChildRecordErrorBoundary = ({ onBack, children }: ChildRecordErrorBoundaryProps) => (
  <Boundary
    failed={error => (
      <>
        <Button variant="default" mb="md" onClick={onBack}>
          ‹ Back
        </Button>
        <Alert color="red" role="alert" title="Couldn't display this child record.">
          {apiErrorMessage(error, 'Unexpected error')}
        </Alert>
      </>
    )}
  >
    {children}
  </Boundary>
);
