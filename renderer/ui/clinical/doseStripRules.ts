import type { StripDose } from './DoseStrip';

/** As wide as a label's letters are, in pixels, with its edges. */
const LETTER = 7.5;
const EDGES = 20;

const amountOf = (text: string) => /^([\d.,]+)\s*(\D.*)$/.exec(text.trim());

/** Texts of one label: "150", "50", "30 mg". The unit stands once where all have the same. */
function partTexts(doses: readonly StripDose[]): string[] {
  const parts = doses.map(({ text }) => amountOf(text));
  const unit = parts[0]?.[2];
  const isShared = parts.every(part => part?.[2] === unit);
  return doses.map(({ text }, at) =>
    isShared && unit && at < doses.length - 1 ? parts[at]![1]! : text.trim() || '?',
  );
}

export interface DoseLabel {
  doses: StripDose[];
  texts: string[];
  /** In pixels from the left edge; a label that would pass the right one begins earlier. */
  left: number;
  lines: number;
}

function labelOf(doses: StripDose[], leftOf: (at: number | undefined) => number, room: number) {
  const texts = partTexts(doses);
  const width = texts.join(' + ').length * LETTER + EDGES;
  const left = Math.max(0, Math.min(leftOf(doses[0]!.at), room - width));
  return { doses, texts, left, end: left + width, lines: Math.max(1, Math.ceil(width / room)) };
}

/** Doses whose labels would lie on each other stand in one, so that each can be read. */
export function doseLabels(
  doses: readonly StripDose[],
  leftOf: (at: number | undefined) => number,
  room: number,
): DoseLabel[] {
  const labels: ReturnType<typeof labelOf>[] = [];
  for (const dose of doses.toSorted((a, b) => (a.at ?? -1e9) - (b.at ?? -1e9))) {
    let next = labelOf([dose], leftOf, room);
    while (labels.length > 0 && next.left < labels.at(-1)!.end)
      next = labelOf([...labels.pop()!.doses, ...next.doses], leftOf, room);
    labels.push(next);
  }
  return labels;
}
