/** The Glasgow coma score of somebody who is awake, and the one below which it is a coma. */
export const COMA_SCORE = { awake: 15, coma: 9 };

/** The early warning score NEWS2, as servers reckon it. */
export interface EarlyWarningScore {
  score: number;
  /** Parts of it are not known, and each of them can only add to it. */
  isLeast?: boolean;
}

/** "at least 5" where parts are not known, else "5". */
export const scoreText = ({ score, isLeast }: EarlyWarningScore): string =>
  isLeast ? `at least ${score}` : String(score);

/** "≥ 5", where there is no room for words. */
export const scoreSign = ({ score, isLeast }: EarlyWarningScore): string =>
  isLeast ? `≥\u00A0${score}` : String(score);

/** What stands behind the number. */
export const scoreHelp = ({ isLeast }: EarlyWarningScore): string =>
  `Latest NEWS2 score${isLeast ? ': at least this, since some of its parts are not recorded' : ''}`;
