import { Button, Checkbox, Textarea } from '@mantine/core';
import { useState } from 'react';
import type { DepartmentRequest } from '#core/access/policyRecords';
import { departmentCatalogService, toEndOfDayIso } from '#core/access/policyServices';
import { today } from '#core/kit/dates';
import { useBannerAction } from '#ui/data/banners';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import type { Column } from '#ui/table/tableRules';
import { whenEntered } from '../levels/whenEntered';
import { DecisionList, type DecisionProps } from '../shared/DecisionList';
import type { RequestsProps } from '../shared/RequestList';
import { decisionText } from './departmentRules';

const wishOf = ({ kind, requestedLimit, maxDepartments, templateName }: DepartmentRequest) => {
  if (kind !== 'limit') return templateName;
  return `Department limit: ${requestedLimit}${maxDepartments === undefined ? '' : ` (now ${maxDepartments})`}`;
};

const WISH: Column<DepartmentRequest> = { id: 'request', title: 'Request', value: wishOf, whole: true };

/** Facilities that ask for a department above their level, or for more of them. */
export const DepartmentRequestsSection = (props: RequestsProps) => (
  <DecisionList
    {...props}
    title="Department requests"
    empty="No department requests."
    wish={WISH}
    load={departmentCatalogService.listRequests}
    Form={DepartmentDecision}
  />
);

function DepartmentDecision(props: DecisionProps<DepartmentRequest>) {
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
