import { IconListCheck, IconScissors } from '@tabler/icons-react';
import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    operatingTheatres: NoOptions;
    theatreBookings: NoOptions;
    theatrePreparation: NoOptions;
    theatreUtilization: NoOptions;
  }
}

const administration = () =>
  import('./administration/TheatreAdministrationPage').then(m => m.TheatreAdministrationPage);

export const views = areaViews({
  operatingTheatres: {
    label: 'Operating Theatres',
    icon: IconScissors,
    for: ['admin'],
    open: administration,
    props: () => ({ initialTab: 'board' }),
    fresh: () => 'board',
  },
  theatreUtilization: {
    for: ['admin'],
    open: administration,
    props: () => ({ initialTab: 'utilization' }),
    fresh: () => 'utilization',
  },
  theatreBookings: {
    label: 'Theatre Bookings',
    icon: IconScissors,
    for: ['doctor'],
    open: () => import('./bookings/DoctorTheatreBookingsPage').then(m => m.DoctorTheatreBookingsPage),
  },
  theatrePreparation: {
    label: 'Theatre Preparation',
    icon: IconListCheck,
    for: ['nurse'],
    open: () => import('./preparation/NurseTheatrePrepPage').then(m => m.NurseTheatrePrepPage),
  },
});
