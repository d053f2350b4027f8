/** Its name is typed by hand, in a hurry and in several spellings: "Emergency LSCS", "Caesarian". */
const WORDS = ['caesar', 'cesar', 'c-section', 'c section', 'c/s', 'lscs', 'delivery', 'obstetric'];

/** Whether a baby is born in an operation of this name. */
export const isObstetric = (procedure: string): boolean =>
  WORDS.some(word => procedure.toLowerCase().includes(word));
