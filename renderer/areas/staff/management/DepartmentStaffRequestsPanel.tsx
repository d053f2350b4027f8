import { Button } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { StaffRequest } from '#areas/departments/services/workspace/people';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { STAFF_REQUEST_STATUS } from '../vocabulary';
import { ApproveStaffRequestDialog } from './ApproveStaffRequestDialog';
import { DepartmentChips } from './DepartmentChips';
import {
  isOpen,
  isRemoval,
  requestFigures,
  requestInitials,
  requestTitle,
  STAFF_REQUEST_FILTERS,
  type StaffRequestFilter,
  shownRequests,
} from './requestRules';
import './staff-requests.css';

interface DepartmentStaffRequestsPanelProps {
  requests: LoadedState<StaffRequest[]>;
  canDecide: boolean;
  /** Somebody belongs to another department now. */
  onChanged: () => void;
}

/** Whom departments ask for, and whom they have let go. */
export function DepartmentStaffRequestsPanel({
  requests,
  canDecide,
  onChanged,
}: DepartmentStaffRequestsPanelProps) {
  const [filter, setFilter] = useState<StaffRequestFilter>('pending');
  const [search, setSearch] = useState('');
  const [approving, setApproving] = useState<StaffRequest>();
  const [rejecting, setRejecting] = useState<StaffRequest>();
  const known = requests.data && requestFigures(requests.data);
  const figure = (value: number | undefined) => value ?? (requests.error ? null : undefined);
  return (
    <PageCard title="Department staff requests" flush>
      <div className="sreq-figures">
        <StatTiles
          flat
          tiles={[
            {
              label: 'Awaiting a decision',
              value: figure(known?.pending),
              color: known?.pending ? 'warning' : undefined,
            },
            { label: 'Approved', value: figure(known?.approved) },
            { label: 'Rejected', value: figure(known?.rejected) },
            { label: 'Removals logged', value: figure(known?.removals) },
          ]}
        />
      </div>
      <Toolbar>
        <ViewTabs
          label="Show requests"
          value={filter}
          onChange={setFilter}
          options={STAFF_REQUEST_FILTERS.map(value => ({
            value,
            label: value === 'all' ? 'All' : STAFF_REQUEST_STATUS.label(value),
            count: known && (known[value] || null),
          }))}
        />
        <SearchBox
          value={search}
          onChange={setSearch}
          placeholder="Search department, role, person or reason…"
          width={340}
        />
      </Toolbar>
      <Loaded from={requests} failed="The requests could not be loaded.">
        {all => {
          const shown = shownRequests(all, filter, search);
          if (shown.length === 0)
            return (
              <p className="sreq-none">
                {search.trim() ? `Nothing matches “${search.trim()}”.` : 'Nothing here right now.'}
              </p>
            );
          return (
            <SteadyList className="sreq" aria-label="Staff requests">
              {shown.map(request => (
                <RequestCard
                  key={request._id}
                  request={request}
                  onApprove={canDecide ? () => setApproving(request) : undefined}
                  onReject={canDecide ? () => setRejecting(request) : undefined}
                />
              ))}
            </SteadyList>
          );
        }}
      </Loaded>
      {approving && (
        <ApproveStaffRequestDialog
          key={approving._id}
          request={approving}
          onClose={() => setApproving(undefined)}
          onApproved={name => {
            setApproving(undefined);
            Toast.success(name ? `${name} assigned to ${approving.departmentName}.` : 'Request approved.');
            void requests.reload();
            onChanged();
          }}
        />
      )}
      {rejecting && (
        <ReasonDialog
          title="Reject this staff request?"
          sub={`${rejecting.departmentName} — ${rejecting.role || 'staff'}. The department sees the reason you give.`}
          label="Why is this request being rejected?"
          confirmLabel="Reject request"
          danger
          failed="Could not record the decision."
          done="Request rejected."
          reload={requests}
          onClose={() => setRejecting(undefined)}
          onConfirm={reason => departmentWorkspaceService.rejectStaffRequest(rejecting._id, reason)}
        />
      )}
    </PageCard>
  );
}

interface RequestCardProps {
  request: StaffRequest;
  onApprove?: () => void;
  onReject?: () => void;
}

function RequestCard({ request, onApprove, onReject }: RequestCardProps) {
  const { departmentName, requestedByName, createdAt, targetUserId, targetDepartments } = request;
  const isAdd = !isRemoval(request);
  const isWaiting = isOpen(request);
  const title = requestTitle(request);
  return (
    <li>
      <span className="sreq-initials" data-removal={!isAdd || undefined} aria-hidden>
        {requestInitials(request)}
      </span>
      <div>
        <b>{title}</b> <STAFF_REQUEST_STATUS.Badge of={request.status} />
        <small>
          {[departmentName, requestedByName && `by ${requestedByName}`, createdAt && formatDay(createdAt)]
            .filter(Boolean)
            .join(' · ')}
        </small>
        {isAdd && targetUserId && targetDepartments && (
          <small>
            Currently in <DepartmentChips departments={targetDepartments} />
          </small>
        )}
        {isWaiting && !targetUserId && <small>No one named — you choose who to assign.</small>}
        {request.reason && <p>{`“${request.reason}”`}</p>}
        {request.decisionNote && <p>{`Note: ${request.decisionNote}`}</p>}
      </div>
      {isWaiting && onApprove && (
        <span className="sreq-steps">
          <Button size="xs" variant="outline" aria-label={`Review & approve: ${title}`} onClick={onApprove}>
            Review & approve
          </Button>
          <Button size="xs" variant="default" aria-label={`Reject: ${title}`} onClick={onReject}>
            Reject
          </Button>
        </span>
      )}
    </li>
  );
}
