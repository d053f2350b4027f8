import { Button, Select } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { inOtherWords, isRefusal, statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientCell } from '#ui/people/PatientCell';
import type { ScreenProps } from '#ui/shell/screen';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { labRequestsService } from '../services/labRequestsService';
import { LabReportView } from '../shared/report/LabReportView';
import { EdpBadge } from '../shared/requests/LabPatientCell';
import { hospitalNumbers, listedLabPatient } from '../shared/requests/labIdentity';
import { LAB_PERIODS, timeRangeOf } from '../shared/requests/labPeriods';
import { namesFor } from '../shared/requests/namesFor';
import { OrderedTests } from '../shared/requests/OrderedTests';
import { isUrgent, LAB_PRIORITIES, priorityOf } from '../shared/requests/turnaround';
import { CriticalResults, CriticalValues } from './CriticalLists';
import { DISPATCH_STATUSES, type DispatchRow, isDispatched, toDispatchRow } from './dispatchRules';
import { UnresolvedIdentityChip } from './UnresolvedIdentityChip';
import './dispatch.css';

const CAN_NOTIFY = 'Nobody is named on the request, but its sender can be notified';
const CANNOT = 'Nobody is known who ordered this: call the ward with the reference';

const columns: Column<DispatchRow>[] = [
  {
    id: 'patient',
    title: 'Patient',
    sortable: false,
    value: row => row.patientLabel || row.rxId,
    cell: row =>
      row.patientLabel ? (
        <PatientCell
          patient={{ ...listedLabPatient(row), patientName: row.patientLabel }}
          under={hospitalNumbers(row)}
          mark={row.isExternal && <EdpBadge />}
        />
      ) : (
        <span className="lab-two" title={`Chase this request: ${row.rxId}`}>
          <UnresolvedIdentityChip who="patient" hint={`Chase this request: ${row.rxId}`} />
          <b>
            {row.rxId}
            {row.patientMrnDisplay && ` · MRN ${row.patientMrnDisplay}`}
          </b>
        </span>
      ),
  },
  {
    id: 'tests',
    title: 'Tests',
    sortable: false,
    cell: row => (
      <span className="lab-two lab-dispatch-tests">
        <OrderedTests of={row.testLabel} />
        <small>{row.rxId}</small>
      </span>
    ),
  },
  {
    id: 'doctor',
    title: 'Clinician',
    sortable: false,
    cell: row =>
      row.doctor ? (
        <span className="lab-two">{row.doctor}</span>
      ) : (
        <UnresolvedIdentityChip who="clinician" hint={row.doctorNotifiable ? CAN_NOTIFY : CANNOT} />
      ),
  },
  {
    id: 'status',
    title: 'Status',
    sortable: false,
    cell: row => (
      <span className="lab-two">
        <span className="lab-dispatch-tags">
          {row.hasCritical && !isDispatched(row) ? (
            <Tag color="critical">
              <IconAlertTriangle size={12} aria-hidden />
              Critical
            </Tag>
          ) : (
            <DISPATCH_STATUSES.Badge of={row.status} />
          )}
          {isUrgent(row) && !isDispatched(row) && <LAB_PRIORITIES.Badge of={priorityOf(row)} />}
        </span>
        <small>{row.completedTime}</small>
        <SyncPendingBadge item={row} />
      </span>
    ),
  },
];

/** Somebody is in danger, and the report is still here. */
const isDangerous = (row: DispatchRow) => row.hasCritical && !isDispatched(row);

const TABS = [
  { value: 'all', label: 'All' },
  { value: 'pending', label: 'Pending' },
  { value: 'critical', label: 'Critical' },
  { value: 'dispatched', label: 'Dispatched' },
];
const grouped = (count: number) => count.toLocaleString('en');
const EVERYTHING = { tab: 'pending', period: 'week' };

interface Sent {
  /** It waits on this device. */
  isLocal: boolean;
  at: number;
}

/** Sends one result to whoever ordered it; true where that waits on this device. */
async function send({ id, patientLabel, rxId }: DispatchRow): Promise<boolean> {
  try {
    const answer = await labRequestsService.dispatchResult(id, { method: 'fhir' });
    return isRecord(answer) && answer._isLocal === true;
  } catch (failure) {
    // Somebody else was quicker: it has arrived all the same.
    if (statusOf(failure) === 400 && /already dispatched/i.test(apiErrorMessage(failure))) return false;
    const reason = apiErrorMessage(failure, '');
    const isTold = isRefusal(failure) && reason !== '' && !/^HTTP/.test(reason);
    throw inOtherWords(
      failure,
      isTold ? `${patientLabel || rxId}: ${reason}` : 'Failed to dispatch result. Please try again.',
    );
  }
}

/** Finished results go back to whoever ordered them; what is critical is told at once. */
export function ResultsDispatchView({ onNavigate }: ScreenProps) {
  const [opened, setOpened] = useState('');
  const [sent, setSent] = useState<ReadonlyMap<string, Sent>>(new Map());
  const register = useRegister({
    name: 'results dispatch',
    filters: EVERYTHING,
    size: 25,
    ordered: true,
    load: async ({ page, limit, tab, period }, signal) => {
      const query = { page, limit, tab, timeRange: timeRangeOf(period) };
      const found = await labRequestsService.getDispatchQueue(query, signal);
      const names = await namesFor(found.rows);
      return { rows: found.rows.map(row => toDispatchRow(row, names)), total: found.total };
    },
    changes: ['lab-requests', 'lab-results'],
  });
  const overview = useLoaded({
    load: signal => labRequestsService.getDispatchOverview({}, signal),
    changes: ['lab-requests', 'lab-results'],
  });
  const prompt = usePrompt();
  const dispatch = useAction(
    async (wanted: readonly DispatchRow[]) => {
      const nobodys = wanted.filter(({ patientLabel }) => !patientLabel);
      const isSure =
        nobodys.length === 0 ||
        (await prompt.confirm({
          title: 'Dispatch a result of nobody?',
          message: `${nobodys.map(({ rxId }) => rxId).join(', ')}: nobody knows the patient. What was found reaches no record, and the ward may never hear of it. Find out whose it is first.`,
          confirmLabel: 'Dispatch anyway',
          cancelLabel: 'Keep it here',
          danger: true,
        }));
      const going = isSure ? wanted : wanted.filter(({ patientLabel }) => patientLabel);
      for (const row of going) {
        const isLocal = await send(row);
        setSent(before => new Map(before).set(row.id, { isLocal, at: Date.now() }));
      }
      return going.length;
    },
    {
      reload: [register, overview],
      done: count => ['', 'Result dispatched'][count] ?? `${count} results dispatched`,
    },
  );
  const report = useLoaded({
    choice: [opened],
    when: opened !== '',
    load: signal => labRequestsService.getReport(opened, {}, signal),
  });
  // Once the list is newer than what was done here, it knows better: the server may have refused.
  const rows = register.rows.map(row => {
    const here = sent.get(row.id);
    if (!here || here.at < register.loaded.loadedAt) return row;
    return { ...row, status: 'dispatched', _isLocal: here.isLocal };
  });
  const counts = overview.data ?? (overview.error ? null : undefined);
  const figure = (name: 'pendingDispatch' | 'dispatchedToday' | 'criticalValues' | 'awaitingVerification') =>
    counts ? counts[name] : counts;
  const { email = 0, print = 0, fhir = 0 } = counts?.dispatchMethods ?? {};

  return (
    <>
      <PageHeader title="Results dispatch">
        <Select
          aria-label="Period"
          w={160}
          allowDeselect={false}
          data={LAB_PERIODS}
          {...register.field('period')}
        />
      </PageHeader>
      <div className="lab-dispatch-figures">
        <StatTiles
          flat
          tiles={[
            {
              label: 'Pending dispatch',
              value: figure('pendingDispatch'),
              ...register.tile({ tab: 'pending' }),
            },
            {
              label: 'Dispatched today',
              value: figure('dispatchedToday'),
              detail:
                counts &&
                `${grouped(counts.dispatchedThisWeek)} this week · ${grouped(counts.dispatchedThisMonth)} this month · ${grouped(counts.dispatchedAllTime)} in all`,
              ...register.tile({ tab: 'dispatched' }),
            },
            { label: 'Critical values', value: figure('criticalValues'), color: 'critical' },
            { label: 'Awaiting verification', value: figure('awaitingVerification') },
            {
              label: 'Sent by',
              value: counts && grouped(fhir + email + print),
              detail:
                counts &&
                `${grouped(fhir)} health record · ${grouped(email)} e-mail · ${grouped(print)} print`,
            },
          ]}
        />
      </div>
      <ActionError of={dispatch} />
      <div className="lab-dispatch">
        <div>
          <Register
            of={{ ...register, rows }}
            label="Results to dispatch"
            columns={columns}
            people
            critical={isDangerous}
            first={isDangerous}
            onOpen={row => setOpened(row.id)}
            openLabel=""
            next={row =>
              isDispatched(row)
                ? undefined
                : {
                    label: dispatch.running?.[0].some(({ id }) => id === row.id)
                      ? 'Dispatching...'
                      : 'Dispatch Now',
                    disabled: dispatch.busy,
                    onClick: () => dispatch.run([row]),
                  }
            }
            actions={row => [
              { label: 'View Report', onClick: () => setOpened(row.id) },
              Boolean(row.patientId) && {
                label: 'Open patient',
                onClick: () => onNavigate('labPatientDetails', { request: row }),
              },
            ]}
            chosen={(chosen, unchoose) => {
              const ready = chosen.filter(row => !isDispatched(row));
              return (
                <Button
                  size="xs"
                  disabled={ready.length === 0}
                  loading={dispatch.busy}
                  onClick={async () => (await dispatch.run(ready)) && unchoose()}
                >
                  Dispatch {counted(ready.length, 'result')}
                </Button>
              );
            }}
            empty="No result waits to be sent"
            failed="The dispatch queue could not be loaded."
          >
            <ViewTabs label="Results" options={TABS} {...register.field('tab')} />
          </Register>
        </div>
        <div className="lab-dispatch-side">
          <CriticalValues />
          <CriticalResults />
        </div>
      </div>
      {opened && (
        <LabReportView
          report={report.data}
          instead={
            <Loaded from={report} failed="Could not load the report. Please try again.">
              {() => null}
            </Loaded>
          }
          onClose={() => setOpened('')}
        />
      )}
    </>
  );
}
