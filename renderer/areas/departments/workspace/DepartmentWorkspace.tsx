import { Alert, Button, Stack, Tabs, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { SPECIALTY_PANELS, SPECIALTY_REGISTERS } from '#areas/specialty/shared/clinicTables';
import { isOfflineError } from '#core/http/ApiError';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { Awaited } from '#ui/shell/screen';
import { EnrolmentRecord } from '../record/EnrolmentRecord';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { DepartmentAccess } from '../services/workspace/access';
import { DepartmentAccessManager } from '../shared/DepartmentAccessManager';
import { DepartmentPatientsTable } from '../shared/DepartmentPatientsTable';
import { DepartmentSettingsPanel } from '../shared/DepartmentSettingsPanel';
import { DepartmentStateNote } from '../shared/DepartmentStateNote';
import { type EnrolledPatient, EnrolmentPanel } from '../shared/EnrolmentPanel';
import { EnrolPatientPanel } from '../shared/EnrolPatientPanel';
import { DEPARTMENT_LIST_FILTERS, type DepartmentListFilters } from '../shared/listFilters';
import { type PatientList, usePatientList } from '../shared/usePatientList';
import {
  isSwitchedOff,
  mayDecideReferrals,
  mayEdit,
  mayEnrol,
  tabLabel,
  visibleTabs,
} from '../shared/workspaceRules';
import {
  DEPARTMENT_ACCESS_LABELS,
  DEPARTMENT_MODULE_STATES,
  ENROLMENT_RECORD_TABS,
  type RecordTab,
  takesNewPatients,
} from '../vocabulary';
import { DefaultersCard } from './DefaultersCard';
import { DepartmentFhirExport } from './DepartmentFhirExport';
import { DepartmentQueueAndCalendar } from './DepartmentQueueAndCalendar';
import { DepartmentRiskCard } from './DepartmentRiskCard';
import { IncomingReferralsCard } from './IncomingReferralsCard';
import { PeopleWithAccess } from './PeopleWithAccess';
import './workspace.css';

export type WorkspaceTab = RecordTab | 'queue' | 'people' | 'access';

export interface DepartmentWorkspaceProps {
  departmentId: string;
  user: StoredSessionUser;
  /** "← Departments" */
  onBack?: () => void;
  onOpenPatient?: (patient: EnrolledPatient) => void;
  /** A platform administrator looks into it and changes nothing. */
  support?: boolean;
  initialTab?: WorkspaceTab;
}

/** In which the members of one department work with its patients. */
export function DepartmentWorkspace(props: DepartmentWorkspaceProps) {
  const { departmentId, onBack } = props;
  const access = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.myAccess(departmentId, signal),
    changes: ['departments'],
  });
  // Asked for together with the rights: nearly everybody who opens a department sees its patients.
  const list = usePatientList({
    departmentId,
    when: !access.data || visibleTabs(access.data).length > 0,
  });
  const isAway = isOfflineError(access.error) && !access.data;
  return (
    <>
      {onBack && (
        <Button
          variant="subtle"
          size="compact-sm"
          mb="xs"
          leftSection={<IconArrowLeft size={14} />}
          onClick={async () => (await mayLeave()) && onBack()}
        >
          Departments
        </Button>
      )}
      <Loaded
        from={access}
        failed={
          isAway
            ? 'The department workspace needs a connection to the server.'
            : 'The department could not be opened.'
        }
      >
        {found => (
          <Workspace
            key={departmentId}
            {...props}
            access={found}
            list={list}
            onAccessChanged={access.reload}
          />
        )}
      </Loaded>
    </>
  );
}

interface WorkspaceProps extends DepartmentWorkspaceProps {
  access: DepartmentAccess;
  list: PatientList;
  onAccessChanged: () => Promise<void>;
}

/** The tabs that somebody has here, in their order. */
function tabsOf({ access, support }: WorkspaceProps) {
  const records = visibleTabs(access);
  const tabs: WorkspaceTab[] = [
    ...records,
    ...(records.length > 0 ? (['queue'] as const) : []),
    ...(support ? (['people'] as const) : []),
    ...(!support && access.canManageMembers ? (['access'] as const) : []),
  ];
  return { records, tabs };
}

type Panel = ReturnType<typeof useSidePanel<{ _id: string }>>;

/** Whoever comes back from the whole record of a patient finds them open here. */
function useKeptPatient(departmentId: string, { open, show }: Panel) {
  const [kept, setKept] = useKept(`department ${departmentId} patient`, '');
  const first = useRef<() => void>(() => kept && show({ _id: kept }));
  useEffect(() => {
    first.current();
    first.current = () => {};
  }, []);
  const openId = open?._id ?? '';
  useEffect(() => setKept(openId), [openId, setKept]);
}

const LABELS = { queue: 'Queue & calendar', people: 'People with access', access: '⚙ Access' };

function Workspace(props: WorkspaceProps) {
  const { departmentId, access, list, support = false } = props;
  const { records, tabs } = tabsOf(props);
  const [asked, setAsked] = useKept<WorkspaceTab | undefined>(
    `department ${departmentId} tab`,
    undefined,
    props.initialTab,
  );
  const tab = asked && tabs.includes(asked) ? asked : tabs[0];
  const panel = useSidePanel<{ _id: string }>(list);
  useKeptPatient(departmentId, panel);
  const go = async (next: WorkspaceTab) => {
    if (next !== tab && (await mayLeave())) setAsked(next);
  };
  const openFromQueue = (enrolmentId: string) => {
    panel.show({ _id: enrolmentId });
    void go(records.includes('followup') ? 'followup' : records[0]!);
  };
  const openEnrolled = (enrolmentId: string) => {
    panel.show({ _id: enrolmentId });
    if (records.includes('registration')) void go('registration');
  };
  const isRecord = ENROLMENT_RECORD_TABS.has(tab);
  const isManagerOnly = !support && access.canManageMembers && records.length === 0;
  return (
    <>
      <PageHeader
        title={
          <>
            {access.name} {access.state !== 'enabled' && <DEPARTMENT_MODULE_STATES.Badge of={access.state} />}
          </>
        }
        detail={
          <>
            Your access: {DEPARTMENT_ACCESS_LABELS.label(access.source)}
            {access.headOfDepartment && access.source !== 'head_of_department' && (
              <> · Head of department: {access.headOfDepartment}</>
            )}
          </>
        }
      >
        {access.export && !support && <DepartmentFhirExport departmentId={departmentId} />}
        {isRecord && !support && <EnrolButton {...props} onEnrolled={openEnrolled} />}
      </PageHeader>
      <Banners access={access} support={support} />
      {records.length > 0 && (
        <Figures
          departmentId={departmentId}
          list={list}
          support={support}
          onShowList={isRecord ? undefined : () => void go(records[0]!)}
        />
      )}
      {isManagerOnly && (
        <Alert color="blue" mb="md">
          Client records here are confidential: only the department's members see them. You can appoint
          Department Admins and manage members on the Access tab; add yourself as a member if you need to see
          clients (that is logged).
        </Alert>
      )}
      {tabs.length > 0 && (
        <Tabs
          className="de-tabs"
          value={tab}
          onChange={next => next && void go(next as WorkspaceTab)}
          keepMounted={false}
        >
          <Tabs.List>
            {tabs.map(each => (
              <Tabs.Tab key={each} value={each}>
                {ENROLMENT_RECORD_TABS.has(each) ? tabLabel(each, access.specialtyModule) : LABELS[each]}{' '}
                {ENROLMENT_RECORD_TABS.has(each) && access.tabs[each] === 'view' && (
                  <small className="de-tab-note">view</small>
                )}
              </Tabs.Tab>
            ))}
          </Tabs.List>
        </Tabs>
      )}
      {!tab && (
        <EmptyState title="You have no tabs in this department. Ask its Department Admin for access." />
      )}
      {tab === 'queue' && (
        <DepartmentQueueAndCalendar
          departmentId={departmentId}
          canSetHours={access.canAppointAdmins && !support}
          onOpenEnrolment={openFromQueue}
        />
      )}
      {tab === 'people' && <PeopleWithAccess departmentId={departmentId} />}
      {tab === 'access' && <Access {...props} />}
      {ENROLMENT_RECORD_TABS.has(tab) && <Records {...props} tab={tab} panel={panel} />}
    </>
  );
}

function Banners({ access, support }: { access: DepartmentAccess; support: boolean }) {
  const { state, facilityName } = access;
  return (
    <>
      {support && (
        <Alert color="blue" mb="sm">
          Platform Admin support view of {facilityName || 'this facility'}: read-only. Each opening and each
          patient you look at is recorded in the department's access log, which the facility can see.
        </Alert>
      )}
      <DepartmentStateNote state={state} />
    </>
  );
}

interface FiguresProps {
  departmentId: string;
  list: PatientList;
  support: boolean;
  /** Given where the open tab has no list. */
  onShowList?: () => void;
}

/** The figures; those that the list can be filtered by do so. */
function Figures({ departmentId, list, support, onShowList }: FiguresProps) {
  const summary = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.summary(departmentId, undefined, signal),
    changes: ['enrolments'],
  });
  const forms = useLoaded({
    choice: [departmentId],
    when: !support,
    load: signal => departmentWorkspaceService.missingForms(departmentId, signal),
    changes: ['custom-form-entries'],
  });
  const { data } = summary;
  const figure = (value: number | undefined) => (data ? (value ?? null) : summary.error ? null : undefined);
  // The list shows whom the figure counts, whatever was chosen before.
  const filter = (asked: Partial<DepartmentListFilters>) => {
    const wanted = { ...DEPARTMENT_LIST_FILTERS, ...asked };
    const pressed =
      !onShowList &&
      !list.search &&
      Object.entries(wanted).every(
        ([name, value]) => list.filters[name as keyof DepartmentListFilters] === value,
      );
    const onClick = () => {
      list.setFilters(pressed ? DEPARTMENT_LIST_FILTERS : wanted);
      list.setSearch('');
      onShowList?.();
    };
    return { pressed, onClick };
  };
  const missing = forms.data?.enrolments ? forms.data.withMissing : undefined;
  const tiles: StatTile[] = [
    { label: 'Active patients', value: figure(data?.activePatients), ...filter({}) },
    {
      label: 'New (30 days)',
      value: figure(data?.newThisPeriod),
      ...filter({ status: 'all', periodDays: '30' }),
    },
    {
      label: 'Follow-ups due today',
      value: figure(data?.followUpsDueToday),
      ...filter({ followUp: 'due' }),
    },
    {
      label: 'Overdue follow-ups',
      value: figure(data?.followUpsOverdue),
      color: data?.followUpsOverdue ? 'critical' : undefined,
      ...filter({ followUp: 'overdue' }),
    },
    {
      label: 'High-risk',
      value: figure(data?.highRisk),
      color: data?.criticalRisk ? 'critical' : data?.highRisk ? 'urgent' : undefined,
      ...filter({ risk: 'high,critical' }),
    },
    {
      label: 'Treatments pending',
      value: figure(data?.treatmentsPending),
      ...filter({ treatment: 'pending' }),
    },
  ];
  if (missing !== undefined)
    tiles.push({ label: 'Missing forms', value: missing, color: missing > 0 ? 'warning' : undefined });
  return (
    <>
      <StatTiles flat tiles={tiles} />
      {Boolean(summary.error) && !data && (
        <Text size="sm" mb="md" role="status">
          The figures could not be loaded.{' '}
          <Button size="compact-xs" variant="subtle" onClick={() => void summary.reload()}>
            Try again
          </Button>
        </Text>
      )}
    </>
  );
}

interface EnrolButtonProps extends WorkspaceProps {
  onEnrolled: (enrolmentId: string) => void;
}

function EnrolButton({ departmentId, access, onEnrolled }: EnrolButtonProps) {
  const [isOpen, setIsOpen] = useState(false);
  if (!mayEnrol(access)) return null;
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>+ Enrol a patient</Button>
      {isOpen && (
        <EnrolPatientPanel
          departmentId={departmentId}
          departmentName={access.name}
          onClose={() => setIsOpen(false)}
          onEnrolled={({ _id }) => _id && onEnrolled(_id)}
        />
      )}
    </>
  );
}

function Access({ departmentId, access, user, onAccessChanged }: WorkspaceProps) {
  return (
    <Stack gap="md">
      <DepartmentAccessManager
        departmentId={departmentId}
        departmentName={access.name}
        canAppointAdmins={access.canAppointAdmins}
        userId={user.id}
        onChanged={() => void onAccessChanged()}
      />
      <DepartmentSettingsPanel departmentId={departmentId} specialtyModule={access.specialtyModule} />
    </Stack>
  );
}

interface RecordsProps extends WorkspaceProps {
  tab: RecordTab;
  panel: Panel;
}

/** The list of patients, and beside it the part of the open one's record that the tab stands for. */
function Records(props: RecordsProps) {
  const { departmentId, access, user, support = false, tab, list, panel, onOpenPatient } = props;
  const { open, show, close } = panel;
  const canEdit = mayEdit(access, tab) && !support;
  const select = (id: string) => show({ _id: id });
  const Register = SPECIALTY_REGISTERS[access.specialtyModule];
  // Forms are asked of one's own facility, which is another in the support view.
  const hasOnlyForms = support && tab === 'specialty' && !SPECIALTY_PANELS[access.specialtyModule];
  return (
    <WithSidePanel
      wide
      panel={
        open && (
          <EnrolmentPanel
            key={open._id}
            departmentId={departmentId}
            enrolmentId={open._id}
            tab={tab}
            support={support}
            onClose={close}
            onOpenPatient={onOpenPatient}
          >
            {(enrolment, reload) =>
              hasOnlyForms ? (
                <Text size="sm" c="dimmed" p="md">
                  The department's intake forms are not shown here.
                </Text>
              ) : (
                <EnrolmentRecord
                  key={tab}
                  tab={tab}
                  departmentId={departmentId}
                  enrolment={enrolment}
                  canEdit={canEdit}
                  user={user}
                  specialtyModule={access.specialtyModule}
                  onChanged={reload}
                />
              )
            }
          </EnrolmentPanel>
        )
      }
    >
      <Stack gap="md">
        {!open && tab === 'risk' && (
          <DepartmentRiskCard
            departmentId={departmentId}
            chosen={list.filters.risk}
            onChoose={risk => list.setFilters({ risk, status: 'active' })}
          />
        )}
        {!open && tab === 'followup' && (
          <>
            <IncomingReferralsCard
              departmentId={departmentId}
              departmentName={access.name}
              canDecide={mayDecideReferrals(access) && !isSwitchedOff(access.state) && !support}
              canAccept={takesNewPatients(access.state)}
              canOpenForms={!support}
              onOpenEnrolment={select}
            />
            <DefaultersCard departmentId={departmentId} onSelect={({ id }) => select(id)} />
          </>
        )}
        {!open && tab === 'specialty' && Register && (
          <Awaited fallback={<SkeletonRows />}>
            <Register
              departmentId={departmentId}
              onSelect={({ id }) => id && select(id)}
              canExport={access.export && !support}
              user={user}
            />
          </Awaited>
        )}
        <DepartmentPatientsTable of={list} onSelect={row => select(row._id)} openId={open?._id} />
      </Stack>
    </WithSidePanel>
  );
}
