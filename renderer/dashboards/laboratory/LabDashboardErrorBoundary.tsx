import { Component, type ErrorInfo, type ReactNode } from 'react';

interface State {
  error?: unknown;
  stack?: string;
}

const REPORT = { padding: 32, color: '#b91c1c', fontFamily: 'ui-monospace, monospace' };

/** Shows what went wrong where the laboratory's page itself cannot be drawn. */
export class LabDashboardErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = {};

  static getDerivedStateFromError(error: unknown): State {
    return { error: error ?? 'Unknown error' };
  }

  override componentDidCatch(_: unknown, info: ErrorInfo): void {
    this.setState({ stack: info.componentStack ?? '' });
  }

  override render() {
    const { error, stack } = this.state;
    if (error === undefined) return this.props.children;
    return (
      <main role="alert" style={REPORT}>
        <h1>Something went wrong in the Laboratory Dashboard</h1>
        <p>{error instanceof Error ? error.message : String(error)}</p>
        <pre style={{ color: '#475569', fontSize: 12 }}>{stack}</pre>
      </main>
    );
  }
}
