/*
 * Offers the settings page as a section that loads on demand, and turns an empty `tab` option into
 * undefined, so no first tab is named.
 */
import { asText } from '#core/kit/answers';
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  settings: section(
    lazily(() => import('./SurveillanceSettingsPage').then(m => m.SurveillanceSettingsPage)),
    ({ user, options, open, onLogout, onUserUpdate }) => ({
      user,
      firstTab: asText(options.tab) || undefined,
      onNavigate: open,
      onLogout,
      onUserUpdate,
    }),
    { asksOnce: true },
  ),
};
