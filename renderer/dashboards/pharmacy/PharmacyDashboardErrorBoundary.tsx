import type { ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Boundary } from '#ui/feedback/Boundary';

/** What is left when the frame itself can't be drawn; a view that fails has a boundary of its own. */
export const PharmacyDashboardErrorBoundary = ({ children }: { children: ReactNode }) => (
  <Boundary
    failed={error => (
      <main role="alert" style={{ padding: 20 }}>
        <h1>Something went wrong in the Pharmacy Dashboard</h1>
        <pre style={{ whiteSpace: 'pre-wrap' }}>{apiErrorMessage(error, '')}</pre>
      </main>
    )}
  >
    {children}
  </Boundary>
);
