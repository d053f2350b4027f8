import { textOfBytes } from '#core/kit/textOfBytes';

/** Whom a picture names. */
export interface PicturedPatient {
  id: string;
  name: string;
}

const HEAD = 65_536;
/** The values with a long length field; all that interests here has a short one. */
const LONG = ['OB', 'OW', 'OF', 'SQ', 'UT', 'UN'];

/**
 * The patient in the head of a DICOM file (tags 0010,0010 and 0010,0020), in the two ways in which devices write it:
 * with and without the kind of each value. Empty where the file names nobody.
 */
export function picturedPatient(bytes: ArrayBuffer): PicturedPatient {
  const view = new DataView(bytes, 0, Math.min(bytes.byteLength, HEAD));
  const text = (element: number): string => {
    for (let at = 132; at + 8 < view.byteLength; at += 2) {
      if (view.getUint16(at, true) !== 0x0010 || view.getUint16(at + 2, true) !== element) continue;
      const kind = String.fromCharCode(view.getUint8(at + 4), view.getUint8(at + 5));
      const isNamed = /^[A-Z]{2}$/.test(kind) && !LONG.includes(kind);
      const length = isNamed ? view.getUint16(at + 6, true) : view.getUint32(at + 4, true);
      if (length > 256 || at + 8 + length > view.byteLength) continue;
      const value = textOfBytes(new Uint8Array(bytes, at + 8, length));
      return value.replaceAll('\0', '').replace(/\^+/g, ' ').trim();
    }
    return '';
  };
  return { id: text(0x0020), name: text(0x0010) };
}

const wordsOf = (name: string): string[] =>
  name
    .normalize('NFD')
    // Devices leave out the ʻokina, which belongs to its word and parts none.
    .replace(/[\p{M}ʻʼ'’`]/gu, '')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);

/** The same but for a title or a middle name, which one of the two leaves out. */
function isSameName(pictured: string, name: string): boolean {
  const [fewer = [], more = []] = [wordsOf(pictured), wordsOf(name)].sort((a, b) => a.length - b.length);
  // Each word counts once: "Ali Ali" is not "Ali Hassan".
  const timesIn = (words: string[], word: string) => words.filter(each => each === word).length;
  const isWithin = fewer.every(word => timesIn(fewer, word) <= timesIn(more, word));
  return isWithin && (fewer.length > 1 || fewer.length === more.length);
}

/** Whether a picture names somebody else; one without a name speaks against nobody. */
export function isOtherPatient(
  pictured: PicturedPatient,
  { numbers, name }: { numbers: readonly string[]; name: string },
): boolean {
  if (pictured.id && numbers.some(number => number.toLowerCase() === pictured.id.toLowerCase())) return false;
  return pictured.id !== '' || (pictured.name !== '' && !isSameName(pictured.name, name));
}
