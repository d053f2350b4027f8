import { expect, test } from 'vitest';
import { isOtherPatient, picturedPatient } from './dicomPatient';

/** A file head with the two tags, their kinds written or not. */
function head(isExplicit: boolean): ArrayBuffer {
  const bytes = [...Array<number>(128).fill(0), ...new TextEncoder().encode('DICM')];
  const put = (element: number, kind: string, text: string) => {
    const value = [...new TextEncoder().encode(text.length % 2 ? `${text} ` : text)];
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
  expect(isOtherPatient(pictured, { numbers: ['MRN000001'], name: 'Jacob Temu' })).toBe(true);
});

test('a picture without a number goes by its name, and one without both speaks against nobody', () => {
  const whose = { numbers: ['MRN000043'], name: 'Jacob Temu' };
  expect(isOtherPatient({ id: '', name: 'TEMU JACOB' }, whose)).toBe(false);
  expect(isOtherPatient({ id: '', name: 'Nancy Kila' }, whose)).toBe(true);
  expect(isOtherPatient(picturedPatient(new ArrayBuffer(150)), whose)).toBe(false);
});
