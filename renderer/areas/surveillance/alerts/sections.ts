import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  alerts: section(
    lazily(() => import('./AlertsPage').then(module => module.AlertsPage)),
    ({ open }) => ({ onBack: () => open('overview'), onConfigureRules: () => open('alert-rules') }),
  ),
  'alert-rules': section(
    lazily(() =>
      import('./rules/AlertRuleConfigurationPage').then(module => module.AlertRuleConfigurationPage),
    ),
    ({ back }) => ({ onBack: back }),
    { over: ['alerts'] },
  ),
};
