export type Spot = readonly [x: number, y: number];

/** A line of curves; each step ends at its last spot, with the control spots before it. */
export interface Stroke {
  start: Spot;
  steps: readonly (readonly Spot[])[];
}

const endOf = (stroke: Stroke): Spot => stroke.steps.at(-1)?.at(-1) ?? stroke.start;

/**
 * A smooth line through named spots. Pieces of one contour that belong to neighbouring regions run on without
 * a kink where they meet.
 */
export function contour<Name extends string>(spots: Record<Name, Spot>) {
  const names = Object.keys(spots) as Name[];
  const at = names.map(name => spots[name]);
  const slope = at.map((_, n) => {
    const [from, to] = [at[Math.max(0, n - 1)]!, at[Math.min(at.length - 1, n + 1)]!];
    const length = Math.hypot(to[0] - from[0], to[1] - from[1]) || 1;
    return [(to[0] - from[0]) / length, (to[1] - from[1]) / length] as const;
  });
  const step = (from: number, to: number): Spot[] => {
    const [a, b] = [at[from]!, at[to]!];
    const reach = (Math.hypot(b[0] - a[0], b[1] - a[1]) / 3) * Math.sign(to - from);
    const [s, t] = [slope[from]!, slope[to]!];
    return [[a[0] + s[0] * reach, a[1] + s[1] * reach], [b[0] - t[0] * reach, b[1] - t[1] * reach], b];
  };
  /** The piece between two of its spots, in either direction. */
  return (from: Name, to: Name): Stroke => {
    const [first, last] = [names.indexOf(from), names.indexOf(to)];
    const way = Math.sign(last - first);
    const count = Math.abs(last - first);
    const steps = Array.from({ length: count }, (_, n) => step(first + n * way, first + (n + 1) * way));
    return { start: at[first]!, steps };
  };
}

/** One curve. */
export const bow = (start: Spot, ...step: Spot[]): Stroke => ({ start, steps: [step] });

export function backwards({ start, steps }: Stroke): Stroke {
  const spots = [start, ...steps.flat()].toReversed();
  const [first, ...rest] = spots;
  const turned: Spot[][] = [];
  for (const step of steps.toReversed()) turned.push(rest.splice(0, step.length));
  return { start: first!, steps: turned };
}

/** The other half of a shape that is the same on both sides of the centre line. */
export const mirrorOf = ({ start, steps }: Stroke): Stroke => ({
  start: [-start[0], start[1]],
  steps: steps.map(step => step.map(([x, y]): Spot => [-x, y])),
});

/** A round-ended bar, such as a finger. */
export function bar([x1, y1]: Spot, [x2, y2]: Spot, radius: number): Stroke {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [u, v] = [((x2 - x1) / length) * radius, ((y2 - y1) / length) * radius];
  const k = 4 / 3;
  return {
    start: [x1 + v, y1 - u],
    steps: [
      [[x2 + v, y2 - u]],
      [
        [x2 + v + k * u, y2 - u + k * v],
        [x2 - v + k * u, y2 + u + k * v],
        [x2 - v, y2 + u],
      ],
      [[x1 - v, y1 + u]],
      [
        [x1 - v - k * u, y1 + u - k * v],
        [x1 + v - k * u, y1 - u - k * v],
        [x1 + v, y1 - u],
      ],
    ],
  };
}

/** Strokes as the `d` of a path, placed at `centre` and for the other side turned over. */
export function pathOf(strokes: readonly Stroke[], centre: number, sign: 1 | -1, closed = true): string {
  const text = ([x, y]: Spot) => `${(centre + sign * x).toFixed(2)} ${y.toFixed(2)}`;
  let last: Spot | undefined;
  let path = '';
  for (const stroke of strokes) {
    const [x, y] = stroke.start;
    if (!last) path += `M${text(stroke.start)}`;
    else if (Math.hypot(x - last[0], y - last[1]) > 0.01) path += `L${text(stroke.start)}`;
    for (const step of stroke.steps) {
      const kind = { 1: 'L', 2: 'Q', 3: 'C' }[step.length];
      path += `${kind}${step.map(text).join(' ')}`;
    }
    last = endOf(stroke);
  }
  return closed ? `${path}Z` : path;
}
