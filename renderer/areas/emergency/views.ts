/*
 * Registers the emergency area as one view for admins, doctors and nurses, whose page module is
 * imported only when opened.
 */
import { IconAmbulance } from '@tabler/icons-react';
import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    emergency: NoOptions;
  }
}

export const views = areaViews({
  emergency: {
    label: 'Emergency',
    icon: IconAmbulance,
    for: ['admin', 'doctor', 'nurse'],
    open: () => import('./board/EmergencyPage').then(m => m.EmergencyPage),
  },
});
