import { Text } from '@mantine/core';
import { formatDay } from '#core/kit/dates';
import { CellLines } from '#ui/table/CellLines';
import type { Column } from '#ui/table/tableRules';
import { AUTHORITY_REQUEST_STATUSES } from '../vocabulary';
import type { ConsoleBanners } from './levelRules';

/** The lists of one status, with the console's banners. */
export interface RequestsProps extends ConsoleBanners {
  /** Empty for all. */
  status: string;
}

interface Asked {
  facilityName: string;
  justification: string;
  createdAt: string;
  requestedByEmail: string;
  status: string;
  decisionNote: string;
}

/** Columns that all lists of requests have. */
export const justificationColumn: Column<Asked> = {
  id: 'justification',
  title: 'Justification',
  value: row => row.justification,
  whole: true,
  sortable: false,
};

export const requestedColumn: Column<Asked> = {
  id: 'requested',
  title: 'Requested',
  value: row => row.createdAt,
  cell: ({ createdAt, requestedByEmail }) => (
    <CellLines>
      {formatDay(createdAt)}
      <small className="la-whole">{requestedByEmail}</small>
    </CellLines>
  ),
};

/** A request that was decided says how, and why. */
export const DecidedRequest = ({ status, decisionNote }: Asked) => (
  <CellLines>
    <span>
      <AUTHORITY_REQUEST_STATUSES.Badge of={status} />
    </span>
    {decisionNote && <Text size="xs">{decisionNote}</Text>}
  </CellLines>
);
