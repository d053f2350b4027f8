/*
 * Shows the round as a list of stays beside the details of the chosen one. The scope decides which
 * stays are loaded; the page then adds what still waits on this device, sorts by urgency and opens
 * the first stay unless one is open already. The chosen id is the link between both halves: the
 * list sets it, and the detail is mounted anew for each id with its own loads of vitals, scores
 * and ventilator settings. Coverage is loaded apart from the stays and explains what the list
 * covers, or why it is empty.
 */
import { Alert, Button, Group, Text, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import type { VitalContext } from '#core/clinical/vitalLimits';
import { formatUsShortDateTime } from '#core/display/dates';
import { idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { LiveSign } from '#ui/data/LiveSign';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { saveFile } from '#ui/files/saveFile';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import { PatientLine } from '#ui/people/PatientBar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { SteadyList } from '#ui/table/SteadyList';
import {
  type IcuAdmission,
  type IcuCoverage,
  type IcuVitalsReading,
  icuAdmissionsService,
  type SeverityScoreEntry,
  SOFA_COMPONENTS,
} from '../services/icuAdmissionsService';
import { formatVitalNumber, ICU_VITAL_FIELDS, judgeIcuVital } from './icuVitals';
import type { IcuScope } from './loadStays';
import { SofaForm } from './SofaForm';
import { shortLabel } from './sofaWords';
import { bedOfStay, contextOfStay, criticalText, icuPerson, icuStayStatus, isCritical } from './stayFacts';
import { isUnsentStay, withUnsentStays } from './unsentStays';
import { useCriticalVitalsAlerts } from './useCriticalVitalsAlerts';
import { hasSettings, useVentilatorSettings, VentilatorTable } from './VentilatorSettings';
import { readAt } from './vitalsDay';
import { withWaitingVitals } from './waitingVitals';
import './icu.css';

const SCOPES: { value: IcuScope; label: string }[] = [
  { value: 'mine', label: 'My Patients' },
  { value: 'unit', label: 'Unit Board' },
];

/** Critical ones, then who is still there, then who has left. */
const worstFirst = (stays: readonly IcuAdmission[]): IcuAdmission[] => {
  // Critical is tested first, so a stay that counts as critical ranks 0 whatever its status. A
  // discharged or transferred one ranks 2, and any other 1.
  const rank = (stay: IcuAdmission) =>
    isCritical(stay) ? 0 : ['discharged', 'transferred'].includes(stay.status) ? 2 : 1;
  // toSorted returns a new array and keeps the order of equal ranks. Stays ranked 1, 0, 2, 1 come
  // out as 0, 1, 1, 2, with the two ones in the order they came in.
  return stays.toSorted((a, b) => rank(a) - rank(b));
};

interface IcuRoundsPageProps extends ScreenProps {
  /** The stay that an alert has led to, or whose patients somebody was looking at. */
  initialOptions?: { admissionId?: string; scope?: IcuScope } | null;
}

/** The doctor's round: one patient after the other, with values, severity and the forms of the day. */
export function IcuRoundsPage({ user, onNavigate, onLogout, initialOptions }: IcuRoundsPageProps) {
  // An empty string stands for no stay in particular, both here and in chosenId; the load below
  // relies on that to pick one itself.
  const asked = initialOptions?.admissionId ?? '';
  // A stay that was asked for opens the board of the whole unit, because it need not belong to the
  // user's own patients and would then be missing from that list.
  const [scope, setScope] = useState<IcuScope>(asked ? 'unit' : (initialOptions?.scope ?? 'mine'));
  const [chosenId, choose] = useState(asked);
  const coverage = useLoaded({ load: icuAdmissionsService.getMyCoverage });
  const stays = useLoaded({
    choice: [scope],
    // Of every state: who has left still has a summary to be fetched.
    load: async signal => {
      const found = await icuAdmissionsService.getActiveAdmissions({ status: undefined, scope }, signal);
      // Sorting comes last, so that the ranks take in whatever the two steps before it have added
      // from this device.
      const rows = worstFirst(await withUnsentStays(await withWaitingVitals(found), signal));
      // The round begins with whoever needs it most; a later look leaves the patient who is open.
      const first = rows.find(stay => !isUnsentStay(stay)) ?? rows[0];
      // A load that was cancelled, for instance by a change of scope, must not choose a patient
      // from the old list. The update looks at the current choice: an empty one becomes the first
      // stay, an id that is already set remains through later reloads.
      if (!signal.aborted) choose(open => open || idOf(first));
      return rows;
    },
    changes: ['icuAdmissions', 'icuVitals', 'icuSeverityScores', 'admissions', 'transfers'],
  });
  // Used here only for the sign in the header that tells whether alerts arrive live. It listens
  // for the whole facility, whichever scope is shown.
  const alerts = useCriticalVitalsAlerts({ facilityId: getFacilityId() ?? (user.facilityId as string) });
  // Looked up afresh on each render, so the detail gets the reloaded stay. An id that is not in
  // the list gives undefined, and the page asks to select an admission.
  const chosen = stays.data?.find(stay => idOf(stay) === chosenId);
  const isUncovered = coverage.data?.scope === 'none';
  // Three outcomes: undefined while loading keeps an empty line so that the page does not jump,
  // names such as 'ICU, HDU' are written out, and an empty string, when no units came back,
  // removes the line.
  const covered = coverage.loading
    ? undefined
    : (coverage.data?.units ?? []).map(({ name }) => name).join(', ');
  return (
    <AdminDashboardShell
      user={user}
      activePage="icuRounds"
      breadcrumbItems={['ICU / HDU Rounds']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader
        title="ICU / HDU Rounds"
        detail="Vitals history, severity scoring and discharge summaries for critical-care patients"
      >
        <LiveSign of={alerts} live="Live alerts connected" deaf="Critical alerts do not arrive at once" />
        <ViewTabs
          label="Rounds scope"
          value={scope}
          options={SCOPES}
          onChange={next => {
            setScope(next);
            // Clearing the choice lets the load for the new scope open its own first patient.
            // Otherwise the old id would stay, and with it an empty detail if that patient is not
            // in the new list.
            choose('');
          }}
        />
        <Button variant="default" onClick={() => onNavigate('icuAdmissions')}>
          Admissions
        </Button>
      </PageHeader>
      {isUncovered ? (
        <Alert color="info" mb="md">
          {coverage.data?.reason}
        </Alert>
      ) : (
        // Its line stays free until it is known.
        covered !== '' && (
          <Text size="sm" c="gray.7" mb="sm">
            {covered ? `Covering ${covered}` : '\u00a0'}
          </Text>
        )
      )}
      <div className="icu-rounds">
        <PageCard title="Admissions" count={stays.data?.length} flush>
          <Loaded
            from={stays}
            failed="Failed to load ICU admissions."
            empty={<NobodyHere scope={scope} coverage={coverage.data} />}
          >
            {rows => (
              <SteadyList as="div">
                {rows.map(stay => (
                  <StayCard
                    key={idOf(stay)}
                    stay={stay}
                    critical={isCritical(stay)}
                    isChosen={idOf(stay) === chosenId}
                    onChoose={() => choose(idOf(stay))}
                  />
                ))}
              </SteadyList>
            )}
          </Loaded>
        </PageCard>
        {chosen && !isUnsentStay(chosen) ? (
          <StayDetail key={chosenId} stay={chosen} />
        ) : (
          <PageCard>
            <EmptyState
              size="small"
              title={chosen ? 'Not sent yet' : 'Select an Admission'}
              description={
                chosen
                  ? `${chosen.patient.name} was given this bed on this device. Values and scores can be recorded here once that is sent.`
                  : 'Choose a patient from the list to view vitals history and severity trend.'
              }
            />
          </PageCard>
        )}
      </div>
    </AdminDashboardShell>
  );
}

/**
 * Tells two kinds of emptiness apart: the user covers no unit at all, or the units covered have
 * nobody to show in this scope. In the first case the server's reason is preferred, and the text
 * for the scope stands in if there is none.
 */
function NobodyHere({ scope, coverage }: { scope: IcuScope; coverage?: IcuCoverage }) {
  const isUncovered = coverage?.scope === 'none';
  const texts: Record<IcuScope, string> = {
    mine: 'You are not on the care team for any patient in the units you cover. Switch to Unit Board to review the whole unit.',
    unit: 'There are no ICU or HDU admissions to review in the units you cover.',
  };
  return (
    <EmptyState
      size="small"
      title={isUncovered ? 'No ICU/HDU Unit Covered' : 'No ICU/HDU Admissions'}
      description={(isUncovered && coverage.reason) || texts[scope]}
    />
  );
}

interface StayCardProps {
  stay: IcuAdmission;
  /** Gets the red edge. */
  critical: boolean;
  isChosen: boolean;
  onChoose: () => void;
}

/**
 * One row of the list. Choosing is left to the page, while the download of the summary, with its
 * busy state and error, belongs to the row, so one slow download does not block the others.
 */
function StayCard({ stay, critical, isChosen, onChoose }: StayCardProps) {
  const status = stay.status;
  const id = idOf(stay);
  const summary = useAction(
    async () => {
      // The file is fetched first and only then offered for saving. If the fetch fails, no save is
      // started and the message appears beside the button.
      const content = await icuAdmissionsService.getDischargeSummaryPdfBlob(id);
      // The admission number makes the file easier to recognise; the id takes its place where
      // there is none.
      const name = `discharge-summary-${stay.admissionNumber || id}.pdf`;
      return saveFile({ name, content, type: 'application/pdf' });
    },
    {
      done: false,
      failed: 'Failed to download discharge summary.',
      // Gets what saveFile returned. A falsy result is no error, but it must not be reported as
      // saved either.
      onDone: isSaved => {
        if (isSaved) Toast.success('Discharge summary saved.');
      },
    },
  );
  // The download button stands beside the row's button and not inside it: HTML does not allow
  // nested buttons, and a click on the download would also choose the patient.
  return (
    <div>
      <UnstyledButton
        className="icu-stay"
        aria-current={isChosen}
        data-critical={critical || undefined}
        onClick={onChoose}
      >
        <Group justify="space-between" gap="xs">
          <b>
            {stay.patient.name || '—'} <SyncPendingBadge item={stay} showText={false} />
          </b>
          {critical ? (
            <Tag color="critical" title={criticalText(stay)}>
              Critical
            </Tag>
          ) : (
            <icuStayStatus.Badge of={status} />
          )}
        </Group>
        <small>{namesakeFacts({ ...stay })}</small>
        <small>
          Bed {bedOfStay(stay)} · Admitted {formatUsShortDateTime(stay.admittedAt)}
        </small>
      </UnstyledButton>
      {status === 'discharged' && (
        <Group px="md" pb="sm">
          <Button variant="default" size="compact-sm" loading={summary.busy} onClick={() => summary.run()}>
            Download Discharge Summary
          </Button>
          {summary.error && (
            <Text size="xs" c="red.8" role="alert">
              {summary.error}
            </Text>
          )}
        </Group>
      )}
    </div>
  );
}

/**
 * The page gives this component the chosen id as its key, so another patient means a fresh mount.
 * That closes an open scoring form, which would otherwise carry over from one patient to the next.
 */
function StayDetail({ stay }: { stay: IcuAdmission }) {
  const id = idOf(stay);
  const [isScoring, setScoring] = useState(false);
  const person = icuPerson(stay);
  const { allergies } = usePatientAllergies(person);
  // Vitals and scores are loaded separately, each with its own change topic. A new score does not
  // fetch the vitals again, and a failure in one card leaves the other readable.
  const vitals = useLoaded({
    choice: [id],
    load: signal => icuAdmissionsService.getReadings(stay, signal),
    changes: ['icuVitals'],
  });
  const scores = useLoaded({
    choice: [id],
    load: signal => icuAdmissionsService.getSeverityScoreTrend(id, signal),
    changes: ['icuSeverityScores'],
  });
  // Fetched for everybody, but its card appears only if there are settings to show; patients
  // without them get no empty table.
  const settings = useVentilatorSettings(id);
  return (
    <div style={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 16, minWidth: 0 }}>
      <PageCard
        title={
          <span className="icu-whose">
            <PatientLine
              patient={{ ...person, name: stay.patient.name || 'Patient' }}
              allergies={allergies}
            />
          </span>
        }
      >
        <PatientFormsBar
          touchpoint="icu.daily"
          title="ICU forms"
          patientId={person._id}
          patient={{ ...person, name: stay.patient.name }}
          encounterId={id}
          encounterType="ICU"
        />
      </PageCard>
      <PageCard
        title="Severity Score Trend"
        flush
        tools={<Button onClick={() => setScoring(true)}>Record Severity Score</Button>}
      >
        <Loaded
          from={scores}
          failed="The severity scores could not be loaded."
          empty="No severity scores recorded yet."
        >
          {rows => <ScoreTable rows={rows} />}
        </Loaded>
      </PageCard>
      <PageCard title="Vitals History" flush>
        <Loaded from={vitals} failed="The vitals could not be loaded." empty="No vitals recorded yet.">
          {rows => <VitalsTable rows={rows} context={contextOfStay(stay)} />}
        </Loaded>
      </PageCard>
      {hasSettings(settings) && (
        <PageCard title="Ventilator Settings" flush>
          <VentilatorTable from={settings} />
        </PageCard>
      )}
      {isScoring && (
        <SofaForm
          stay={stay}
          onClose={() => setScoring(false)}
          onSaved={() => {
            // The form closes at once and the table catches up by itself; nobody waits for the
            // reload, hence the void.
            setScoring(false);
            void scores.reload();
          }}
        />
      )}
    </div>
  );
}

/**
 * A component's score is looked for in componentScores first, then directly on the entry, and a
 * dash marks one found in neither. The ?? matters: a score of 0 is a real result and is shown as
 * 0, where || would pass over it.
 */
const ScoreTable = ({ rows }: { rows: readonly SeverityScoreEntry[] }) => (
  <table aria-label="Severity Score Trend">
    <thead>
      <tr>
        <th>Recorded</th>
        <th>Total SOFA</th>
        {SOFA_COMPONENTS.map(key => (
          <th key={key}>{shortLabel(key)}</th>
        ))}
      </tr>
    </thead>
    <tbody>
      {rows.map(entry => (
        <tr key={idOf(entry) || entry.recordedAt}>
          <td>{formatDateTime(entry.recordedAt || entry.createdAt)}</td>
          <td>
            <b>{entry.totalScore ?? '—'}</b>
          </td>
          {SOFA_COMPONENTS.map(key => (
            <td key={key}>{entry.componentScores?.[key] ?? (entry as Record<string, number>)[key] ?? '—'}</td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);

/**
 * Half a blood pressure is not shown: 120 and 80 give '120/80', while 120 alone gives a dash.
 */
const pressureOf = ({ systolicBP, diastolicBP }: IcuVitalsReading) =>
  systolicBP && diastolicBP ? `${systolicBP}/${diastolicBP}` : '—';

/**
 * Counts rows, not hours. With 72 readings the table starts with 24 and the button offers 48 more;
 * with 24 or fewer there is no button.
 */
const AT_ONCE = 24;
/**
 * Finds a field's definition by its key, so that the cells below need not search the list for each
 * value.
 */
const FIELDS = new Map(ICU_VITAL_FIELDS.map(field => [field.key, field]));

/** A day at first: three days of hours are long, and the chart shows their course better. */
function VitalsTable({ rows, context }: { rows: readonly IcuVitalsReading[]; context: VitalContext }) {
  const [isAll, setAll] = useState(false);
  // In the order of the server, which need not begin with the newest; one that waits here may stand last.
  const newest = new Set(rows.toSorted((a, b) => (readAt(b) ?? 0) - (readAt(a) ?? 0)).slice(0, AT_ONCE));
  // Filtering the original rows keeps the server's order, whereas the set only says which ones are
  // among the newest. It compares by identity, which works because toSorted copies the array but
  // not the readings in it. A reading without a usable time counts as 0 and so as the oldest.
  const shown = rows.filter(reading => isAll || newest.has(reading));
  return (
    <>
      <table aria-label="Vitals History">
        <thead>
          <tr>
            {['Recorded', 'HR', 'BP', 'MAP', 'RR', 'SpO₂', 'Temp', 'GCS', 'Alert'].map(title => (
              <th key={title}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {shown.map(reading => (
            <tr key={idOf(reading) || reading.recordedAt}>
              <td>
                {[formatDateTime(reading.recordedAt || reading.createdAt), reading.takenIn]
                  .filter(Boolean)
                  .join(' · ')}
              </td>
              {(
                ['heartRate', 'systolicBP', 'map', 'respiratoryRate', 'spo2', 'temperature', 'gcs'] as const
              ).map(key => {
                // The exclamation mark rests on ICU_VITAL_FIELDS holding all seven keys listed
                // above; whoever removes one there must remove it here too. The blood pressure
                // cell shows both numbers, but its colour and arrow come from the systolic value
                // alone.
                const judged = judgeIcuVital(FIELDS.get(key)!, reading[key], context);
                return (
                  <td key={key} className="icu-judged" data-tone={judged?.tone}>
                    {key === 'systolicBP' ? pressureOf(reading) : formatVitalNumber(reading[key])}
                    {judged?.arrow && ` ${judged.arrow}`}
                  </td>
                );
              })}
              <td>{reading.isCriticalAlert ? <Tag color="critical">Critical</Tag> : '—'}</td>
            </tr>
          ))}
        </tbody>
      </table>
      {!isAll && rows.length > AT_ONCE && (
        <Button variant="subtle" m="xs" onClick={() => setAll(true)}>
          Show {rows.length - AT_ONCE} more
        </Button>
      )}
    </>
  );
}
