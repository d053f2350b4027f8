/** The early warning score NEWS2, as servers reckon it. */
export interface EarlyWarningScore {
  score: number;
  /** Parts of it are not known, and each of them can only add to it. */
  isLeast?: boolean;
}

/** "at least 5" where parts are not known, else "5". */
export const scoreText = ({ score, isLeast }: EarlyWarningScore): string =>
  isLeast ? `at least ${score}` : String(score);
