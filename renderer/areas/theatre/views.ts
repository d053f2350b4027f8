/*
 * Registers the theatre pages with the shell: an entry says which roles it is for, loads its page
 * on demand and turns navigation options into props. Two entries open the same administration
 * page, on different tabs.
 */
import { IconListCheck, IconScissors } from '@tabler/icons-react';
import { areaViews, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    /** "requests" opens what waits for a decision. */
    operatingTheatres: { part?: 'requests' };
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
    // With a `part` of "requests" the page begins on that tab, without one on "board"; `fresh`
    // works out the same value.
    props: context => ({ initialTab: given(context, 'operatingTheatres')?.part ?? 'board' }),
    fresh: context => given(context, 'operatingTheatres')?.part ?? 'board',
    afresh: options => options?.part !== undefined,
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
    // No default here: `asked` is undefined where no part was given.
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
