/*
 * Lists the department requests of facilities and lets a reviewer approve or reject them. The
 * shared list does the loading and layout, while this code supplies the column that words the wish
 * and the form that decides. An approved department is an exception that may carry an end date and
 * extra features; an approved limit carries neither.
 */
import { Checkbox } from '@mantine/core';
import { useState } from 'react';
import type { DepartmentRequest } from '#core/access/policyRecords';
import { departmentCatalogService, toEndOfDayIso } from '#core/access/policyServices';
import { today } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';
import type { Column } from '#ui/table/tableRules';
import { DecisionForm } from '../shared/DecisionForm';
import { DecisionList, type DecisionProps } from '../shared/DecisionList';
import type { RequestsProps } from '../shared/RequestList';
import { decisionText } from './departmentRules';

/**
 * Used by the table column and by the decision form, so both word a request alike.
 */
const wishOf = ({ kind, requestedLimit, maxDepartments, templateName }: DepartmentRequest) => {
  // Any kind other than 'limit' is taken as a request for a department and shown by its template
  // name.
  if (kind !== 'limit') return templateName;
  // A request for 12 with a present limit of 8 reads "Department limit: 12 (now 8)"; without a
  // present limit the bracket is left out.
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

/**
 * The note and the submit step come from DecisionForm; only the exception's own fields live here.
 */
function DepartmentDecision({ request, ...props }: DecisionProps<DepartmentRequest>) {
  const [day, setDay] = useState('');
  const [grantFeatures, setGrant] = useState(false);
  const isApproval = props.decision === 'approve';
  // Decides both whether the extra fields are shown and whether they are sent, so the two can't
  // drift apart.
  const isException = isApproval && request.kind !== 'limit';
  return (
    <DecisionForm
      {...props}
      about={
        <>
          {isApproval ? 'Approves' : 'Rejects'} <b>{wishOf(request)}</b> for <b>{request.facilityName}</b>.
        </>
      }
      isTyped={day !== ''}
      decide={async note => {
        // For a rejection or a limit only the note goes out. For an exception a blank day becomes
        // undefined, meaning no end date, and a chosen day counts through to its end.
        const answer = await departmentCatalogService.decideRequest(request._id, props.decision, {
          note,
          ...(isException && { expiresAt: day ? toEndOfDayIso(day) : undefined, grantFeatures }),
        });
        return decisionText(isApproval, answer);
      }}
    >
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
    </DecisionForm>
  );
}
