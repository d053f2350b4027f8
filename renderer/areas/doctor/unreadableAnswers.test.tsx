import type { ComponentType } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ScreenProps } from '#ui/shell/screen';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DoctorAppointmentsPage } from './appointments/DoctorAppointmentsPage';
import { DoctorCalendarPage } from './calendar/DoctorCalendarPage';
import { DoctorHomePage } from './home/DoctorHomePage';
import { DoctorPatientsPage } from './patients/DoctorPatientsPage';

const PAGES: [name: string, Page: ComponentType<ScreenProps>, failures: string[], never: RegExp][] = [
  [
    'home',
    DoctorHomePage,
    ['Your worklist could not be loaded.', 'Critical results of the laboratory could not be loaded.'],
    /No patients are in your care|Nobody is marked as critical|No critical results/,
  ],
  ['patients', DoctorPatientsPage, ['Your patients could not be loaded.'], /No Patients Yet/],
  [
    'appointments',
    DoctorAppointmentsPage,
    ['Your appointments could not be loaded.', 'The walk-in queue could not be loaded.'],
    /No appointments|Nobody is waiting/,
  ],
  ['calendar', DoctorCalendarPage, ['Your calendar could not be loaded.'], /Nothing on these days/],
];

test.each(PAGES)(
  'on the page "%s" an answer that makes no sense is no empty day',
  async (_, Page, failures, never) => {
    const { world, user } = await startWork('doctor');
    await world.fail({ server: 'ehr', mode: 'nonsense' });
    await render(
      <VeltoProvider>
        <Page user={user} onNavigate={() => {}} onLogout={() => {}} />
      </VeltoProvider>,
    );
    for (const failure of failures) await expect.element(page.getByText(failure)).toBeVisible();
    expect(page.getByText(never).elements()).toEqual([]);
  },
);
