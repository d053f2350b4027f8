export interface ScoreOption {
  value: string;
  label: string;
  points?: number;
}

/** What a total means: "Severe 3 to 8". */
export interface ScoreBand {
  label: string;
  from: number;
  to: number;
  /** A colour of the theme, by meaning. */
  color: string;
}

interface Question {
  key: string;
  options: readonly ScoreOption[];
}

/** The sum of all answers. As long as one is missing there is none: a part of a score is a wrong score. */
export function scoreOf(questions: readonly Question[], answers: Readonly<Record<string, string | null>>) {
  const points = questions.map(
    ({ key, options }) => options.find(option => option.value === answers[key])?.points,
  );
  const left = points.filter(each => each === undefined).length;
  return { left, total: left > 0 ? undefined : points.reduce<number>((sum, each) => sum + each!, 0) };
}

export const bandOf = (bands: readonly ScoreBand[], total: number | undefined): ScoreBand | undefined =>
  bands.find(({ from, to }) => total !== undefined && total >= from && total <= to);
