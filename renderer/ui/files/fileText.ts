import { textOfBytes } from '#core/kit/textOfBytes';

/** The text of a file, in whatever character set a spreadsheet has written it. */
export const fileText = async (file: Blob): Promise<string> =>
  textOfBytes(new Uint8Array(await file.arrayBuffer()));
