/*
 * Turns a page into PDF bytes over a protocol session of its own, which is detached even when
 * printing fails.
 */
import type { Page } from 'playwright-core';
import type { PdfOptions } from './Screen.ts';

/** Through the browser's protocol, since Playwright's own method refuses visible windows. */
export async function printToPdf(page: Page, options: PdfOptions): Promise<Uint8Array> {
  const session = await page.context().newCDPSession(page);
  try {
    // One margin serves all four sides, 0.4 inches if none is given. Without `paper` both sizes
    // stay undefined, and Chromium uses its default.
    const { margin = 0.4, paper } = options;
    const { data } = await session.send('Page.printToPDF', {
      printBackground: options.printBackground,
      landscape: options.landscape,
      preferCSSPageSize: options.preferCSSPageSize,
      paperWidth: paper?.width,
      paperHeight: paper?.height,
      marginTop: margin,
      marginBottom: margin,
      marginLeft: margin,
      marginRight: margin,
    });
    return Buffer.from(data, 'base64');
  } finally {
    await session.detach();
  }
}
