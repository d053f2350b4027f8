import { type KeyboardEvent, useRef } from 'react';
import type { DentalChart } from './dentalRecords';
import { ToothCell } from './ToothCell';
import { DENTITIONS, type DentitionKey, isPrimary, isUpper, SURFACE_FINDINGS } from './teeth';

interface ToothChartProps {
  chart: DentalChart;
  dentition: DentitionKey;
  chosen: number | undefined;
  onPick: (tooth: number) => void;
}

/** Rows from the top of the mouth to its bottom; each milk tooth stands at the one that will follow it. */
function rowsOf(dentition: DentitionKey): (readonly number[])[] {
  const { upper, lower } = DENTITIONS[dentition];
  const all = [...upper, ...lower];
  return [
    all.filter(tooth => isUpper(tooth) && !isPrimary(tooth)),
    all.filter(tooth => isUpper(tooth) && isPrimary(tooth)),
    all.filter(tooth => !isUpper(tooth) && isPrimary(tooth)),
    all.filter(tooth => !isUpper(tooth) && !isPrimary(tooth)),
  ].filter(row => row.length > 0);
}

const STEPS: Readonly<Record<string, readonly [row: number, place: number]>> = {
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
};

/** The mouth as one looks into it; the arrow keys lead from tooth to tooth. */
export function ToothChart({ chart, dentition, chosen, onPick }: ToothChartProps) {
  const grid = useRef<HTMLDivElement>(null);
  const rows = rowsOf(dentition);
  const shown = rows.flat();
  const teeth = shown.flatMap(tooth => chart.teeth.get(tooth) ?? []);
  const found = new Set(teeth.flatMap(({ surfaces }) => Object.values(surfaces)));
  const isPlanned = teeth.some(({ pending }) => pending.length > 0);
  const entrance = chosen && shown.includes(chosen) ? chosen : shown[0];
  const move = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    const at = Number((event.target as HTMLElement).dataset.tooth);
    const rowAt = rows.findIndex(row => row.includes(at));
    if (!step || rowAt < 0) return;
    event.preventDefault();
    const row = rows[rowAt + step[0]];
    // Rows are as wide as the mouth: from their middle the same way out.
    const place = rows[rowAt]!.indexOf(at) - rows[rowAt]!.length / 2 + (row?.length ?? 0) / 2 + step[1];
    const next = row?.[Math.min(row.length - 1, Math.max(0, place))];
    grid.current?.querySelector<HTMLElement>(`[data-tooth="${next}"]`)?.focus();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table of buttons
    <div className="dn-mouth" role="grid" aria-label="Tooth chart" ref={grid} onKeyDown={move}>
      {rows.map((row, at) => (
        // biome-ignore lint/a11y/useSemanticElements: a table of buttons
        // biome-ignore lint/a11y/useFocusableInteractive: its buttons take the focus
        <div key={row[0]} className="dn-row" role="row" data-middle={at === rows.length / 2 || undefined}>
          {row.map(tooth => (
            <ToothCell
              key={tooth}
              number={tooth}
              tooth={chart.teeth.get(tooth)}
              selected={tooth === chosen}
              entrance={tooth === entrance}
              onPick={onPick}
            />
          ))}
        </div>
      ))}
      <p className="dn-sides" aria-hidden="true">
        <span>Patient’s right</span>
        <span className="dn-legend">
          {SURFACE_FINDINGS.options
            .filter(({ value }) => found.has(value))
            .map(({ value, label }) => (
              <span key={value}>
                <i data-found={value} /> {label}
              </span>
            ))}
          {isPlanned && <span>• Planned</span>}
        </span>
        <span>Patient’s left</span>
      </p>
    </div>
  );
}
