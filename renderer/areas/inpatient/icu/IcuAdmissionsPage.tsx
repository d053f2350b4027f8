import { Alert, Button, Text } from '@mantine/core';
import { type ReactNode, useMemo, useState } from 'react';
import { formatUsShortDateTime } from '#core/display/dates';
import { asText, idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { normalizeUserRoles } from '#core/kit/roles';
import { isLocalId } from '#core/offline/localIds';
import { Tag } from '#ui/badges/Tag';
import { Findings } from '#ui/clinical/Findings';
import { Below } from '#ui/data/Below';
import { LiveSign } from '#ui/data/LiveSign';
import { Loaded } from '#ui/data/Loaded';
import { useMinute } from '#ui/data/useMinute';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { ChosenBar } from '#ui/table/ChosenBar';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { IcuAdmission } from '../services/icuAdmissionsService';
import { AttendingDoctorDialog } from './AttendingDoctorDialog';
import { IcuDischargeDialog } from './IcuDischargeDialog';
import { IcuVitalsChartDialog } from './IcuVitalsChartDialog';
import { IcuVitalsEntryDialog } from './IcuVitalsEntryDialog';
import type { IcuScope } from './loadStays';
import { shiftText } from './nextShift';
import { agoText, bedOfStay, criticalText, icuPerson, isCritical, wardOfStay } from './stayFacts';
import { isUnsentStay } from './unsentStays';
import { useIcuAdmissions } from './useIcuAdmissions';
import './icu.css';

const SCOPES: { value: IcuScope; label: string; hint: string }[] = [
  { value: 'mine', label: 'My Patients', hint: 'Patients in the beds you have been given this shift' },
  { value: 'unit', label: 'Unit Board', hint: 'Every patient in the ICU / HDU units you cover' },
];

const WRAPS = { whiteSpace: 'normal' } as const;

const TwoLines = ({ first, second, most }: { first: ReactNode; second: ReactNode; most?: number }) => (
  <span className="icu-lines">
    {first}
    <Text span display="block" size="xs" c="gray.7" miw={most} style={most ? WRAPS : undefined}>
      {second}
    </Text>
  </span>
);

/** A reading grows old while the list stays open. */
const Ago = ({ at }: { at: string }) => <b>{agoText(at, useMinute().getTime())}</b>;

const columns: Column<IcuAdmission>[] = [
  patientColumn(icuPerson, { mark: stay => <SyncPendingBadge item={stay} showText={false} /> }),
  {
    id: 'alert',
    title: 'Alert',
    value: stay => (isCritical(stay) ? 'Critical' : ''),
    cell: stay =>
      isCritical(stay) ? (
        <TwoLines
          first={<Tag color="critical">Critical</Tag>}
          second={
            <span className="icu-findings">
              <Findings of={criticalText(stay).split(', ')} between="," />
            </span>
          }
          most={168}
        />
      ) : (
        '—'
      ),
  },
  {
    id: 'bed',
    title: 'Bed / Ward',
    value: stay => `${bedOfStay(stay)} / ${wardOfStay(stay)}`,
    cell: stay => <TwoLines first={bedOfStay(stay)} second={wardOfStay(stay)} most={110} />,
  },
  {
    id: 'admitted',
    title: 'Admitted',
    value: stay => stay.admittedAt,
    cell: stay => {
      const [day = '', time = ''] = formatUsShortDateTime(stay.admittedAt).split(', ');
      return <TwoLines first={day} second={time} />;
    },
  },
  {
    id: 'diagnosis',
    title: 'Diagnosis',
    value: stay => stay.diagnosis || '—',
    cell: stay => (
      <Text size="sm" lineClamp={3} miw={118} style={{ whiteSpace: 'normal' }}>
        {stay.diagnosis || '—'}
      </Text>
    ),
  },
  {
    id: 'vitals',
    title: 'Last vitals',
    value: stay => asText(stay.latestVitals?.recordedAt),
    cell: stay => {
      const { recordedAt: at, _isLocal: waits, takenIn } = stay.latestVitals ?? {};
      if (!at) return 'None recorded';
      return (
        <TwoLines
          first={<Ago at={at} />}
          second={
            waits
              ? `Not sent · ${formatTime(at)}`
              : [formatUsShortDateTime(at), takenIn].filter(Boolean).join(' · ')
          }
        />
      );
    },
  },
];

const MAY_DISCHARGE = ['doctor', 'admin', 'super admin'];
const MAY_RECORD = [...MAY_DISCHARGE, 'nurse', 'head nurse'];

type Opened =
  { what: 'entry'; stays: IcuAdmission[] } | { what: 'chart' | 'discharge' | 'doctor'; stay: IcuAdmission };

interface IcuAdmissionsPageProps extends ScreenProps {
  /** Stands in another screen, from which no way leads to other views. */
  isPart?: boolean;
}

/** Who lies in intensive and high-dependency care, with what was measured last. */
export function IcuAdmissionsPage({ user, onNavigate, onLogout, isPart = false }: IcuAdmissionsPageProps) {
  const icu = useIcuAdmissions(user);
  const [opened, open] = useState<Opened>();
  const [chosen, choose] = useState<ReadonlySet<string>>(new Set());
  const roles = useMemo(() => normalizeUserRoles(user), [user]);
  const mayDischarge = roles.some(role => MAY_DISCHARGE.includes(role));
  const mayRecord = roles.some(role => MAY_RECORD.includes(role));
  const { scope, stays, alerts } = icu;
  const coverage = icu.coverage.data;
  const isUncovered = coverage?.scope === 'none';
  const close = () => open(undefined);
  const chosenStays = (stays.data ?? []).filter(stay => chosen.has(idOf(stay)));
  const chooseSent = (keys: ReadonlySet<string>) => choose(new Set([...keys].filter(key => !isLocalId(key))));
  return (
    <AdminDashboardShell
      user={user}
      activePage="icuAdmissions"
      breadcrumbItems={['ICU / HDU Admissions']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader
        title="ICU / HDU Admissions"
        detail={
          <>
            Active critical-care admissions{' '}
            <LiveSign
              of={alerts}
              live="Live alerts connected"
              deaf="No live alerts: the list is looked at every 30 seconds"
            />
          </>
        }
      >
        {!isPart && (
          <>
            <Button variant="default" onClick={() => onNavigate('newbornUnit')}>
              Newborn unit
            </Button>
            <Button variant="default" onClick={() => onNavigate('icuRounds', { scope })}>
              Rounds
            </Button>
          </>
        )}
      </PageHeader>
      {!alerts.isLive && alerts.status !== 'connecting' && (
        <Alert color="warning" mb="md" role="alert" className="icu-late">
          Critical alerts do not arrive here at once. This page looks for them every 30 seconds while there is
          a connection to the server: watch the monitors.
        </Alert>
      )}
      {isUncovered && (
        <Alert color="info" mb="md">
          {coverage.reason}
          {icu.nextShift && (
            <>
              {' '}
              Your next ICU / HDU shift: <b>{shiftText(icu.nextShift)}</b>. Clock in under My Shifts.
            </>
          )}
        </Alert>
      )}
      <Below of={[icu.coverage]}>
        <PageCard flush>
          <Toolbar
            right={
              !isUncovered &&
              Boolean(coverage?.units?.length) && (
                <Text size="sm" c="gray.7">
                  Covering {coverage?.units?.map(({ name }) => name).join(', ')}
                </Text>
              )
            }
          >
            <ViewTabs label="Admission scope" value={scope} onChange={icu.pick} options={SCOPES} />
          </Toolbar>
          {icu.isWidened && (
            <Text size="sm" px="md" py="xs" role="status">
              No patients are assigned to you yet, so this is everyone in the unit. A patient becomes yours
              when you are given their bed under Ward Staffing.
            </Text>
          )}
          <Loaded
            from={stays}
            failed="Failed to load active ICU admissions."
            empty={<NoStays scope={scope} isUncovered={isUncovered} />}
          >
            {rows => (
              <DataTable
                label="ICU and HDU admissions"
                people
                rows={rows}
                columns={columns}
                critical={isCritical}
                first={isCritical}
                selected={chosen}
                onSelect={mayRecord ? chooseSent : undefined}
                openLabel=""
                onOpen={stay => !isUnsentStay(stay) && open({ what: 'chart', stay })}
                next={stay =>
                  mayRecord && !isUnsentStay(stay)
                    ? { label: 'Record Vitals', onClick: () => open({ what: 'entry', stays: [stay] }) }
                    : undefined
                }
                actions={stay => [
                  !isUnsentStay(stay) && {
                    label: 'View Vitals',
                    onClick: () => open({ what: 'chart', stay }),
                  },
                  !isPart && {
                    label: 'Patient record',
                    onClick: () => onNavigate('patientDetails', icuPerson(stay)),
                  },
                  mayDischarge &&
                    !isUnsentStay(stay) && {
                      label: 'Change attending doctor',
                      onClick: () => open({ what: 'doctor', stay }),
                    },
                  mayDischarge &&
                    !isUnsentStay(stay) && {
                      label: 'Discharge',
                      danger: true,
                      onClick: () => open({ what: 'discharge', stay }),
                    },
                ]}
              />
            )}
          </Loaded>
          <ChosenBar count={chosenStays.length} onClear={() => choose(new Set())}>
            <Button size="xs" onClick={() => open({ what: 'entry', stays: chosenStays })}>
              Record Vitals
            </Button>
          </ChosenBar>
        </PageCard>
      </Below>
      {opened?.what === 'entry' && (
        <IcuVitalsEntryDialog
          admissions={opened.stays}
          onSuccess={icu.reload}
          onClose={() => {
            choose(new Set());
            close();
          }}
        />
      )}
      {opened?.what === 'chart' && (
        <IcuVitalsChartDialog admission={opened.stay} onChanged={icu.reload} onClose={close} />
      )}
      {opened?.what === 'doctor' && (
        <AttendingDoctorDialog stay={opened.stay} onSaved={icu.reload} onClose={close} />
      )}
      {opened?.what === 'discharge' && (
        <IcuDischargeDialog admission={opened.stay} onSuccess={icu.reload} onClose={close} />
      )}
    </AdminDashboardShell>
  );
}

const EMPTY_TEXTS: Record<IcuScope, string> = {
  mine: 'No patients are assigned to you. A patient becomes yours when you are given their bed under Ward Staffing. Unit Board shows the whole unit.',
  unit: 'There are no patients currently admitted to the ICU or HDU units you cover.',
};

const NoStays = ({ scope, isUncovered }: { scope: IcuScope; isUncovered: boolean }) => (
  <EmptyState
    size="small"
    title={isUncovered ? 'No ICU/HDU Unit Assigned' : 'No Active ICU/HDU Admissions'}
    description={
      isUncovered
        ? 'ICU and HDU patients show here on the days you are on one of those units.'
        : EMPTY_TEXTS[scope]
    }
  />
);
