import { Component, type ReactNode } from 'react';

interface BoundaryProps {
  /** What stands where something could not be drawn; `again` draws it once more. */
  failed: (error: unknown, again: () => void) => ReactNode;
  /** Another value, such as the name of another screen, is another try. */
  of?: string;
  children: ReactNode;
}

/** Keeps what fails while it is drawn from taking the rest of the page with it. */
export class Boundary extends Component<BoundaryProps, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override componentDidUpdate(before: BoundaryProps) {
    if (this.state.failure && before.of !== this.props.of) this.again();
  }

  again = () => this.setState({ failure: undefined });

  override render() {
    const { failure } = this.state;
    return failure ? this.props.failed(failure.error, this.again) : this.props.children;
  }
}
