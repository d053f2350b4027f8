import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import type { FeatureRequest } from '#core/access/policyRecords';
import { levelAuthorityService, toEndOfDayIso } from '#core/access/policyServices';
import { today } from '#core/kit/dates';
import { useBannerAction } from '#ui/data/banners';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import type { Column } from '#ui/table/tableRules';
import { DecisionList, type DecisionProps } from '../shared/DecisionList';
import type { RequestsProps } from '../shared/RequestList';
import { whenEntered } from './whenEntered';

const WISH: Column<FeatureRequest> = { id: 'module', title: 'Module', value: row => row.featureLabel };

/** Facilities that ask for a module above their level. */
export const FeatureRequestsPanel = (props: RequestsProps) => (
  <DecisionList
    {...props}
    title="Feature requests"
    empty="No requests."
    wish={WISH}
    load={levelAuthorityService.listRequests}
    Form={FeatureDecision}
  />
);

function FeatureDecision(props: DecisionProps<FeatureRequest>) {
  const { request, decision, onClose, onDone, setError, setNotice } = props;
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
