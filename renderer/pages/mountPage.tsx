// Hears a session end also on pages that sign nobody in.
import '#areas/auth/shared/signInNotice';
import { type ComponentType, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PageCrashBoundary } from './PageCrashBoundary';

const AFTER_FIRST_SCREEN_MS = 1_000;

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
  setTimeout(() => void startBackgroundWork(), AFTER_FIRST_SCREEN_MS);
}

/**
 * What areas do without a screen: photos that wait are sent, numbers beside the entries counted. An area says it in
 * its `background.ts`. Nobody waits for it, and its scripts would take the time in which the first screen is drawn.
 */
const startBackgroundWork = () =>
  Promise.allSettled(Object.values(import.meta.glob('../areas/*/background.ts')).map(async load => load()));
