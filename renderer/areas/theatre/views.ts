import { IconListCheck, IconScissors } from '@tabler/icons-react';
import { areaViews, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    operatingTheatres: NoOptions;
    /** "team" begins with everybody's operations. */
    theatreBookings: { part?: 'team' };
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
    props: context => ({ asked: given(context, 'theatreBookings')?.part }),
    afresh: options => options?.part !== undefined,
  },
  theatrePreparation: {
    label: 'Theatre Preparation',
    icon: IconListCheck,
    for: ['nurse'],
    open: () => import('./preparation/NurseTheatrePrepPage').then(m => m.NurseTheatrePrepPage),
  },
});
