/*
 * Lists the views of the desk and how the options given on navigation become the first props of a
 * screen. The option types are merged into the shared `Views` interface, and the table reads them
 * back by the same names.
 */
import type { Fields } from '#core/kit/answers';
import { given, initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { HospitalOverviewDashboard } from './overview/HospitalOverviewDashboard';
import { frontDeskScreens } from './screens';
import type { Appointment } from './services/appointment';

declare module '#ui/shell/views' {
  interface Views {
    appointments: { view?: string; appointment?: Appointment | null };
    patients: { tab?: unknown };
    staffProfile: Fields;
  }
}

export const views: ViewTable = {
  // Everybody begins here, so it comes along with the page and is not fetched after it.
  dashboard: view(HospitalOverviewDashboard),
  appointments: view(frontDeskScreens.appointments, {
    props: context => ({
      initialView: given(context, 'appointments')?.view,
      initialAppointment: given(context, 'appointments')?.appointment,
    }),
    fresh: visits('appointments'),
    // Only options that name a `view` are kept; a missing appointment becomes null.
    keep: options =>
      options?.view ? { view: options.view, appointment: options.appointment ?? null } : null,
    // The same test as in `keep`: options without a `view` do not ask for a fresh start.
    afresh: options => Boolean(options?.view),
    once: true,
  }),
  patients: view(frontDeskScreens.patients, {
    props: context => ({ initialTab: given(context, 'patients')?.tab }),
  }),
  staffProfile: view(frontDeskScreens.staffProfile, {
    props: initialOptions('staffProfile'),
    // Navigating without options leaves the former ones standing.
    keep: (options, former) => options ?? former,
    choiceOf: 'doctorProfile',
  }),
};
