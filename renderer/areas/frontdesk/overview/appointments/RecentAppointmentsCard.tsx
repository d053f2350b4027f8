/*
 * Lists recent appointments in two stages: the appointments load first and are drawn at once, then
 * a second load looks up the patients and doctors they lack. Each render joins both through
 * recentRowOf, with nobody standing in until the people arrive. withFreshPhoto runs last, so a
 * photo just added replaces the one found before. Only the first load decides between skeleton,
 * error and empty text; a failed lookup merely leaves gaps in the rows.
 */
import { useState } from 'react';
import { PatientPicture } from '#areas/patients/shared/PatientPicture';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { idOf } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AppointmentStatus } from '../../appointments/AppointmentStatus';
import type { Appointment } from '../../services/appointment';
import { ViewAll } from '../ViewAll';
import { createPeopleFinder, nobody } from './appointmentPeople';
import { type RecentAppointmentRow, recentRowOf, withFreshPhoto } from './recentAppointments';

const SHOWN = 10;

/**
 * Ten are asked for before filterByFacility sees the answer, so a row dropped there makes the list
 * shorter and is not replaced.
 */
export const loadRecentAppointments = async (signal?: AbortSignal): Promise<Appointment[]> =>
  filterByFacility<Appointment>(
    await dashboardAnalyticsService.getRecentAppointments(SHOWN, {}, signal),
    getFacilityId() ?? undefined,
  );

const columns: Column<RecentAppointmentRow>[] = [
  {
    id: 'patient',
    title: 'Patient',
    value: row => row.name,
    // An age of "N/A" becomes false and is filtered out like an empty number, so no separator is
    // left dangling: with no number and "34 y", the line is just "34 y".
    cell: row => (
      <span className="ui-person">
        <PatientPicture name={row.name} photo={row.avatar} />
        <span>
          <b className="ui-person-name">{row.name}</b>
          <span className="ui-person-detail">
            {[row.patientId, row.age !== 'N/A' && row.age].filter(Boolean).join(' · ')}
          </span>
        </span>
      </span>
    ),
  },
  { id: 'time', title: 'Time', value: row => row.appointmentTime },
  { id: 'doctor', title: 'Doctor', value: row => row.doctor },
  {
    id: 'status',
    title: 'Status',
    value: row => row.status,
    cell: ({ id, status, isDeceased }) => <AppointmentStatus of={{ _id: id, status, isDeceased }} />,
  },
];

/**
 * Sorting is switched off in copies of the columns, which keeps the rows in the order of the
 * answer. Built once outside the component, the array stays the same between renders.
 */
const unsorted = columns.map(column => ({ ...column, sortable: false }));

interface RecentAppointmentsCardProps {
  /**
   * Goes to the load of the appointments only; the lookup of people is not given it.
   */
  every: number;
  onView: (row: RecentAppointmentRow) => void;
  onViewAll: () => void;
}

/** The first appointments that the server lists, with the faces and names of their people. */
export function RecentAppointmentsCard({ every, onView, onViewAll }: RecentAppointmentsCardProps) {
  // Passed as an initializer, not called here, so the finder and its store of patients last as
  // long as the card. A new finder on each render would forget whom it had already read.
  const [findPeople] = useState(createPeopleFinder);
  const list = useLoaded({ load: loadRecentAppointments, changes: ['appointments'], every });
  const { data: appointments = [] } = list;
  // The list shows at once; what it lacks comes after.
  const people = useLoaded({
    view: [appointments.map(idOf)],
    when: appointments.length > 0,
    // The finder waits for all its reads to settle, so one that fails costs only its own patient
    // or doctor and the other rows are still completed.
    load: signal => findPeople(appointments, signal),
  });
  return (
    <PageCard title="Recent appointments" flush tools={<ViewAll onClick={onViewAll} />}>
      <Loaded
        from={list}
        failed="The appointments could not be loaded."
        empty={<EmptyState type="appointments" size="small" title="No appointments yet" />}
        skeleton={<SkeletonRows rows={5} people />}
      >
        {rows => (
          <DataTable
            label="Recent appointments"
            rows={withFreshPhoto(rows.map(row => recentRowOf(row, people.data ?? nobody)))}
            columns={unsorted}
            people
            onOpen={onView}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
