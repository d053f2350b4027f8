import type { ChartScale, ChartValue } from '../shared/indexChartRules';

/** The areas between a line and the ground: each ends where nobody reported, as its line does. */
export function areaPath(values: readonly ChartValue[], { x, y }: ChartScale, ground: number): string {
  const runs: string[][] = [[]];
  const edges: [first: number, last: number][] = [];
  values.forEach((value, at) => {
    if (value === undefined) return;
    if (value === null) {
      if (runs.at(-1)!.length > 0) runs.push([]);
      return;
    }
    const run = runs.length - 1;
    edges[run] = [edges[run]?.[0] ?? at, at];
    runs[run]!.push(`${x(at).toFixed(1)},${y(value).toFixed(1)}`);
  });
  return runs
    .map((points, run) => {
      if (points.length < 2) return '';
      const [first, last] = edges[run]!;
      return `M${points.join('L')}L${x(last).toFixed(1)},${ground}L${x(first).toFixed(1)},${ground}Z`;
    })
    .join('');
}
