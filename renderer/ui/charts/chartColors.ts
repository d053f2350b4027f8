/** The series of a chart, in order; the ninth takes the first colour again. */
const CHART_SERIES = ['blue.6', 'violet.6', 'green.6', 'yellow.6', 'teal.6', 'red.6', 'indigo.5', 'yellow.5'];

export const seriesColor = (index: number): string => CHART_SERIES[index % CHART_SERIES.length]!;
