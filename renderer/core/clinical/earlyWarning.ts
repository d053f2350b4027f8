import { momentText } from '#core/kit/dates';

/** The early warning score NEWS2, as servers reckon it. */
export interface EarlyWarningScore {
  score: number;
  /** Parts of it are not known, and each of them can only add to it. */
  isLeast?: boolean;
  /** When the oldest of its readings was taken. */
  measuredAt?: string;
}

/** "at least 5" where parts are not known, else "5"; every score is at least 0. */
export const scoreText = ({ score, isLeast }: EarlyWarningScore): string =>
  isLeast && score > 0 ? `at least ${score}` : String(score);

/** "≥ 5", where there is no room for words. */
export const scoreSign = ({ score, isLeast }: EarlyWarningScore): string =>
  isLeast && score > 0 ? `≥\u00A0${score}` : String(score);

/** ", yesterday 12:06" behind the number: a calm score of the morning says nothing of the night. */
export const scoreTime = ({ measuredAt }: Pick<EarlyWarningScore, 'measuredAt'>): string => {
  const time = momentText(measuredAt);
  return time && `, ${time}`;
};

/** What stands behind the number. */
export const scoreHelp = ({ isLeast, measuredAt }: EarlyWarningScore): string =>
  [
    'Latest NEWS2 score',
    measuredAt && 'by the time of its oldest reading',
    isLeast && 'some of its parts are not recorded',
  ]
    .filter(Boolean)
    .join('; ');
