import type { BuildEnv, DesktopBridge } from '#app/src/shared/bridgeTypes';

declare global {
  interface Window {
    desktopBridge?: DesktopBridge;
    buildEnv?: BuildEnv;
  }
}

/**
 * The door to the host, or undefined in an ordinary browser. Callers test for the method they need and have
 * a way of their own without it: a browser download, the browser's print, a PDF made in the page.
 */
export function desktopBridge(): DesktopBridge | undefined {
  return globalThis.window?.desktopBridge;
}

/** Opens an address outside the application. */
export function openExternalLink(url: string | null | undefined): void {
  if (!url) return;
  const system = desktopBridge()?.system;
  if (typeof system?.openExternal === 'function') {
    try {
      system.openExternal(url)?.catch(() => {});
      return;
    } catch {
      // A bridge that fails at once is as good as none.
    }
  }
  // Addresses come from servers: one that is a script would run as this page.
  if (URL.canParse(url) && new URL(url).protocol === 'javascript:') return;
  window.open(url, '_blank', 'noopener,noreferrer');
}
