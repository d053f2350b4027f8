/*
 * Offers the theatre bookings screen as an entry of a view table.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { theatreScreens } from './screens';

export const views: ViewTable = { theatreBookings: view(theatreScreens.bookings) };
