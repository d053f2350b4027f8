/*
 * Lists the departments somebody works in, opens one of them, and lets them ask for access to
 * others. A single load of the user's departments feeds the cards, the request rows and the
 * dashboard button. Which department is shown follows from the local choice, the stored target and
 * whether there is only one to choose from. With `onOpen` given, the caller takes over opening,
 * and neither the stored target nor the built-in workspace is used. Coming back clears the stored
 * target and loads the list again.
 */
import { Button, Group, Paper, SimpleGrid, Text, TextInput, Title, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { FacilityRequestCards } from '#areas/facility/shared/FacilityRequestCards';
import { canSeeFacilityRequests } from '#core/access/facilityRequests';
import { describePolicyError } from '#core/access/policyServices';
import { isOfflineError } from '#core/http/ApiError';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { InlineForm } from '#ui/record/InlineForm';
import { useWayBack } from '#ui/shell/wayBack';
import {
  departmentTargetStore,
  isDesktopDashboardAvailable,
  openDepartmentDashboard,
} from '../services/departmentDashboard';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { MyDepartment } from '../services/workspace/access';
import { DEPARTMENT_ACCESS_LABELS, DEPARTMENT_MODULE_STATES, ENROLMENT_RECORD_TABS } from '../vocabulary';
import { DepartmentWorkspace, type WorkspaceTab } from '../workspace/DepartmentWorkspace';
import type { EnrolledPatient } from './EnrolmentPanel';
import { visibleTabs } from './workspaceRules';

/** Where somebody works, kept up to date while a screen is open. */
export const useMyDepartments = () =>
  useLoaded({
    load: signal => departmentWorkspaceService.myDepartments(signal),
    changes: ['departments', 'enrolments'],
  });
/**
 * Follows whatever the hook returns, so a component can be handed the loaded list instead of
 * loading its own.
 */
export type MyDepartments = ReturnType<typeof useMyDepartments>;

interface DepartmentDashboardButtonProps {
  /** The dashboard to come back to. */
  from?: string;
  /**
   * While this has no data nobody counts as managing, and the button stays away.
   */
  of: MyDepartments;
  departmentId?: string;
}

/** Leads those who run a department to the dashboard of departments. */
export function DepartmentDashboardButton({ from, of, departmentId }: DepartmentDashboardButtonProps) {
  // One managed department among all of them is enough, even if it is not the one given as
  // `departmentId`.
  const manages = of.data?.departments.some(({ access }) => access.canManageMembers);
  if (!from || !manages || !isDesktopDashboardAvailable()) return null;
  return (
    <Button variant="default" onClick={() => openDepartmentDashboard(from, departmentId)}>
      Open Department dashboard
    </Button>
  );
}

interface SwitchBarProps {
  user: StoredSessionUser;
  /**
   * Goes before the stored target when both exist.
   */
  initialDepartmentId?: string;
  /** The dashboard to come back to from that of departments. */
  dashboardRole?: string;
  /** Opens a department elsewhere; else its workspace opens here. */
  onOpen?: (departmentId: string) => void;
  onOpenPatient?: (patient: EnrolledPatient) => void;
  emptyHint?: string;
  /** Under cards of one's own departments: only what there is besides. */
  extrasOnly?: boolean;
}

const NONE = "You aren't a member of any department yet. Ask for access below.";

/** Somebody's department workspaces, and the way into others. */
export function DepartmentWorkspaceSwitchBar(props: SwitchBarProps) {
  const { user, onOpen, dashboardRole, extrasOnly = false, emptyHint = NONE } = props;
  const mine = useMyDepartments();
  // Taken in the state's initialiser, so the store is asked on mount and not at every render; the
  // tab then stays the same for as long as this is mounted.
  const [tab] = useState(() => (onOpen ? undefined : (departmentTargetStore.takeTab() as WorkspaceTab)));
  // "" is the list, whoever has come back to it must not be thrown out again.
  const [current, setCurrent] = useState<string | undefined>(
    props.initialDepartmentId ?? (onOpen || extrasOnly ? undefined : departmentTargetStore.read()),
  );
  // Both lists are empty until the answer is there, so nothing below has to handle missing data.
  const { departments = [], requestable = [] } = mine.data ?? {};
  // Whoever has exactly one department skips the list and lands in it.
  const only = !onOpen && !extrasOnly && departments.length === 1 ? departments[0]?._id : undefined;
  // `??` passes over undefined but keeps the empty string. With one department `d1`, an untouched
  // choice gives `d1`, while an empty one after coming back gives the list; `||` would send that
  // user straight into `d1` again.
  const shown = onOpen ? undefined : (current ?? only);
  // The target is stored as well as set here, so a later mount can find the same department.
  const open = (departmentId: string) => {
    if (onOpen) return onOpen(departmentId);
    departmentTargetStore.set(departmentId);
    setCurrent(departmentId);
  };
  // The stored target has to be cleared too, or the next mount would open the department that was
  // just left.
  const back = () => {
    departmentTargetStore.clear();
    setCurrent('');
    void mine.reload();
  };
  // Tells whether the list is worth going back to. One department and nothing to request gives
  // false, one department and one to request gives true. Before the answer is there it counts as
  // true, so the way back is not missing meanwhile.
  const hasMore = !mine.data || departments.length > 1 || requestable.length > 0;
  // Going back waits for mayLeave and happens only if that agrees. The hook stands above the early
  // return because hooks must run in the same order at each render; undefined means there is no
  // way back to offer.
  useWayBack(shown && hasMore ? async () => (await mayLeave()) && back() : undefined);
  if (shown)
    return (
      <>
        <Group justify="flex-end">
          <DepartmentDashboardButton from={dashboardRole} of={mine} departmentId={shown} />
        </Group>
        <DepartmentWorkspace
          departmentId={shown}
          user={user}
          initialTab={tab}
          onOpenPatient={props.onOpenPatient}
          onBack={hasMore ? back : undefined}
        />
      </>
    );
  // Prepared here because its place varies: below the facility request cards where those are
  // shown, otherwise by itself.
  const others = requestable.length > 0 && (
    <PageCard title="Other departments" count={requestable.length} flush>
      <Rows label="Other departments" rows={requestable} pageSize={8}>
        {each => (
          <OtherDepartment
            key={each._id}
            department={each}
            onOpen={() => open(each._id)}
            reload={mine.reload}
          />
        )}
      </Rows>
    </PageCard>
  );
  // `extrasOnly` drops the heading and the user's own cards but keeps the requests. A failed load
  // is worded differently when the cause is a lost connection.
  return (
    <>
      {!extrasOnly && (
        <PageHeader title="Departments">
          <DepartmentDashboardButton from={dashboardRole} of={mine} />
        </PageHeader>
      )}
      {!extrasOnly && (
        <Loaded
          from={mine}
          failed={
            isOfflineError(mine.error)
              ? 'Department workspaces need a connection to the server.'
              : 'Your departments could not be loaded.'
          }
        >
          {() => (
            <>
              <Title order={3} mb="sm">
                Your department workspaces
              </Title>
              {departments.length === 0 && (
                <Text c="dimmed" mb="md">
                  {emptyHint}
                </Text>
              )}
              <SimpleGrid cols={{ base: 1, sm: 2, lg: 3 }} mb="lg">
                {departments.map(each => (
                  <WorkspaceCard key={each._id} department={each} onOpen={() => open(each._id)} />
                ))}
              </SimpleGrid>
            </>
          )}
        </Loaded>
      )}
      {/* Something can be reported without a connection too, while nobody knows the departments. */}
      {(mine.data || mine.error) && canSeeFacilityRequests() ? (
        <div style={{ marginBlock: 16 }}>
          <FacilityRequestCards
            departments={departments.map(({ name }) => name)}
            others={requestable.map(({ name }) => name)}
            below={others}
          />
        </div>
      ) : (
        others
      )}
    </>
  );
}

function WorkspaceCard({ department, onOpen }: { department: MyDepartment; onOpen: () => void }) {
  const { name, state, access } = department;
  const tabs = visibleTabs(access);
  // Compares only the counts, which holds as long as visibleTabs returns tabs from that same list
  // without repeats. Fewer tabs are named one by one.
  const words =
    tabs.length === ENROLMENT_RECORD_TABS.codes.length
      ? 'All tabs'
      : tabs.map(tab => ENROLMENT_RECORD_TABS.label(tab)).join(' · ');
  // The whole card is the button. A state gets a badge only if there is one and it is not
  // `enabled`, so the ordinary case stays plain.
  return (
    <UnstyledButton onClick={onOpen}>
      <Paper withBorder radius="lg" p="md" h="100%">
        <b>{name}</b> {state && state !== 'enabled' && <DEPARTMENT_MODULE_STATES.Badge of={state} />}
        <Text size="sm">{DEPARTMENT_ACCESS_LABELS.label(access.source)}</Text>
        <Text size="sm" c="dimmed">
          {words}
        </Text>
      </Paper>
    </UnstyledButton>
  );
}

interface OtherDepartmentProps {
  department: MyDepartment;
  onOpen: () => void;
  reload: () => Promise<void>;
}

/**
 * The message in the check names the same number, so the two have to change together.
 */
const SHORTEST = 5;

function OtherDepartment({ department, onOpen, reload }: OtherDepartmentProps) {
  const { _id, name, access, pendingRequestId } = department;
  const [asking, setAsking] = useState(false);
  const draft = useDraft({
    first: { reason: '' },
    // Spaces at the ends do not count: "  ward " has four letters left and is refused, while
    // "cover" has five and passes. The text is sent trimmed in the same way.
    check: ({ reason }) =>
      reason.trim().length < SHORTEST
        ? { reason: 'Please say why you need access (at least 5 characters).' }
        : {},
    save: ({ reason }) => departmentWorkspaceService.requestAccess(_id, reason.trim()),
    done: `Request sent to the ${name} Department Admin.`,
    reload: { reload },
    // Closes the form and brings the buttons back. Once the reloaded department carries a
    // `pendingRequestId`, the row says so instead of offering another request.
    onDone: () => setAsking(false),
    onFailed: describePolicyError,
  });
  // Both buttons give way to the form while a reason is being typed. Somebody with `admin_view`
  // may look inside and still ask for access, so the two buttons can stand together.
  return (
    <Row
      title={name}
      detail={
        asking && (
          <div style={{ marginTop: 8 }}>
            <InlineForm draft={draft} submit="Send" onClose={() => setAsking(false)}>
              <TextInput
                aria-label={`Why do you need access to ${name}?`}
                placeholder="Why do you need access?"
                mb="xs"
                {...draft.field('reason')}
                autoFocus
              />
            </InlineForm>
          </div>
        )
      }
    >
      {!asking && (
        <Group gap="xs">
          {access.source === 'admin_view' && (
            <Button size="xs" variant="default" aria-label={`View ${name}`} onClick={onOpen}>
              View
            </Button>
          )}
          {pendingRequestId ? (
            <Text size="sm" c="dimmed">
              Request pending
            </Text>
          ) : (
            <Button
              size="xs"
              variant="subtle"
              aria-label={`Request access to ${name}`}
              onClick={() => setAsking(true)}
            >
              Request access
            </Button>
          )}
        </Group>
      )}
    </Row>
  );
}
