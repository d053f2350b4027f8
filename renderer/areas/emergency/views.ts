import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    emergency: NoOptions;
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
