import type { Call } from '#servers/kit/routes';
import { tableOfCountry } from './ofCountry';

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

export const programmeTable = (call: Call, country?: string) =>
  tableOfCountry<ProgrammeRow>(call, 'programmes', country);
export const indicatorTable = (call: Call, country?: string) =>
  tableOfCountry<IndicatorRow>(call, 'indicators', country);
export const programmesOf = (call: Call) => programmeTable(call).all();
export const indicatorsOf = (call: Call) => indicatorTable(call).all();
