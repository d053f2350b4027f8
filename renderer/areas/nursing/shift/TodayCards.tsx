/*
 * Shows two cards beside a nurse's worklist: her appointments of the day and the hospital's
 * patient counts. Each card has its own load and its own failure text, so one can fail while the
 * other still shows. Both are keyed by the hospital's day, and the answers are brought into a
 * plain shape before anything is drawn.
 */
import { type Appointment, appointmentOf } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asNumber, expectList, type Fields, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { formatTime, hospitalDay } from '#core/kit/dates';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';

/**
 * The census may give a count as a record or as a bare number, under one of three names: for
 * `ipd`, `ipdPatients: { count: 12 }` and `ipdPatients: 12` both offer 12. What yields no number
 * ends as a dash in the card.
 */
const countIn = (census: Fields, name: string): number | undefined => {
  const own = census[`${name}Patients`];
  return asNumber(firstOf(isRecord(own) ? own.count : own, census[name], census[`${name}Count`]));
};

/**
 * The first of each pair is the stem from which `countIn` builds the field names, so it must match
 * the census; the second is only the label.
 */
const KINDS = [
  ['ipd', 'Inpatients'],
  ['opd', 'Outpatients'],
  ['ed', 'Emergency'],
] as const;

/**
 * Drops an appointment only when both facilities are known and differ; with either one missing it
 * stays in the list.
 */
const isHere = ({ facilityId }: Appointment) =>
  !facilityId || !getFacilityId() || facilityId === getFacilityId();

/** What else the day holds: her appointments, and how full the hospital is. */
export function TodayCards({ user }: { user: StoredSessionUser }) {
  const day = hospitalDay();
  const nurseId = idOf(user);
  const appointments = useLoaded({
    remember: 'nursing.appointments',
    choice: [nurseId, day],
    changes: ['appointments'],
    // Start and end are the same day, so the query spans that single day. `appointmentOf` has to
    // run before `isHere`, which reads the facility from the converted appointment.
    load: async signal => {
      const query = { startDate: day, endDate: day, nurseId };
      const rows = expectList(await appointmentsService.getAllList(query, signal), 'appointments');
      return rows.map(appointmentOf).filter(isHere);
    },
  });
  const census = useLoaded({
    remember: 'nursing.census',
    choice: [getFacilityId(), day],
    // An answer that holds no record becomes an empty one, so the card shows dashes rather than
    // the failure text.
    load: async signal =>
      recordOf(await dashboardAnalyticsService.getCensusData({ period: 'DAILY' }, signal)) ?? {},
  });
  return (
    <div className="ns-day">
      <PageCard title="Appointments today" flush>
        <Loaded
          from={appointments}
          failed="Your appointments could not be loaded."
          empty="No appointments today"
        >
          {rows => (
            <Rows label="Appointments today" rows={rows} pageSize={5}>
              {row => (
                <Row
                  key={idOf(row)}
                  title={row.patientName || 'Patient'}
                  detail={[
                    formatTime(row.scheduledDate),
                    (row.reasonForVisit || row.type).replace(/_/g, ' '),
                  ].join(' · ')}
                />
              )}
            </Rows>
          )}
        </Loaded>
      </PageCard>
      <PageCard title="In the hospital today">
        <Loaded from={census} failed="The census could not be loaded.">
          {counts => (
            <FactList
              facts={KINDS.map(([name, label]) => [
                label,
                countIn(counts, name)?.toLocaleString('en') ?? '—',
              ])}
            />
          )}
        </Loaded>
      </PageCard>
    </div>
  );
}
