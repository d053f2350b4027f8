import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { withDoctorTitle } from '#core/display/names';
import { formatTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { resolvePatientName } from '../appointments/appointmentNames';
import type { Appointment } from '../services/appointment';
import { type HomePanel, ROLE_HOME_PANELS } from '../shared/roleHome';
import { APPOINTMENT_STATUSES } from '../vocabulary';
import { appointmentBadgeClass, deskDay, loadToday, titleCase } from './profileRules';

const SHOWN = 8;

function Skeleton({ rows }: { rows: number }) {
  return (
    <div className="sp-skeleton" role="status" aria-label="Loading">
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
        <div key={row}>
          <span className="sp-bar" style={{ width: '60%' }} />
          <span className="sp-bar" style={{ width: '25%' }} />
        </div>
      ))}
    </div>
  );
}

function Rows({ of: rows, about }: { of: readonly Appointment[]; about: (row: Appointment) => string }) {
  return (
    <ul className="sp-rows">
      {rows.slice(0, SHOWN).map(row => (
        <li key={row._id}>
          <time>{formatTime(row.scheduledDate, '—')}</time>
          <span>
            <b>{resolvePatientName(row)}</b>
            <small>{about(row)}</small>
          </span>
          <span className={appointmentBadgeClass(row.status)}>{APPOINTMENT_STATUSES.label(row.status)}</span>
        </li>
      ))}
    </ul>
  );
}

const doctor = ({ doctorName }: Appointment) => (doctorName ? withDoctorTitle(doctorName) : 'No doctor yet');

/** The receptionist's morning: who is waiting, and who comes today. */
export function FrontDeskPanels({ onAppointments }: { onAppointments: () => void }) {
  const [queuePanel, dayPanel] = ROLE_HOME_PANELS.receptionist.panels as [HomePanel, HomePanel];
  const appointments = useLoaded({ load: loadToday, changes: ['appointments'], every: 30_000 });
  const known = appointments.data && deskDay(appointments.data);
  const counted = (status: string) =>
    known?.day.filter(row => row.status === status).length ?? (appointments.error ? null : undefined);

  const card = (
    panel: HomePanel,
    tools: ReactNode,
    choose: (day: ReturnType<typeof deskDay>) => Appointment[],
    empty: string,
    more: string,
    about: (row: Appointment) => string,
  ) => (
    <PageCard title={`${panel.icon} ${panel.title}`} tools={tools}>
      <p className="sp-note">{panel.note}</p>
      <Loaded
        from={appointments}
        failed="Today’s appointments could not be loaded."
        skeleton={<Skeleton rows={panel.rows} />}
      >
        {all => {
          const rows = choose(deskDay(all));
          if (rows.length === 0) return <EmptyState type="appointments" size="small" title={empty} />;
          return (
            <>
              <Rows of={rows} about={about} />
              {rows.length > SHOWN && <p className="sp-more">{`+${rows.length - SHOWN} ${more}`}</p>}
            </>
          );
        }}
      </Loaded>
    </PageCard>
  );

  return (
    <>
      <StatTiles
        tiles={[
          { label: 'Today', value: known?.day.length ?? (appointments.error ? null : undefined) },
          {
            label: 'Waiting for check-in',
            value: known?.queue.length ?? (appointments.error ? null : undefined),
          },
          { label: 'Checked in', value: counted('checked_in') },
          { label: 'In progress', value: counted('in_progress') },
          { label: 'Completed', value: counted('completed') },
        ]}
      />
      <div className="sp-panels">
        {card(
          queuePanel,
          known && known.queue.length > 0 && (
            <Button variant="default" size="compact-sm" onClick={onAppointments}>
              Open Appointments
            </Button>
          ),
          ({ queue }) => queue,
          'No patients in queue',
          'more waiting',
          doctor,
        )}
        {card(
          dayPanel,
          known && known.day.length > 0 && <span className="sp-note">{known.day.length} total</span>,
          ({ day }) => day,
          'No appointments today',
          'more today',
          row => (row.department ? titleCase(row.department) : doctor(row)),
        )}
      </div>
    </>
  );
}
