export interface Point {
  x: number;
  y: number;
}

/** One smooth line through all points. */
export function buildSmoothPath(points: readonly Point[]): string {
  const [first, ...others] = points;
  if (!first) return '';
  const path = [`M${first.x},${first.y}`];
  others.forEach((end, at) => {
    const start = points[at]!;
    const before = points[at - 1] ?? start;
    const after = points[at + 2] ?? end;
    const near = `${Math.round(start.x + (end.x - before.x) / 6)},${Math.round(start.y + (end.y - before.y) / 6)}`;
    const far = `${Math.round(end.x - (after.x - start.x) / 6)},${Math.round(end.y - (after.y - start.y) / 6)}`;
    path.push(`C${near} ${far} ${end.x},${end.y}`);
  });
  return path.join(' ');
}

const pointsIn = (text: string): Point[] =>
  text
    .split(' ')
    .filter(Boolean)
    .map(pair => {
      const [x = 0, y = 0] = pair.split(',').map(Number);
      return { x, y };
    });

/** The points of a text such as "0,233 500,30", in runs: "|" stands where nobody reported, and no line may join that. */
export const runsOf = (text: string): Point[][] =>
  text
    .split('|')
    .map(pointsIn)
    .filter(run => run.length > 0);

/** A slice of a pie from one angle to another, clockwise from the top. */
export function slicePath(startDegrees: number, endDegrees: number, radius: number, center = 50): string {
  const place = (degrees: number) => {
    const angle = ((degrees - 90) * Math.PI) / 180;
    return `${center + radius * Math.cos(angle)} ${center + radius * Math.sin(angle)}`;
  };
  const isLarge = endDegrees - startDegrees > 180 ? 1 : 0;
  // An arc that ends where it began is none.
  const end = Math.min(endDegrees, startDegrees + 359.99);
  return `M${center} ${center}L${place(startDegrees)}A${radius} ${radius} 0 ${isLarge} 1 ${place(end)}Z`;
}
