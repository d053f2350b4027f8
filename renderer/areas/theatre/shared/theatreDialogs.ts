import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** The record of one operation: mount it to open it. */
export const TheatreCaseRecord = lazyDialog(() =>
  import('../case/TheatreCaseRecord').then(module => module.TheatreCaseRecord),
);
/** Books a theatre, or asks for one, with the signed-in doctor as the surgeon. */
export const TheatreBookingForm = lazyDialog(() =>
  import('../bookings/TheatreBookingForm').then(module => module.TheatreBookingForm),
);
