/** An appointment's way from booked to done, for other places than the desk where it goes on. */
export { AppointmentStatus } from '../appointments/AppointmentStatus';
export { type Operation, STEPS } from '../appointments/appointmentActions';
export { dayOf, hourText } from '../appointments/appointmentNames';
export { useAppointmentActions } from '../appointments/useAppointmentActions';
