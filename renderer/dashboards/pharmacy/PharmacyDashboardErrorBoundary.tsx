import { Component, type ReactNode } from 'react';
import { asText } from '#core/kit/answers';

/** What is left when the frame itself can't be drawn; a view that fails has a boundary of its own. */
export class PharmacyDashboardErrorBoundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <main role="alert" style={{ padding: 20 }}>
        <h1>Something went wrong in the Pharmacy Dashboard</h1>
        <pre style={{ whiteSpace: 'pre-wrap' }}>{asText(error.message)}</pre>
      </main>
    );
  }
}
