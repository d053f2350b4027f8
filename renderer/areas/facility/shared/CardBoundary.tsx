import { Component, type ReactNode } from 'react';
import { LoadFailed } from '#ui/data/Loaded';

interface CardBoundaryProps {
  /** "The maintenance requests". */
  what: string;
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
        what={`${this.props.what} could not be shown.`}
        error={failure.error}
        onRetry={() => this.setState({ failure: undefined })}
      />
    );
  }
}
