import '@mantine/charts/styles.css';
import { DonutChart } from '@mantine/charts';
import { CHART_TOOLTIP_STYLE, chartColour } from './chartTheme';
import './reports.css';

export interface DonutSlice {
  name: string;
  value: number;
  colour?: string;
}

interface ReportDonutChartProps {
  data?: readonly DonutSlice[];
  height?: number;
  valueFormatter?: (value: number) => string;
  centreLabel?: { title?: string; value?: string };
}

/** Shares of a whole, as a ring with its sum in the middle. */
export function ReportDonutChart(props: ReportDonutChartProps) {
  const { data = [], height = 200, valueFormatter = String, centreLabel } = props;
  return (
    <div className="rp-donut" style={{ height }}>
      <DonutChart
        h={height}
        w="100%"
        data={data.map(({ name, value, colour }, at) => ({ name, value, color: colour ?? chartColour(at) }))}
        paddingAngle={2}
        strokeWidth={0}
        pieProps={{ innerRadius: '60%', outerRadius: '90%', isAnimationActive: false }}
        tooltipProps={{
          ...CHART_TOOLTIP_STYLE,
          formatter: (value, name) => [valueFormatter(Number(value)), String(name)],
        }}
      />
      {centreLabel && (
        <div className="rp-donut-centre">
          {centreLabel.title && <span>{centreLabel.title}</span>}
          {centreLabel.value && <b>{centreLabel.value}</b>}
        </div>
      )}
    </div>
  );
}
