/*
 * Hands `screen` one loader for each of the area's three pages; a page's module is imported when
 * its loader runs.
 */
import { screen } from '#ui/shell/screen';

export const theatreScreens = {
  administration: screen(() =>
    import('./administration/TheatreAdministrationPage').then(m => m.TheatreAdministrationPage),
  ),
  bookings: screen(() =>
    import('./bookings/DoctorTheatreBookingsPage').then(m => m.DoctorTheatreBookingsPage),
  ),
  preparation: screen(() => import('./preparation/NurseTheatrePrepPage').then(m => m.NurseTheatrePrepPage)),
};
