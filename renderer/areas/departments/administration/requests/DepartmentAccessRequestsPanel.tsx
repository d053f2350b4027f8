/*
 * Lists who has asked to join which department and lets the user approve or reject the pending
 * requests. The full list is loaded once and narrowed on screen by tab and search. Approving takes
 * the access level picked in the row, spells out in a confirmation what it brings, and then calls
 * the service. Rejecting goes through a dialog with an optional reason. Both reload the list and
 * inform the parent through onChanged.
 */
import { Button, Group, Select, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { describePolicyError } from '#core/access/policyServices';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { Rows } from '#ui/page/Rows';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { presetOf } from '../../services/memberRoles';
import type { DepartmentAccessRequest } from '../../services/workspace/people';
import { requesterName as nameOf, PRESETS } from '../../shared/AccessRequestRow';
import { DEPARTMENT_MEMBER_ROLES, ENROLMENT_RECORD_TABS, TAB_ACCESS_LEVELS } from '../../vocabulary';
import { requestAge } from './requestAge';

interface DepartmentAccessRequestsPanelProps {
  onChanged?: () => void;
}

/**
 * Besides labels and badges, this decides which statuses are known at all: statusOf checks against
 * it, so a new status has to be added here to be shown as itself.
 */
export const ACCESS_REQUEST_STATUS_STYLES = vocabulary({
  pending: ['Pending'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  expired: ['Expired', 'neutral'],
  withdrawn: ['Withdrawn', 'neutral'],
});
/**
 * A status outside the vocabulary is treated as pending: such a request appears under Pending and
 * offers the buttons to decide it.
 */
const statusOf = ({ status }: DepartmentAccessRequest) =>
  ACCESS_REQUEST_STATUS_STYLES.has(status) ? status : 'pending';

/**
 * The order is that of the tabs on screen. The word "all" is no status, so the filter and the
 * label each handle it separately.
 */
const ACCESS_REQUEST_TABS = ['pending', 'approved', 'rejected', 'all'] as const;
type RequestTab = (typeof ACCESS_REQUEST_TABS)[number];

/** What somebody will see and change with a level; without one, what their role usually brings. */
function accessText(preset: string, roles: string): string {
  // An empty preset falls through to the one derived from the roles. Either must be a key of
  // DEPARTMENT_MEMBER_ROLES, since the assertion only silences the type check and a missing entry
  // would throw here.
  const { label, access } = DEPARTMENT_MEMBER_ROLES[preset || presetOf(roles)]!;
  const parts = ENROLMENT_RECORD_TABS.options.map(
    each => `${each.label}: ${TAB_ACCESS_LEVELS.label(access[each.value]).toLowerCase()}`,
  );
  // When access.export is not set, its part is falsy and drops out. Two tabs called Notes and
  // Orders, with levels "View" and "None" and export allowed, would read "Notes: view, Orders:
  // none, may export".
  const all = [...parts, access.export && 'may export'].filter(Boolean).join(', ');
  return `${preset ? 'They get' : 'By their role they usually get'} “${label}”. ${all}.`;
}

/** Who wants to work in which department: let in, or told why not. */
export function DepartmentAccessRequestsPanel({ onChanged }: DepartmentAccessRequestsPanelProps) {
  const prompt = usePrompt();
  const [tab, setTab] = useState<RequestTab>('pending');
  const [search, setSearch] = useState('');
  // Picked levels by request id, so rows do not influence each other. A missing entry and an empty
  // string both mean the default for the role.
  const [levels, setLevels] = useState<Readonly<Record<string, string>>>({});
  // The request being rejected; the reason dialog is open exactly while this is set.
  const [refusing, setRefusing] = useState<DepartmentAccessRequest>();
  // The load takes no tab or search, so switching between them asks the server for nothing.
  const loaded = useLoaded({
    load: signal => departmentWorkspaceService.facilityAccessRequests(signal),
    changes: ['enrolments'],
  });
  // An empty preset is sent as undefined, which leaves the level out instead of passing an empty
  // name. The built-in done message is off because askFirst reports success itself, with the names
  // of the person and the department.
  const approve = useAction(
    ({ departmentId, _id }: DepartmentAccessRequest, preset: string) =>
      departmentWorkspaceService.approveRequest(departmentId, _id, preset || undefined),
    {
      reload: loaded,
      done: false,
      onDone: () => onChanged?.(),
      onFailed: error => Toast.error(describePolicyError(error)),
    },
  );

  // Takes the level from the row at the moment of the click, so the text to confirm and the call
  // that follows use the same preset. Without consent nothing is sent, and the success message
  // appears only if the run gives a truthy result; failures are reported by onFailed.
  const askFirst = async (request: DepartmentAccessRequest) => {
    const { departmentName, confidential, roles } = request;
    const requesterName = nameOf(request);
    const preset = levels[request._id] ?? '';
    const agreed = await prompt.confirm({
      title: `Let ${requesterName} into ${departmentName}?`,
      message: (
        <>
          {confidential && (
            <Text c="critical" fw={600} mb="xs">
              {departmentName} is confidential: they will see who is treated there.
            </Text>
          )}
          {accessText(preset, roles)}
        </>
      ),
      confirmLabel: 'Approve',
    });
    if (agreed && (await approve.run(request, preset)))
      Toast.success(`${requesterName} can now use ${departmentName}.`);
  };

  return (
    <PageCard flush>
      <Toolbar>
        <ViewTabs
          label="Status"
          value={tab}
          onChange={setTab}
          options={ACCESS_REQUEST_TABS.map(value => ({
            value,
            label: value === 'all' ? 'All' : ACCESS_REQUEST_STATUS_STYLES.label(value),
            count: loaded.data && (loaded.data.counts[value] || null),
          }))}
        />
        <SearchBox
          value={search}
          onChange={setSearch}
          placeholder="Search by name, department, role or reason…"
          width={340}
        />
      </Toolbar>
      <Loaded from={loaded} failed="The access requests could not be loaded.">
        {({ requests }) => {
          // A request must match both the tab and the search. Joining the fields into one string
          // lets a single search cover them all, and a missing field simply adds nothing. The
          // numbers on the tabs come from the loaded counts and do not shrink with the search; a
          // zero is turned into null there, while undefined means not loaded yet.
          const shown = requests.filter(
            each =>
              (tab === 'all' || statusOf(each) === tab) &&
              holdsTyped(
                [nameOf(each), each.email, each.departmentName, each.roles, each.reason].join(' '),
                search,
              ),
          );
          // A search of nothing but spaces does not count as one, so the user is then told about
          // the empty tab and not about a failed match.
          if (shown.length === 0) return <Nothing tab={tab} isSearching={search.trim() !== ''} />;
          return (
            <Rows label="Access requests" rows={shown} pageSize={25}>
              {request => (
                <Request key={request._id} request={request}>
                  <Select
                    aria-label={`Access level of ${nameOf(request)}`}
                    placeholder="Default for their role"
                    data={PRESETS}
                    value={levels[request._id] || null}
                    onChange={level => setLevels({ ...levels, [request._id]: level ?? '' })}
                    disabled={approve.busy}
                    clearable
                    size="xs"
                    w={180}
                  />
                  <Button
                    variant="default"
                    size="xs"
                    disabled={approve.busy}
                    onClick={() => setRefusing(request)}
                  >
                    Reject…
                  </Button>
                  <Button
                    size="xs"
                    loading={approve.running?.[0]._id === request._id}
                    disabled={approve.busy}
                    onClick={() => askFirst(request)}
                  >
                    Approve
                  </Button>
                </Request>
              )}
            </Rows>
          );
        }}
      </Loaded>
      {refusing && (
        <ReasonDialog
          title={`Reject the request of ${nameOf(refusing)}`}
          sub={refusing.departmentName}
          label="Reason to send them (optional)"
          required={false}
          confirmLabel="Reject"
          danger
          onConfirm={note =>
            departmentWorkspaceService.rejectRequest(refusing.departmentId, refusing._id, note || undefined)
          }
          reload={loaded}
          done="Request rejected."
          onClose={() => {
            // Clearing this removes the dialog. The parent is informed on closing, so onChanged
            // alone does not say that something was rejected.
            setRefusing(undefined);
            onChanged?.();
          }}
        />
      )}
    </PageCard>
  );
}

/**
 * Separates a search without matches from a tab without requests. The second title names the
 * status, as in "No pending access requests", and leaves it out for the tab "all".
 */
function Nothing({ tab, isSearching }: { tab: RequestTab; isSearching: boolean }) {
  return isSearching ? (
    <EmptyState
      type="search"
      size="small"
      title="No matching requests"
      description="Try a different name, department or role."
    />
  ) : (
    <EmptyState
      type="search"
      size="small"
      title={['No', tab !== 'all' && tab, 'access requests'].filter(Boolean).join(' ')}
      description="Staff requests to join a department will appear here for you to approve or reject."
    />
  );
}

/**
 * The children are the controls for deciding. They are shown only while the request is pending;
 * afterwards a badge with the status takes their place.
 */
function Request({ request, children }: { request: DepartmentAccessRequest; children: ReactNode }) {
  const { roles, departmentName, confidential, reason, email, decidedByName, decisionNote } = request;
  const requesterName = nameOf(request);
  const status = statusOf(request);
  // Gives text such as "approved by" and a name. While pending, or without a known decider, it is
  // falsy and the filter below drops it from the line of details.
  const decided =
    status !== 'pending' &&
    decidedByName &&
    `${ACCESS_REQUEST_STATUS_STYLES.label(status).toLowerCase()} by ${decidedByName}`;
  return (
    <li className="ui-row da-request">
      <PersonAvatar name={requesterName || 'User'} />
      <div className="ui-row-text">
        <Group gap={6}>
          <b>{requesterName}</b>
          <Text size="xs" c="dimmed">
            {roles}
          </Text>
        </Group>
        <div>
          wants to join <b>{departmentName}</b> {confidential && <Tag color="critical">Confidential</Tag>}
        </div>
        {reason && <div>“{reason}”</div>}
        <Text size="xs" c="dimmed">
          {[
            `Requested ${requestAge(request.createdAt).toLowerCase()}`,
            email,
            decided,
            decisionNote && `“${decisionNote}”`,
          ]
            .filter(Boolean)
            .join(' · ')}
        </Text>
      </div>
      {status === 'pending' ? (
        <Group gap="xs" wrap="nowrap">
          {children}
        </Group>
      ) : (
        <ACCESS_REQUEST_STATUS_STYLES.Badge of={status} />
      )}
    </li>
  );
}
