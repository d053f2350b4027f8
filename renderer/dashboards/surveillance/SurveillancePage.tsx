import type { ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Boundary } from '#ui/feedback/Boundary';
import { bannerText, PageUnderBar, useConnectionBanner } from '#ui/shell/OfflineBar';

/** Above everything of this page, also its sign-in form: whether its server can be reached, and what waits for it. */
export const SurveillanceOfflineBanner = ({ children }: { children: ReactNode }) => (
  <PageUnderBar bar={bannerText(useConnectionBanner('surveillance'))}>{children}</PageUnderBar>
);

/** Says what went wrong where the whole page fails while drawing. */
export const SurveillanceErrorBoundary = ({ children }: { children: ReactNode }) => (
  <Boundary
    failed={error => (
      <main role="alert" style={{ padding: 32 }}>
        <h1>Something went wrong in the Surveillance Dashboard</h1>
        <pre style={{ whiteSpace: 'pre-wrap' }}>{apiErrorMessage(error, 'Unknown error')}</pre>
      </main>
    )}
  >
    {children}
  </Boundary>
);
