import { type ComponentType, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PageCrashBoundary } from './PageCrashBoundary';

/** Puts a page's root component into its document. */
export function mountPage(Root: ComponentType): void {
  const element = document.getElementById('root');
  if (!element) throw new Error('This document has no element "root".');
  createRoot(element).render(
    <StrictMode>
      <VeltoProvider>
        <PageCrashBoundary>
          <Root />
        </PageCrashBoundary>
      </VeltoProvider>
    </StrictMode>,
  );
  // Nobody waits for a number beside an entry.
  void import('./frameCounts');
}
