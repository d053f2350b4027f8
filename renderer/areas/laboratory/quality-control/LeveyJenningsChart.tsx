/*
 * Draws a control's measurements as an SVG: a line for the mean and for each deviation, the values
 * joined in order, and flagged ones in red. The geometry comes from controlChart; only the fixed
 * left and right edges and the height of the numbers are set here.
 */
import type { CSSProperties } from 'react';
import { counted } from '#core/display/counts';
import type { QcChartData } from '../services/qualityControlService';
import { controlChart } from './qcRules';
import './quality-control.css';

/** The measured values of a control around its target: what drifts or jumps shows at once. */
export function LeveyJenningsChart({ data }: { data?: QcChartData }) {
  // Missing data, a result list that is no array and an empty list all end in the same sentence,
  // so controlChart below gets at least one result.
  if (!Array.isArray(data?.results) || data.results.length === 0)
    return <p className="lqc-none">No measurement data available.</p>;
  // Top and height feed the viewBox because a point may lie above y 0: a value of 8 around 5 with
  // a deviation of 0.5 is drawn at about -38. The lines run from x 52 to 564, the same span
  // controlChart spreads the points over, so change both together.
  const { points, lines, top, height } = controlChart(data);
  const flagged = points.filter(point => point.flagged).length;
  return (
    <div className="lqc-chart">
      <svg
        viewBox={`0 ${top} 580 ${height}`}
        role="img"
        aria-label={`${counted(points.length, 'measurement')} around the target, ${flagged} flagged`}
      >
        {lines.map(({ y, color, label, isMean }) => (
          <g key={label} style={{ '--lqc-line': color } as CSSProperties}>
            <line
              x1={52}
              x2={564}
              y1={y}
              y2={y}
              stroke={color}
              strokeWidth={isMean ? 1.5 : 1}
              strokeDasharray={isMean ? undefined : '4 3'}
              opacity={0.7}
            />
            <text x={48} y={y + 4} textAnchor="end">
              {label}
            </text>
          </g>
        ))}
        {points.length > 1 && (
          <polyline
            points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
            fill="none"
            stroke="#4599F6"
            strokeWidth={1.5}
          />
        )}
        {points.map(({ x, y, label, number, flagged: isFlagged }) => (
          <g key={label}>
            <circle
              cx={x}
              cy={y}
              r={4}
              fill={isFlagged ? '#FD0000' : '#4599F6'}
              stroke="#fff"
              strokeWidth={1.5}
            >
              <title>{label}</title>
            </circle>
            {number !== undefined && (
              <text x={x} y={196} textAnchor="middle">
                {number}
              </text>
            )}
          </g>
        ))}
      </svg>
    </div>
  );
}
