import type { Fields } from '#core/kit/answers';
import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    emergency: Fields;
  }
}

export const views = areaViews({
  emergency: {
    label: 'Emergency',
    icon: 'Hospital.svg',
    for: ['admin', 'doctor', 'nurse'],
    open: () => import('./board/EmergencyPage').then(m => m.EmergencyPage),
  },
});
