import { Component, type ReactNode } from 'react';
import { LoadFailed } from '#ui/data/Loaded';

interface CardBoundaryProps {
  /** "The maintenance requests could not be shown." */
  failed: string;
  children: ReactNode;
}

/** A card that fails while it is drawn leaves the others standing. */
export class CardBoundary extends Component<CardBoundaryProps, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <LoadFailed
        what={this.props.failed}
        error={failure.error}
        onRetry={() => this.setState({ failure: undefined })}
      />
    );
  }
}
