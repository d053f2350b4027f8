/*
 * Builds small DICOM heads byte by byte to check how a picture's patient is read, then how that
 * patient is compared with the expected one, by number first and by name where there is none.
 */
import { expect, test } from 'vitest';
import { isOtherPatient, picturedPatient } from './dicomPatient';

/** A file head with the two tags, their kinds written or not. */
function head(isExplicit: boolean): ArrayBuffer {
  const bytes = [...Array<number>(128).fill(0), ...new TextEncoder().encode('DICM')];
  const put = (element: number, kind: string, text: string) => {
    // Values are padded to an even length, since the reader moves in steps of two: "MRN000043"
    // takes 10 bytes, and the space is trimmed on reading.
    const value = [...new TextEncoder().encode(text.length % 2 ? `${text} ` : text)];
    // Either form fills four bytes, so the value starts eight bytes after its tag.
    const length = isExplicit
      ? [...new TextEncoder().encode(kind), value.length, 0]
      : [value.length, 0, 0, 0];
    bytes.push(0x10, 0, element, 0, ...length, ...value);
  };
  put(0x10, 'PN', 'Temu^Jacob');
  put(0x20, 'LO', 'MRN000043');
  return new Uint8Array(bytes).buffer;
}

test.each([true, false])('the patient of a picture is read, kinds written: %s', isExplicit => {
  const pictured = picturedPatient(head(isExplicit));
  expect(pictured).toEqual({ id: 'MRN000043', name: 'Temu Jacob' });
  expect(isOtherPatient(pictured, { numbers: ['VEL-1', 'mrn000043'], name: 'J. Temu' })).toBe(false);
  // A different number decides alone, though the name fits.
  expect(isOtherPatient(pictured, { numbers: ['MRN000001'], name: 'Jacob Temu' })).toBe(true);
});

// One shared word is too little when the other name has more, and a repeated word must be repeated
// in both.
test.each([
  ['TEMU JACOB', 'Jacob Temu', false],
  ['Nancy Kila', 'Jacob Temu', true],
  ['Tuilagi Moses  Mr', 'Moses Tuilagi', false],
  ['TUILAGI OFA', 'ʻOfa Tuilagi', false],
  ['TUILAGI MOSES', 'Moses Peter Tuilagi', false],
  ['TUILAGI PETER', 'Moses Tuilagi', true],
  ['Tuilagi', 'Moses Tuilagi', true],
  ['MOSES MOSES', 'Moses Tuilagi', true],
  ['', 'Moses Tuilagi', false],
])('a picture without a number goes by its name: %s is not %s: %s', (pictured, name, isOther) => {
  expect(isOtherPatient({ id: '', name: pictured }, { numbers: ['MRN000043'], name })).toBe(isOther);
});

test('names are read in the letters of their device', () => {
  const bytes = new Uint8Array(head(true));
  // "Temu" becomes "Téñu" in Latin-1.
  const at = new TextDecoder('latin1').decode(bytes).indexOf('Temu');
  // Two bytes replace two, so the written length still holds.
  bytes.set([0xe9, 0xf1], at + 1);
  expect(picturedPatient(bytes.buffer).name).toBe('Téñu Jacob');
});
