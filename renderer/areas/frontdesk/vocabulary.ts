import { vocabulary } from '#ui/badges/vocabulary';

/** Kinds of appointment. A walk-in gets its kind from the booking form's switch, never from a list. */
export const APPOINTMENT_TYPES = vocabulary({
  consultation: ['Consultation'],
  follow_up: ['Follow-up'],
  procedure: ['Procedure'],
  vaccination: ['Vaccination'],
  screening: ['Screening'],
  counseling: ['Counseling'],
  lab_work: ['Lab Work'],
  imaging: ['Imaging'],
  surgery_review: ['Surgery Review'],
  visit: ['Visit'],
  walk_in: ['Walk-in'],
});

/** Every kind that can be chosen, for `<Select data>`. */
export const BOOKABLE_TYPES = APPOINTMENT_TYPES.options.slice(0, 10);

/** The kinds that the front desk's and the doctors' own booking forms offer. */
export const COMMON_TYPES = APPOINTMENT_TYPES.options.slice(0, 8);

/** How far an appointment has come. Read codes with `normaliseAppointmentStatus` first. */
export const APPOINTMENT_STATUSES = vocabulary({
  pending: ['Pending'],
  scheduled: ['Scheduled'],
  confirmed: ['Confirmed'],
  checked_in: ['Checked In'],
  in_progress: ['In Progress'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
  no_show: ['No Show'],
  rescheduled: ['Rescheduled'],
});

export type AppointmentStatus = (typeof APPOINTMENT_STATUSES.codes)[number];

/** How somebody means to pay, asked when they book. */
export const BOOKING_PAYMENTS = vocabulary({
  cash: ['Cash'],
  credit_card: ['Credit card'],
  debit_card: ['Debit card'],
  bank_transfer: ['Bank transfer'],
  mobile_money: ['Mobile money'],
  insurance: ['Insurance'],
});
