import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { formatDay } from '#core/kit/dates';
import { type Banners, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AUTHORITY_REQUEST_STATUSES } from '../vocabulary';

/** The lists of one status, with the console's banners. */
export interface RequestsProps extends Banners {
  /** Empty for all. */
  status: string;
}

/** What every request of a facility tells. */
export interface Asked {
  _id: string;
  facilityName: string;
  justification: string;
  createdAt: string;
  requestedByEmail: string;
  status: string;
  decisionNote: string;
}

/** The columns that end each list of requests; `buttons` are those of a request that waits. */
export const requestColumns = (buttons: (id: string) => ReactNode): Column<Asked>[] => [
  {
    id: 'justification',
    title: 'Justification',
    value: row => row.justification,
    whole: true,
    sortable: false,
  },
  {
    id: 'requested',
    title: 'Requested',
    value: row => row.createdAt,
    cell: ({ createdAt, requestedByEmail }) => (
      <CellLines>
        {formatDay(createdAt)}
        <small className="la-whole">{requestedByEmail}</small>
      </CellLines>
    ),
  },
  {
    id: 'status',
    title: 'Status / action',
    value: row => row.status,
    cell: ({ _id, status, decisionNote }) =>
      status === 'pending' ? (
        buttons(_id)
      ) : (
        <CellLines>
          <span>
            <AUTHORITY_REQUEST_STATUSES.Badge of={status} />
          </span>
          {decisionNote && <Text size="xs">{decisionNote}</Text>}
        </CellLines>
      ),
  },
];

interface RequestListProps<Row> extends Pick<RequestsProps, 'status' | 'setError'> {
  /** "Feature requests". */
  title: string;
  empty: string;
  columns: readonly Column<Row>[];
  load: (status: string) => Promise<Row[]>;
  openId: string | undefined;
  /** Of this one: another may be open by then. */
  onClose: (id: string) => void;
  /** Decides the open request, and calls `onDone` once that is saved. */
  form: (request: Row, onDone: () => void) => ReactNode;
}

/** What facilities ask of the level authority, with the form of the open request under its row. */
export function RequestList<Row extends Asked>(props: RequestListProps<Row>) {
  const { title, empty, columns, status, setError, load, openId, onClose, form } = props;
  const requests = useBannerLoad(setError, {
    view: [status],
    // What somebody is deciding must not vanish under their note.
    every: openId ? 0 : 45_000,
    load: () => load(status),
  });
  const onDone = (id: string) => {
    onClose(id);
    void requests.reload();
  };
  return (
    <PageCard title={title} flush>
      <Loaded from={requests} failed={`The ${title.toLowerCase()} could not be loaded.`}>
        {rows => (
          <DataTable
            label={title}
            rows={rows}
            columns={columns}
            people
            empty={empty}
            openKey={openId}
            below={row => row._id === openId && row.status === 'pending' && form(row, () => onDone(row._id))}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
