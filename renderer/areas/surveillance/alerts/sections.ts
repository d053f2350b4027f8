import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  alerts: section(
    lazily(() => import('./AlertsPage').then(module => module.AlertsPage)),
    ({ open, options }) => ({
      wanted: options,
      onBack: () => open('overview'),
      onConfigureRules: () => open('alert-rules'),
    }),
    // Else the next one who comes for all alerts would find those of one title.
    { asksOnce: true },
  ),
  'alert-rules': section(
    lazily(() =>
      import('./rules/AlertRuleConfigurationPage').then(module => module.AlertRuleConfigurationPage),
    ),
    ({ back }) => ({ onBack: back }),
    { over: ['alerts'] },
  ),
};
