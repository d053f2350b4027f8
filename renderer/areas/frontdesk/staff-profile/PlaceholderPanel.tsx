import { PageCard } from '#ui/page/PageCard';
import type { HomePanel } from '../shared/roleHome';

/** How wide the bar in a cell is, in percent. */
export const barWidth = (row: number, column: number): number => 55 + ((7 * row + 13 * column) % 40);

/** Stands where a kind of role will see its work. */
export function PlaceholderPanel({ panel }: { panel: HomePanel }) {
  return (
    <PageCard title={`${panel.icon} ${panel.title}`}>
      <p className="sp-note">{panel.note}</p>
      <table className="sp-table">
        <thead>
          <tr>
            {panel.columns.map(column => (
              <th key={column}>{column}</th>
            ))}
          </tr>
        </thead>
        <tbody aria-hidden="true">
          {Array.from({ length: panel.rows }, (_, row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
            <tr key={row}>
              {panel.columns.map((column, at) => (
                <td key={column}>
                  <span className="sp-bar" style={{ width: `${barWidth(row, at)}%` }} />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <p className="sp-note">Layout ready — live data wires up next.</p>
    </PageCard>
  );
}
