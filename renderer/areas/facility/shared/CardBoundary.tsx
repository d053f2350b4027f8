import type { ReactNode } from 'react';
import { LoadFailed } from '#ui/data/Loaded';
import { Boundary } from '#ui/feedback/Boundary';
import { drawOnceMore } from '#ui/shell/screen';

interface CardBoundaryProps {
  /** "The maintenance requests could not be shown." */
  failed: string;
  children: ReactNode;
}

/** A card that fails while it is drawn leaves the others standing. */
export const CardBoundary = ({ failed, children }: CardBoundaryProps) => (
  <Boundary
    failed={(error, again) => (
      <LoadFailed what={failed} error={error} onRetry={() => drawOnceMore(error, again)} />
    )}
  >
    {children}
  </Boundary>
);
