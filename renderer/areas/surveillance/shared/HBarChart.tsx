import { countText } from './counts';
import './bars.css';

export interface BarItem {
  label: string;
  value: number;
}

export interface HBarChartProps {
  items: readonly BarItem[];
  colorFn?: (item: BarItem, index: number) => string;
}

/** Values of one kind beside each other as bars: another colour for each would say something that is not so. */
export function HBarChart({ items, colorFn }: HBarChartProps) {
  if (items.length === 0) return null;
  const most = Math.max(1, ...items.map(({ value }) => value));
  return (
    <ul className="sbar-list">
      {items.map((item, at) => (
        <li key={item.label}>
          <span title={item.label}>{item.label}</span>
          <span>
            <i
              style={{
                width: `${Math.max(2, (item.value / most) * 100)}%`,
                background: colorFn?.(item, at) ?? 'var(--mantine-color-blue-6)',
              }}
            />
          </span>
          <b>{countText(item.value)}</b>
        </li>
      ))}
    </ul>
  );
}
