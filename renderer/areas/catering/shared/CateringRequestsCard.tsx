/*
 * Lists catering requests in a table and lets somebody ask for a new one, read one in full or
 * cancel one. The chosen scope decides which requests are loaded, and the same loaded state goes
 * to the cancel action and the request form as what they reload, so the table follows both.
 * Opening a row keeps its id, and the drawer shows whatever row has that id in the present data.
 * Cancelling always passes through a confirmation before anything is sent.
 */
import { Button } from '@mantine/core';
import { IconSoup } from '@tabler/icons-react';
import { useState } from 'react';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { apiErrorMessage } from '#core/kit/errors';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { SideDrawer } from '#ui/dialogs/SideDrawer';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { CateringRequest } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { CATERING_REQUEST_STATUSES, formatOpsMoney, isCateringRequestOpen } from '../vocabulary';
import { CateringRequestFacts } from './CateringRequestFacts';
import { CateringRequestForm } from './CateringRequestForm';

interface CateringRequestsCardProps {
  /** Where somebody works: the first of them asks and pays unless they choose another one. */
  departments?: readonly string[];
  /** Others, which are only suggested while somebody types. */
  others?: readonly string[];
}

export const CateringRequestStatusPill = ({ status }: { status: string }) => (
  <CATERING_REQUEST_STATUSES.Badge of={status} />
);

/** What the kitchen says to a request, as far as it has said anything. */
export function cateringReply({ status, reply, decidedByName, estimatedCost }: CateringRequest): string {
  // An open request says that it waits even if a reply is stored already. After that the written
  // reply comes first, and the name of who decided stands in only where the reply is empty.
  const said = isCateringRequestOpen(status) ? 'Waiting for catering' : reply || decidedByName;
  // Empty parts fall out before joining, so no stray full stop remains: a reply "Ready at 12" with
  // a cost of 150 gives "Ready at 12. About K 150.00", and a cancelled request with neither gives
  // an empty text. A cost of 0 is left out as well.
  return [said, estimatedCost && `About ${formatOpsMoney(estimatedCost)}`].filter(Boolean).join('. ');
}

const COLUMNS: Column<CateringRequest>[] = [
  {
    id: 'occasion',
    title: 'Occasion',
    // The value is the occasion alone; the cell adds a second line with number and department,
    // without a comma if one of them is empty.
    value: row => row.occasion,
    cell: twoLines(
      row => <b>{row.occasion}</b>,
      row => [row.number, row.department].filter(Boolean).join(', '),
    ),
  },
  {
    id: 'when',
    title: 'When',
    // The stored day stands before the time, so these texts compare in order of time: "2026-03-04
    // 12:30" comes before "2026-03-05 08:00". The short day in the cell would not.
    value: row => `${row.date} ${row.time}`,
    cell: row => `${formatOpsDateShort(row.date)}, ${row.time}`,
  },
  { id: 'people', title: 'People', value: row => row.people },
  {
    id: 'status',
    title: 'Status',
    value: row => CATERING_REQUEST_STATUSES.label(row.status),
    cell: row => <CateringRequestStatusPill status={row.status} />,
  },
  { id: 'reply', title: 'Catering reply', value: cateringReply, whole: true },
];

/**
 * An accepted request can still be called off, although it is no longer open; a declined or
 * cancelled one can't.
 */
const mayCancel = ({ status }: CateringRequest) => isCateringRequestOpen(status) || status === 'accepted';

/** Meals and refreshments that somebody has asked the kitchen for, and the way to ask. */
export function CateringRequestsCard({ departments = [], others = [] }: CateringRequestsCardProps) {
  const [scope, setScope] = useState<'mine' | 'department'>('mine');
  const [isAsking, setAsking] = useState(false);
  // An id and not the row, so that the drawer shows the row as last loaded. Empty means that none
  // is shown.
  const [shownId, setShownId] = useState('');
  const prompt = usePrompt();
  // Undefined if somebody has no department. Then the tabs are not drawn, and the scope stays at
  // "mine".
  const [department] = departments;
  const requests = useLoaded({
    choice: [scope, scope === 'department' && department],
    load: signal =>
      cateringService.myRequests({ scope, ...(scope === 'department' && { department }) }, signal),
    changes: ['catering-requests'],
  });
  // One action serves all rows, so while one request is being cancelled, the cancel entry of every
  // row is disabled.
  const cancel = useAction((id: string) => cateringService.cancelRequest(id), {
    done: 'Request cancelled.',
    reload: requests,
    onFailed: error => Toast.error(apiErrorMessage(error)),
  });
  // If a reload or another scope no longer holds this id, nothing is found and the drawer
  // disappears, though the id is still set.
  const shown = requests.data?.find(({ _id }) => _id === shownId);
  // Takes the whole row because the question names occasion, number and time, and warns when the
  // kitchen has accepted the request already.
  const askCancel = async ({ _id, occasion, number, date, time, status }: CateringRequest) => {
    const isSure = await prompt.confirm({
      title: `Cancel ${occasion}?`,
      message: `${number}, ${formatOpsDateShort(date)} at ${time}.${status === 'accepted' ? ' The kitchen has accepted it and is told.' : ''}`,
      confirmLabel: 'Cancel the request',
      cancelLabel: 'Keep it',
      danger: true,
    });
    // Whoever keeps the request leaves everything as it was: no call and no reload.
    if (isSure) await cancel.run(_id);
  };
  return (
    <PageCard
      title="Catering requests"
      flush
      tools={
        <Button variant="default" leftSection={<IconSoup size={16} />} onClick={() => setAsking(true)}>
          Request catering
        </Button>
      }
    >
      {department && (
        <Toolbar>
          <ViewTabs
            label="Catering requests"
            value={scope}
            onChange={setScope}
            options={[
              { value: 'mine', label: 'My requests' },
              { value: 'department', label: 'My department' },
            ]}
          />
        </Toolbar>
      )}
      <Loaded from={requests} failed="The catering requests could not be loaded.">
        {rows => (
          <DataTable
            label="Catering requests"
            rows={rows}
            rowKey={row => row._id}
            columns={COLUMNS}
            pageSize={8}
            onOpen={({ _id }) => setShownId(_id)}
            empty="No catering requests yet."
            actions={
              scope === 'mine'
                ? row =>
                    mayCancel(row)
                      ? [
                          {
                            label: 'Cancel',
                            danger: true,
                            disabled: cancel.busy,
                            // Reached only under "mine" and for rows that pass mayCancel; the
                            // department view has no actions at all.
                            onClick: () => void askCancel(row),
                          },
                        ]
                      : []
                : undefined
            }
          />
        )}
      </Loaded>
      {shown && (
        <SideDrawer
          title={shown.occasion}
          sub={<CateringRequestStatusPill status={shown.status} />}
          onClose={() => setShownId('')}
        >
          <CateringRequestFacts request={shown} />
        </SideDrawer>
      )}
      {isAsking && (
        <CateringRequestForm
          departments={departments}
          others={others}
          reload={requests}
          onClose={() => setAsking(false)}
        />
      )}
    </PageCard>
  );
}
