/*
 * Ties the predictive details to their page, imported on demand, with back passed as onBack.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  'predictive-details': section(
    lazily(() => import('./PredictiveAnalyticsPage').then(module => module.PredictiveAnalyticsPage)),
    ({ back }) => ({ onBack: back }),
    { over: ['facilities'] },
  ),
};
