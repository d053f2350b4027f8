import { Alert, Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Boundary } from '#ui/feedback/Boundary';

interface OrdersErrorBoundaryProps {
  onClose?: () => void;
  children: ReactNode;
}

/** A view that fails while it is drawn can be closed, and the list under it goes on. */
export const OrdersErrorBoundary = ({ onClose, children }: OrdersErrorBoundaryProps) => (
  <Boundary
    failed={(error, again) => (
      <Alert
        role="alert"
        color="red"
        title="Something went wrong"
        pos="fixed"
        inset={0}
        style={{ zIndex: 500, alignContent: 'center' }}
      >
        <p>{apiErrorMessage(error, 'Unknown error')}</p>
        <Button
          onClick={() => {
            again();
            onClose?.();
          }}
        >
          Close
        </Button>
      </Alert>
    )}
  >
    {children}
  </Boundary>
);
