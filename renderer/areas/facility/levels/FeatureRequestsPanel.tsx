/*
 * Lists the requests of facilities for single modules and lets each be approved or refused.
 * DecisionList gets the loader, the extra column and FeatureDecision as its form. That form
 * supplies the sentence and an optional end date, and passes DecisionForm the function that sends
 * the decision.
 */
import { useState } from 'react';
import type { FeatureRequest } from '#core/access/policyRecords';
import { levelAuthorityService, toEndOfDayIso } from '#core/access/policyServices';
import { today } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';
import type { Column } from '#ui/table/tableRules';
import { DecisionForm } from '../shared/DecisionForm';
import { DecisionList, type DecisionProps } from '../shared/DecisionList';
import type { RequestsProps } from '../shared/RequestList';

/**
 * Kept outside the component, so every render hands the list the same column object.
 */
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

/**
 * One form serves both decisions. Whatever is not "approve" gets the wording of a refusal and no
 * date field.
 */
function FeatureDecision({ request, ...props }: DecisionProps<FeatureRequest>) {
  // An empty string means no end date. Any date typed here marks the form as typed in.
  const [validTo, setValidTo] = useState('');
  const isApproval = props.decision === 'approve';
  return (
    <DecisionForm
      {...props}
      about={
        <>
          {isApproval ? 'Gives' : 'Refuses'} <b>{request.featureLabel}</b> {isApproval ? 'to' : 'for'}{' '}
          <b>{request.facilityName}</b>.
        </>
      }
      isTyped={validTo !== ''}
      decide={async note => {
        // The date goes along with an approval alone, and an empty one is sent as undefined, which
        // leaves the module without an end date from here.
        await levelAuthorityService.decideRequest(request._id, props.decision, {
          note,
          validTo: isApproval && validTo ? toEndOfDayIso(validTo) : undefined,
        });
        return isApproval ? 'Request approved.' : 'Request rejected.';
      }}
    >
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
    </DecisionForm>
  );
}
