const WORDS = ['caesarean', 'c-section', 'c section', 'cesarean', 'delivery', 'obstetric'];

/** Whether a baby is born in an operation of this name. */
export const isObstetric = (procedure: string): boolean =>
  WORDS.some(word => procedure.toLowerCase().includes(word));
