import type { Call } from '#servers/kit/routes';

/** What is watched, as people configure it; the events of a programme carry its code. */
export interface ProgrammeRow {
  code: string;
  name: string;
  description?: string;
  category: string;
  reportingFrequency: string;
  status: string;
  metricLabel?: string;
  createdAt: string;
  updatedAt: string;
}

export interface IndicatorRow {
  programId: string;
  programCode: string;
  code: string;
  name: string;
  type: string;
  unit: string;
  frequency: string;
  baseline?: string;
  numeratorDefinition: string;
  denominatorDefinition?: string;
  status: string;
}

export const programmesOf = (call: Call) => call.table<ProgrammeRow>('programmes').all();
export const indicatorsOf = (call: Call) => call.table<IndicatorRow>('indicators').all();
