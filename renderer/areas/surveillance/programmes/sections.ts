/*
 * Registers the two programme screens, each imported only when it is needed; the selected option
 * serves both as the record and as the programme first shown, and an empty one becomes undefined.
 */
import { asText } from '#core/kit/answers';
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  programmes: section(
    lazily(() => import('./ProgrammesPage').then(module => module.ProgrammesPage)),
    ({ options, back }) => ({ initialSelected: asText(options.selected) || undefined, onBack: back }),
    { over: ['overview'], record: options => asText(options.selected) },
  ),
  performance: section(
    lazily(() =>
      import('./performance/PerformanceCompliancePage').then(module => module.PerformanceCompliancePage),
    ),
  ),
};
