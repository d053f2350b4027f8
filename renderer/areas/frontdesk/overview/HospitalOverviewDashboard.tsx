/*
 * Puts together the front desk's start screen: figures, worklist, recent appointments and a side
 * column of alerts, tasks, referrals, beds and activity. The chosen period drives both the
 * worklist and the summary, which together decide when the lower cards are first shown. Clicking a
 * row opens a quick view; from there the full record can be opened or, where the worklist allows
 * it, a discharge begun. The quick view and the discharge dialog each hang on one piece of state
 * and are shown while it is set. After a discharge the worklist is told and loaded again.
 */
import { Button, NativeSelect } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useCallback, useEffect, useState } from 'react';
import { DischargeDialog } from '#areas/inpatient/shared/inpatientDialogs';
import { type ActivePatient, activePatientOf } from '#areas/patients/services/activePatient';
import { ANALYTICS_PERIODS, type AnalyticsPeriod } from '#areas/reports/services/dashboardAnalyticsService';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { todayCaption } from '../appointments/appointmentRange';
import { PatientQuickView } from '../shared/quick-view/PatientQuickView';
import { useHasWards } from '../shared/useHasWards';
import { PatientAlertsCard } from './alerts/PatientAlertsCard';
import { loadPatientAlerts } from './alerts/patientAlerts';
import { RecentAppointmentsCard } from './appointments/RecentAppointmentsCard';
import { FigureTiles } from './figures/FigureTiles';
import { loadBedStatistics, loadHospitalSummary } from './figures/hospitalSummary';
import { ActivityCard } from './side/ActivityCard';
import { BedsCard } from './side/BedsCard';
import { ReferralsCard } from './side/ReferralsCard';
import { TasksCard } from './side/TasksCard';
import { stayOfRow } from './worklist/discharge';
import { useWorklist } from './worklist/useWorklist';
import { WorklistCard } from './worklist/WorklistCard';
import './overview.css';

/** Others change the same hospital, and no server tells us of it. */
const OFTEN = 45_000;
/**
 * For the bed figures and the cards that wait for the first load; worklist, summary and alerts use
 * the shorter interval.
 */
const SOMETIMES = 60_000;

/**
 * Built once outside the component, since the periods do not depend on anything in it.
 */
const periods = ANALYTICS_PERIODS.map(value => ({
  value,
  label: capital(value),
}));

/** The state of the hospital in one screen: where everybody at the desk begins. */
export function HospitalOverviewDashboard({ user, onNavigate, onLogout }: ScreenProps) {
  // Shared by worklist, summary and figure tiles, so that they speak of the same span.
  const [period, setPeriod] = useState<AnalyticsPeriod>('daily');
  // The row behind the quick view. It comes either from the worklist, as the row's source, or from
  // an appointment, as a small object of id, name, avatar and number; that is why its key looks
  // for id first and then _id.
  const [viewed, view] = useState<Fields>();
  // The patient whose discharge dialog is open. It is kept apart from the viewed row, because the
  // quick view closes before the dialog opens.
  const [leaving, setLeaving] = useState<ActivePatient>();
  const worklist = useWorklist(period, OFTEN);
  // The period is the choice here and is also passed to the loader, so the two must stay the same
  // value. The listed changes name what the figures are counted from; a new figure from another
  // area needs its name added.
  const summary = useLoaded({
    choice: [period],
    load: signal => loadHospitalSummary(period, signal),
    changes: ['patients', 'admissions', 'emergency', 'appointments', 'beds'],
    every: OFTEN,
  });
  // Alerts do not depend on the period, so changing it leaves them as they are.
  const alerts = useLoaded({ load: loadPatientAlerts, changes: ['patients'], every: OFTEN });
  const hasWards = useHasWards();
  // A hospital without wards asks for no bed statistics, and the beds card is left out as well.
  const beds = useLoaded({
    when: hasWards,
    load: loadBedStatistics,
    changes: ['beds', 'admissions'],
    every: SOMETIMES,
  });
  // What lies further down waits until one can work with the top of the page.
  const [hasBegun, setBegun] = useState(false);
  // A load that failed counts as ready too, since only loading is looked at; otherwise an error at
  // the top would keep the lower cards away.
  const isReady = !worklist.state.loading && !summary.loading;
  // It is set to true and never back. Choosing another period may start the top loading again, but
  // the cards below stay in place and are not built anew.
  useEffect(() => {
    if (isReady) setBegun(true);
  }, [isReady]);
  // Kept the same between renders as long as onNavigate is, for the children that receive it.
  const openRecord = useCallback((patient: Fields) => onNavigate('patientDetails', patient), [onNavigate]);

  // Opens the dialog and sends nothing itself; the discharge is made there and reported through
  // onDischarged.
  const discharge = (row: ActivePatient) => {
    // Both updates happen in one event, so React draws them together: the quick view goes as the
    // dialog comes.
    view(undefined);
    setLeaving(row);
  };

  // The error panel stands in only while there is no summary at all. If a later refresh fails, the
  // figures already loaded stay and no panel is shown. An appointment without a patient record
  // leads to the appointments screen, as there is nothing for the quick view to show.
  return (
    <AdminDashboardShell
      user={user}
      activePage="dashboard"
      breadcrumbItems={['Dashboard']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title={getUserDisplayName(user, 'Dashboard')} detail={todayCaption()}>
        <NativeSelect
          aria-label="Period"
          w={120}
          data={periods}
          value={period}
          onChange={event => setPeriod(event.currentTarget.value as AnalyticsPeriod)}
        />
        <Button
          leftSection={<IconPlus size={16} />}
          onClick={() => onNavigate('appointments', { view: 'book' })}
        >
          Book appointment
        </Button>
      </PageHeader>
      {summary.error && !summary.data ? (
        <div className="ov-error">
          <LoadFailed
            error={summary.error}
            what="Failed to load hospital summary data"
            onRetry={summary.reload}
            busy={summary.loading}
          />
        </div>
      ) : null}
      <FigureTiles from={summary} period={period} hasWards={hasWards} />
      <div className="ov-page">
        <div className="ov-column">
          <WorklistCard
            list={worklist}
            hasWards={hasWards}
            onView={row => view(row.source)}
            onViewAll={() => onNavigate('patient-worklist')}
          />
          {hasBegun && (
            <RecentAppointmentsCard
              every={SOMETIMES}
              onView={({ _patientDbId: id, name, avatar, patientId: veltoId }) =>
                // A caller who has not come yet has no record to look at.
                id ? view({ id, name, avatar, veltoId }) : onNavigate('appointments')
              }
              onViewAll={() => onNavigate('appointments')}
            />
          )}
        </div>
        <aside className="ov-column" aria-label="What needs attention">
          <PatientAlertsCard from={alerts} onOpen={alert => openRecord({ ...alert })} />
          {hasBegun && (
            <>
              <TasksCard
                userId={asText(firstOf(user.id, user._id))}
                every={SOMETIMES}
                onViewAll={() => onNavigate('tasks')}
              />
              <ReferralsCard every={SOMETIMES} onViewAll={() => onNavigate('referrals')} />
              {hasWards && <BedsCard from={beds} />}
              <ActivityCard
                every={SOMETIMES}
                onOpenPatient={patientId => onNavigate('patientDetails', { patientId })}
              />
            </>
          )}
        </aside>
      </div>
      {viewed && (
        <PatientQuickView
          key={asText(firstOf(viewed.id, viewed._id))}
          row={viewed}
          list="dashboard"
          onClose={() => view(undefined)}
          onOpenProfile={openRecord}
          actions={
            worklist.canLeave(activePatientOf(viewed)) && (
              <Button variant="default" onClick={() => discharge(activePatientOf(viewed))}>
                Discharge…
              </Button>
            )
          }
        />
      )}
      {leaving && (
        <DischargeDialog
          stay={stayOfRow(leaving)}
          onDischarged={() => {
            // The worklist hears of the discharge before the reload is started, so it knows of it
            // while the new rows are still on their way.
            worklist.noteDischarge(leaving);
            // Nobody waits for the reload, and the dialog is not closed here: it goes when onClose
            // clears the patient.
            void worklist.state.reload();
          }}
          onClose={() => setLeaving(undefined)}
        />
      )}
    </AdminDashboardShell>
  );
}
