import { type ComponentType, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { VeltoProvider } from '#ui/theme/VeltoProvider';

/** Puts a page's root component into its document. */
export function mountPage(Root: ComponentType): void {
  const element = document.getElementById('root');
  if (!element) throw new Error('This document has no element "root".');
  createRoot(element).render(
    <StrictMode>
      <VeltoProvider>
        <Root />
      </VeltoProvider>
    </StrictMode>,
  );
}
