import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  settings: section(
    lazily(() => import('./SurveillanceSettingsPage').then(m => m.SurveillanceSettingsPage)),
    ({ user, open, onLogout, onUserUpdate }) => ({ user, onNavigate: open, onLogout, onUserUpdate }),
  ),
};
