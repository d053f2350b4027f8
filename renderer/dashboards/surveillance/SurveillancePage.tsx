import { Component, type ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { bannerText, PageUnderBar, useConnectionBanner } from '#ui/shell/OfflineBar';

/** Above everything of this page, also its sign-in form: whether its server can be reached, and what waits for it. */
export const SurveillanceOfflineBanner = ({ children }: { children: ReactNode }) => (
  <PageUnderBar bar={bannerText(useConnectionBanner('surveillance'))}>{children}</PageUnderBar>
);

/** Says what went wrong where the whole page fails while drawing. */
export class SurveillanceErrorBoundary extends Component<
  { children: ReactNode },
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
      <main role="alert" style={{ padding: 32 }}>
        <h1>Something went wrong in the Surveillance Dashboard</h1>
        <pre style={{ whiteSpace: 'pre-wrap' }}>{apiErrorMessage(failure.error, 'Unknown error')}</pre>
      </main>
    );
  }
}
