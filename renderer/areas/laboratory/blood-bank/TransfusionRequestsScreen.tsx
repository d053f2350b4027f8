/*
 * Lists the requests for blood and opens one beside the list to match, follow or cancel it. The
 * register loads rows through loadRequests, which reads several server states for the "open" tab
 * and sorts them by need, and HERE tells which loaded rows fit the tab and the search. The open
 * request is looked up again in the loaded rows at each render, so the panel follows every reload.
 * The panel and the cancel dialog both receive the register itself, as the thing to reload after a
 * change.
 */
import { useState } from 'react';
import { asText, idOf, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { newestFirst } from '#core/kit/words';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { FactList } from '#ui/page/FactList';
import { Row, Rows } from '#ui/page/Rows';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { IdentityLine } from '#ui/people/IdentityLine';
import { badgeColumn, momentColumn, patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { bloodBankService, type Crossmatch, type TransfusionRequest } from '../services/bloodBankService';
import { BloodReactions } from '../shared/blood/BloodReactions';
import { readPages } from '../shared/requests/readPages';
import { LAB_PRIORITIES, priorityOf } from '../shared/requests/turnaround';
import {
  fromBloodComponentCode,
  fromBloodGroupCode,
  fromCrossmatchMethodCode,
  TRANSFUSION_REQUEST_STATUSES,
} from '../vocabulary';
import {
  askedAt,
  byNeed,
  componentAsked,
  groupAsked,
  groupOnRecord,
  isCancellable,
  isClosed,
  isGroupInDoubt,
  patientInWords,
  requestedFor,
  requestPatient,
  requestStatus,
} from './bloodRules';
import { CROSSMATCH_RESULTS } from './bloodWords';
import { MatchingUnits } from './MatchingUnits';
import { BloodGroup } from './stockColumns';

/**
 * Falls back to a dash when the component is missing or has no word. The table and the subtitle of
 * the panel share this, so both name the component alike.
 */
const componentOf = (request: TransfusionRequest) =>
  asText(fromBloodComponentCode(componentAsked(request))) || '—';

/**
 * The patient, group and status columns stand on their own because both the full and the narrow
 * list use them.
 */
const patient: Column<TransfusionRequest> = patientColumn(requestedFor);
/**
 * When the asked group is in doubt, the group on the patient's record stands right below it. The
 * narrow list keeps this column, so the doubt stays in sight while a request is open.
 */
const group: Column<TransfusionRequest> = {
  id: 'group',
  title: 'Blood Group',
  value: request => asText(fromBloodGroupCode(groupAsked(request))),
  cell: request => (
    <span className="lab-two">
      <BloodGroup of={groupAsked(request)} />
      {isGroupInDoubt(request) && <small className="bb-doubt">Record: {groupOnRecord(request)}</small>}
    </span>
  ),
};
const status: Column<TransfusionRequest> = badgeColumn(
  'status',
  'Status',
  requestStatus,
  TRANSFUSION_REQUEST_STATUSES,
);
const columns: Column<TransfusionRequest>[] = [
  patient,
  group,
  { id: 'component', title: 'Component', value: componentOf, whole: true },
  { id: 'units', title: 'Units', value: request => request.unitsRequested ?? '—', align: 'left' },
  {
    id: 'urgency',
    title: 'Urgency',
    // A request without urgency has the value "routine", so the column has no empty values. The
    // badge is chosen by priorityOf instead.
    value: request => asText(request.urgency) || 'routine',
    cell: request => <LAB_PRIORITIES.Badge of={priorityOf(request)} />,
  },
  status,
  momentColumn('requested', 'Requested', askedAt),
];
/** Beside the open request there is room for what tells the rows apart. */
const narrow = [patient, group, status];

/**
 * "open" is not a state of the server but a name for several of them. fits and loadRequests each
 * translate it, and the two must agree, or rows that were loaded would be filtered out again.
 */
const FIRST = { status: 'open' };
const HERE: FilteredHere<TransfusionRequest, typeof FIRST> = {
  textOf: patientInWords,
  // "all" lets every row through, "open" takes whatever can still be cancelled, and any other tab
  // compares the status itself. A request that moves from pending to ready therefore stays under
  // "open" but leaves the "Pending" tab.
  fits: (request, { status: wanted }) =>
    wanted === 'all' || (wanted === 'open' ? isCancellable(request) : requestStatus(request) === wanted),
  sent: ['status'],
};

/** Years of requests lie behind those that somebody still waits for. */
async function loadRequests(status: string | undefined, signal?: AbortSignal) {
  // The server is asked for one state at a time, so "open" becomes two readings, while any other
  // tab needs a single one.
  const states = status === 'open' ? ['pending', 'ready'] : [status];
  // The states are read side by side under the same signal, so an abort reaches both. If one
  // reading fails the whole load fails, which keeps half a list from passing for the complete one.
  const lists = await Promise.all(
    states.map(state =>
      readPages((page, limit) => bloodBankService.getRequests({ status: state, page, limit }, signal)),
    ),
  );
  // Sorting has to follow the merging: otherwise every pending request would stand before every
  // ready one, even before an urgent one that is ready.
  const rows = lists.flatMap(list => list.rows).toSorted(byNeed);
  // With 30 pending and 12 ready requests the total is 42. A list without a total adds 0.
  return { rows, total: lists.reduce((sum, { total = 0 }) => sum + total, 0) };
}

/**
 * The states in the middle come from the vocabulary, so a state added there gets its tab here as
 * well.
 */
const TABS = [
  { value: 'open', label: 'Open' },
  ...TRANSFUSION_REQUEST_STATUSES.options,
  { value: 'all', label: 'All' },
];

/** Blood that wards ask for: which units go with the patient, and which of them leave. */
export function TransfusionRequestsScreen() {
  // The request whose cancel dialog is showing; undefined means that no dialog is open.
  const [cancelling, setCancelling] = useState<TransfusionRequest>();
  const requests = useRegister({
    name: 'transfusion requests',
    load: ({ status: wanted }, signal) => loadRequests(wanted, signal),
    filters: FIRST,
    tabs: ['status'],
    here: HERE,
    size: 25,
    changes: ['transfusionRequests', 'bloodIssueRecords', 'bloodUnits'],
  });
  const panel = useSidePanel(requests);
  const rows = requests.loaded.data?.rows ?? [];
  // The panel remembers the request as it was when clicked, so the current row is found by its id.
  // A request that is no longer in the loaded rows, for instance one cancelled under the "open"
  // tab, closes its panel this way.
  const open = panel.open && rows.find(row => idOf(row) === idOf(panel.open));
  // The key on the panel makes React build it anew for another request, so nothing entered for one
  // patient carries over to the next. A stat request is marked critical just as long as it can be
  // cancelled; after that its urgency no longer calls for anybody.
  return (
    <>
      <BloodReactions />
      <WithSidePanel
        panel={
          open && <RequestPanel key={idOf(open)} request={open} reload={requests} onClose={panel.close} />
        }
      >
        <Register
          of={requests}
          label="Transfusion requests"
          columns={open ? narrow : columns}
          people
          search="Patient or number"
          failed="Failed to load transfusion requests."
          onOpen={panel.show}
          openLabel=""
          openKey={open && idOf(open)}
          critical={request => priorityOf(request) === 'stat' && isCancellable(request)}
          next={request =>
            isClosed(request)
              ? undefined
              : {
                  label: requestStatus(request) === 'completed' ? 'View Results' : 'View Matches',
                  // Both labels open the same panel; the wording alone follows the status.
                  onClick: () => panel.show(request),
                }
          }
          actions={request => [
            isCancellable(request) && {
              label: 'Cancel',
              danger: true,
              // This only opens the dialog. The request is cancelled on confirming there, where an
              // empty reason is sent as undefined and a patient shown as a dash is called "this
              // patient".
              onClick: () => setCancelling(request),
            },
          ]}
          empty={
            <EmptyState
              type="tasks"
              title="No Transfusion Requests"
              description="There are no transfusion requests matching this filter."
              size="small"
            />
          }
        >
          <ViewTabs label="Status" options={TABS} {...requests.field('status')} />
        </Register>
      </WithSidePanel>
      {cancelling && (
        <ReasonDialog
          title="Cancel Transfusion Request"
          message={`Cancel this request for ${requestPatient(cancelling).replace(/^—$/, 'this patient')}? Any unit reserved for it will be released back to inventory.`}
          label="Reason (optional)"
          placeholder="e.g. Patient no longer requires transfusion, duplicate request..."
          required={false}
          confirmLabel="Cancel Request"
          danger
          onConfirm={reason => bloodBankService.cancelRequest(idOf(cancelling), reason || undefined)}
          done="Transfusion request cancelled."
          failed="Failed to cancel transfusion request."
          reload={requests}
          onClose={() => setCancelling(undefined)}
        />
      )}
    </>
  );
}

/**
 * The reload is all that the panel needs of the register, so the type asks for no more than that.
 */
interface RequestPanelProps {
  request: TransfusionRequest;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The blood group is shown plainly only if the record has one and it raises no doubt. A record
 * without a group takes the bold form too and reads "record: not known", so a missing group does
 * not pass for a confirmed one. The identity line needs the patient as an object and is left out
 * when the request holds something else.
 */
const RequestPanel = ({ request, reload, onClose }: RequestPanelProps) => (
  <SidePanel
    title={requestPatient(request)}
    sub={`${request.unitsRequested ?? '?'} × ${asText(fromBloodGroupCode(groupAsked(request)))} ${componentOf(request)}`}
    onClose={onClose}
  >
    {request.patientId && <BloodReactions patientId={request.patientId} />}
    <FactList
      facts={[
        ['Patient', isRecord(request.patient) && <IdentityLine key="patient" of={request.patient} />, true],
        [
          'Blood group',
          groupOnRecord(request) && !isGroupInDoubt(request) ? (
            `${groupOnRecord(request)}, as on the record`
          ) : (
            <b key="group" className="bb-doubt">
              Asked for {asText(fromBloodGroupCode(groupAsked(request)))}, record:{' '}
              {groupOnRecord(request) || 'not known'}
            </b>
          ),
          true,
        ],
        ['Indication', request.indication, true],
        ['Urgency', LAB_PRIORITIES.label(priorityOf(request))],
        ['Requested', formatDateTime(askedAt(request))],
        ['Requested by', asText(request.requestedByName)],
        ['Cancelled because', isClosed(request) && asText(request.cancelReason), true],
      ]}
    />
    {/* Nobody tests the next unit without having read why the last one did not match. */}
    {isPending(request) && <Crossmatches of={request.crossmatches} />}
    {!isClosed(request) && (
      <section>
        <h3>Matching units</h3>
        <MatchingUnits request={request} reload={reload} />
      </section>
    )}
    {!isPending(request) && <Crossmatches of={request.crossmatches} />}
  </SidePanel>
);

/**
 * Decides on which side of the matching units the crossmatches stand: before them while the
 * request is pending, after them otherwise. The two conditions are opposites, so the list is drawn
 * once. A closed request shows the crossmatches without matching units.
 */
const isPending = (request: TransfusionRequest) => requestStatus(request) === 'pending';

/** What was found with each unit, and what was noted: whoever goes on with the request tests no unit in vain. */
const Crossmatches = ({ of = [] }: { of?: readonly Crossmatch[] }) =>
  of.length > 0 && (
    <section>
      <h3>Crossmatches</h3>
      <Rows label="Crossmatches" rows={newestFirst(of, each => each.createdAt)} pageSize={3}>
        {({ _id, unitNumber, method, result, notes, performedByName, createdAt }) => (
          <Row
            key={_id}
            title={unitNumber || '—'}
            detail={
              <>
                {[fromCrossmatchMethodCode(method), formatDateTime(createdAt), performedByName]
                  .filter(Boolean)
                  .join(' · ')}
                {notes && <div>{notes}</div>}
              </>
            }
          >
            <CROSSMATCH_RESULTS.Badge of={result} />
          </Row>
        )}
      </Rows>
    </section>
  );
