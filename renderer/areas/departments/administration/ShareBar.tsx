interface ShareBarProps {
  percent: number;
  color?: string;
}

export const ShareBar = ({ percent, color }: ShareBarProps) => (
  <span className="da-bar" aria-hidden>
    <span style={{ width: `${Math.min(100, percent)}%`, background: color }} />
  </span>
);

/** How full the beds are, in colour from three quarters on. */
export function OccupancyBar({ percent }: { percent: number }) {
  const color = percent >= 90 ? 'critical' : percent >= 75 ? 'warning' : 'blue';
  return <ShareBar percent={percent} color={`var(--mantine-color-${color}-filled)`} />;
}
