import { plainText } from '#core/kit/words';

/** By which two batch numbers are one: "DI 70-731" of a maker's letter stands on the pack as "DI70731". */
export const batchKey = (batchNumber: unknown): string => {
  const typed = plainText(batchNumber);
  return typed.replace(/[^\p{L}\p{N}]/gu, '') || typed;
};
