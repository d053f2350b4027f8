import { Button, Textarea } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { FeatureRequest } from '#core/access/policyRecords';
import { levelAuthorityService, toEndOfDayIso } from '#core/access/policyServices';
import { today } from '#core/kit/dates';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { DecidedRequest, justificationColumn, type RequestsProps, requestedColumn } from './RequestCells';
import { whenEntered } from './whenEntered';

type Decision = 'approve' | 'reject';

/** Facilities that ask for a module above their level. */
export function FeatureRequestsPanel({ status, setError, setNotice }: RequestsProps) {
  const [open, setOpen] = useState<{ id: string; decision: Decision }>();
  const requests = useBannerLoad(setError, {
    view: [status],
    // What somebody is deciding must not vanish under their note.
    every: open ? 0 : 45_000,
    load: () => levelAuthorityService.listRequests(status),
  });
  const columns = useMemo<Column<FeatureRequest>[]>(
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
      { id: 'module', title: 'Module', value: row => row.featureLabel },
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
    <PageCard title="Feature requests" flush>
      <Loaded from={requests} failed="The feature requests could not be loaded.">
        {rows => (
          <DataTable
            label="Feature requests"
            rows={rows}
            columns={columns}
            people
            empty="No requests."
            openKey={open?.id}
            below={row =>
              row._id === open?.id &&
              row.status === 'pending' && (
                <FeatureDecision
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

interface FeatureDecisionProps extends Pick<RequestsProps, 'setError' | 'setNotice'> {
  request: FeatureRequest;
  decision: Decision;
  onClose: () => void;
  onDone: () => void;
}

function FeatureDecision({ request, decision, onClose, onDone, setError, setNotice }: FeatureDecisionProps) {
  const [validTo, setValidTo] = useState('');
  const [note, setNote] = useState('');
  const guard = useUnsaved(note !== '' || validTo !== '');
  const isApproval = decision === 'approve';
  const decide = useBannerAction(
    { setError, setNotice },
    async () => {
      await levelAuthorityService.decideRequest(request._id, decision, {
        note: note.trim(),
        validTo: isApproval && validTo ? toEndOfDayIso(validTo) : undefined,
      });
      return isApproval ? 'Request approved.' : 'Request rejected.';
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
        {isApproval ? 'Gives' : 'Refuses'} <b>{request.featureLabel}</b> {isApproval ? 'to' : 'for'}{' '}
        <b>{request.facilityName}</b>.
      </p>
      {isApproval && (
        <DateInput
          label="Valid until (optional)"
          min={today()}
          max=""
          w={180}
          value={validTo}
          onChange={event => setValidTo(event.target.value)}
        />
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
