/*
 * Maps each section key to a page that is imported only when it is needed, picking its named
 * export from the module.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  aggregates: section(lazily(() => import('./AggregateDataPage').then(module => module.AggregateDataPage))),
  coverage: section(lazily(() => import('./CoverageStatusPage').then(module => module.CoverageStatusPage))),
  'fhir-export': section(lazily(() => import('./FhirExportPage').then(module => module.FhirExportPage))),
};
