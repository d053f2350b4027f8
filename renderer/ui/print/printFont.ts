import italic from '@fontsource/gelasio/files/gelasio-latin-400-italic.woff2?inline';
import regular from '@fontsource/gelasio/files/gelasio-latin-400-normal.woff2?inline';
import bold from '@fontsource/gelasio/files/gelasio-latin-700-normal.woff2?inline';
import furtherRegular from '@fontsource/gelasio/files/gelasio-latin-ext-400-normal.woff2?inline';
import furtherBold from '@fontsource/gelasio/files/gelasio-latin-ext-700-normal.woff2?inline';

/** Letters that only some names have: those of the Pacific and of eastern Europe among them. */
const FURTHER =
  ';unicode-range:U+0100-02BA,U+02BD-02C5,U+02C7-02CC,U+02CE-02D7,U+02DD-02FF,U+0304,U+0308,U+0329,U+1E00-1E9F,U+1EF2-1EFF';

const face = (source: string, more = '') =>
  `@font-face{font-family:Gelasio;src:url(${source}) format('woff2')${more}}\n`;

/**
 * The font of certificates and bills, inside of each, so that they take the same room on every machine: without it a
 * longer text would push the signatures onto a second sheet.
 */
export const PRINT_FONT =
  face(regular) +
  face(bold, ';font-weight:700') +
  face(italic, ';font-style:italic') +
  face(furtherRegular, FURTHER) +
  face(furtherBold, `;font-weight:700${FURTHER}`);
