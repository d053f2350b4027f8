import { Button, Checkbox, Textarea } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { DepartmentRequest } from '#core/access/policyRecords';
import { departmentCatalogService, toEndOfDayIso } from '#core/access/policyServices';
import { today } from '#core/kit/dates';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  DecidedRequest,
  justificationColumn,
  type RequestsProps,
  requestedColumn,
} from '../levels/RequestCells';
import { whenEntered } from '../levels/whenEntered';
import { decisionText } from './departmentRules';

type Decision = 'approve' | 'reject';

const wishOf = ({ kind, requestedLimit, maxDepartments, templateName }: DepartmentRequest) => {
  if (kind !== 'limit') return templateName;
  return `Department limit: ${requestedLimit}${maxDepartments === undefined ? '' : ` (now ${maxDepartments})`}`;
};

/** Facilities that ask for a department above their level, or for more of them. */
export function DepartmentRequestsSection({ status, setError, setNotice }: RequestsProps) {
  const [open, setOpen] = useState<{ id: string; decision: Decision }>();
  const requests = useBannerLoad(setError, {
    view: [status],
    // What somebody is deciding must not vanish under their note.
    every: open ? 0 : 45_000,
    load: () => departmentCatalogService.listRequests(status),
  });
  const columns = useMemo<Column<DepartmentRequest>[]>(
    () => [
      {
        id: 'facility',
        title: 'Facility',
        value: row => row.facilityName,
        cell: ({ facilityName, levelScheme, serviceLevel }) => (
          <CellLines>
            <b>{facilityName}</b>
            <small>{levelScheme ? `${levelScheme} ${serviceLevel}` : 'no level'}</small>
          </CellLines>
        ),
      },
      { id: 'request', title: 'Request', value: wishOf, whole: true },
      justificationColumn,
      requestedColumn,
      {
        id: 'status',
        title: 'Status / action',
        value: row => row.status,
        cell: row =>
          row.status === 'pending' ? (
            <span className="la-acts">
              <Button
                size="compact-sm"
                variant="light"
                onClick={() => setOpen({ id: row._id, decision: 'approve' })}
              >
                Approve…
              </Button>
              <Button
                size="compact-sm"
                variant="default"
                onClick={() => setOpen({ id: row._id, decision: 'reject' })}
              >
                Reject…
              </Button>
            </span>
          ) : (
            <DecidedRequest {...row} />
          ),
      },
    ],
    [],
  );
  return (
    <PageCard title="Department requests" flush>
      <Loaded from={requests} failed="The department requests could not be loaded.">
        {rows => (
          <DataTable
            label="Department requests"
            rows={rows}
            columns={columns}
            people
            empty="No department requests."
            openKey={open?.id}
            below={row =>
              row._id === open?.id &&
              row.status === 'pending' && (
                <DepartmentDecision
                  key={`${open.id} ${open.decision}`}
                  request={row}
                  decision={open.decision}
                  onClose={() => setOpen(undefined)}
                  onDone={() => {
                    setOpen(undefined);
                    void requests.reload();
                  }}
                  {...{ setError, setNotice }}
                />
              )
            }
          />
        )}
      </Loaded>
    </PageCard>
  );
}

interface DepartmentDecisionProps extends Pick<RequestsProps, 'setError' | 'setNotice'> {
  request: DepartmentRequest;
  decision: Decision;
  onClose: () => void;
  onDone: () => void;
}

function DepartmentDecision(props: DepartmentDecisionProps) {
  const { request, decision, onClose, onDone, setError, setNotice } = props;
  const [day, setDay] = useState('');
  const [grantFeatures, setGrant] = useState(false);
  const [note, setNote] = useState('');
  const guard = useUnsaved(note !== '' || day !== '');
  const isApproval = decision === 'approve';
  const isException = isApproval && request.kind !== 'limit';
  const decide = useBannerAction(
    { setError, setNotice },
    async () => {
      const answer = await departmentCatalogService.decideRequest(request._id, decision, {
        note: note.trim(),
        ...(isException && { expiresAt: day ? toEndOfDayIso(day) : undefined, grantFeatures }),
      });
      return decisionText(isApproval, answer);
    },
    {
      onDone: () => {
        guard.saved();
        onDone();
      },
    },
  );
  return (
    <div className="la-stack">
      <p>
        {isApproval ? 'Approves' : 'Rejects'} <b>{wishOf(request)}</b> for <b>{request.facilityName}</b>.
      </p>
      {isException && (
        <>
          <DateInput
            label="Exception valid until (optional)"
            min={today()}
            max=""
            w={220}
            value={day}
            onChange={event => setDay(event.target.value)}
          />
          <Checkbox
            label="Also grant the features this department needs, if the level lacks them"
            checked={grantFeatures}
            onChange={event => setGrant(event.currentTarget.checked)}
          />
        </>
      )}
      <Textarea
        aria-label="Note to the facility"
        placeholder="Note to the facility (optional)"
        autosize
        minRows={2}
        value={note}
        onChange={event => setNote(event.currentTarget.value)}
      />
      <div className="la-buttons">
        <Button
          color={isApproval ? undefined : 'red'}
          loading={decide.busy}
          onClick={whenEntered(decide.run)}
        >
          {isApproval ? 'Approve' : 'Reject'}
        </Button>
        <Button variant="default" disabled={decide.busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
