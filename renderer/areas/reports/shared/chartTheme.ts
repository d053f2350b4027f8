import type { CSSProperties } from 'react';

/** One colour means the same in every chart of the reports. */
export const CHART_THEME = {
  primary: '#2563EB',
  primarySoft: 'rgba(37, 99, 235, 0.12)',
  secondary: '#94A3B8',
  positive: '#059669',
  positiveSoft: 'rgba(5, 150, 105, 0.14)',
  warning: '#D97706',
  alert: '#DC2626',
  alertSoft: 'rgba(220, 38, 38, 0.16)',
  purple: '#7C3AED',
  teal: '#0EA5A5',
  gridStroke: '#EDF2F7',
  axisLabel: '#94A3B8',
  tooltipBg: '#0F172A',
  tooltipFg: '#F8FAFC',
};

export const CHART_SERIES_COLOURS = [
  '#2563EB',
  '#7C3AED',
  '#059669',
  '#D97706',
  '#0EA5A5',
  '#DC2626',
  '#6366F1',
  '#F59E0B',
];

export const chartColour = (index: number): string =>
  CHART_SERIES_COLOURS[index % CHART_SERIES_COLOURS.length]!;

const light: CSSProperties = { color: CHART_THEME.tooltipFg };

/** For every chart of the reports: `<BarChart tooltipProps={CHART_TOOLTIP_STYLE} />`. */
export const CHART_TOOLTIP_STYLE = {
  // Without it the kit draws a white box of its own.
  content: undefined,
  contentStyle: {
    ...light,
    background: CHART_THEME.tooltipBg,
    border: 'none',
    borderRadius: 8,
    boxShadow: '0 8px 24px rgb(15 23 42 / 18%)',
    fontFamily: 'IBM Plex Sans, sans-serif',
    fontSize: 12,
  },
  labelStyle: { ...light, fontWeight: 500, marginBottom: 4 },
  itemStyle: light,
  cursor: { stroke: '#CBD5E1', strokeDasharray: '3 3', fill: 'transparent' },
};
