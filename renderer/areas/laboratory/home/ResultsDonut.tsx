import type { labRequestsService } from '../services/labRequestsService';
import { resultArcs } from './homeRules';

type Counts = Awaited<ReturnType<typeof labRequestsService.getTestResultsSummary>>;

/** How the results divide into normal, abnormal and critical ones. */
export function ResultsDonut({ counts }: { counts: Counts }) {
  const arcs = resultArcs(counts);
  const said = arcs.map(({ label, count }) => `${count} ${label.toLowerCase()}`).join(', ');
  return (
    <div className="lnu-results">
      <svg viewBox="0 0 124 124" width={110} height={110} role="img" aria-label={said || 'No results yet'}>
        <circle cx={62} cy={62} r={50} className="lnu-ring" />
        <g transform="rotate(-90 62 62)">
          {arcs.map(({ label, length, offset, color }) => (
            <circle
              key={label}
              cx={62}
              cy={62}
              r={50}
              stroke={color}
              strokeDasharray={`${length} ${314.16 - length}`}
              strokeDashoffset={offset}
            />
          ))}
        </g>
        {arcs.length === 0 && (
          <text textAnchor="middle" x={62} y={60}>
            <tspan x={62}>No results</tspan>
            <tspan x={62} dy={15}>
              yet
            </tspan>
          </text>
        )}
      </svg>
      <ul>
        {arcs.map(({ label, count, color }) => (
          <li key={label}>
            <i style={{ background: color }} />
            {label} <b>{count}</b>
          </li>
        ))}
      </ul>
    </div>
  );
}
