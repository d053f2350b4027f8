import { Text } from '@mantine/core';
import { unparted } from '#core/display/measures';
import { asText, idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { CutText } from '#ui/page/CutText';
import { CellLines } from '#ui/table/CellLines';
import { badgeColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { FacilityDrug } from '../services/pharmacyService';
import {
  type FacilityDrugStock,
  FORMULARY_STATUSES,
  formularyStatusOf,
  medicineDisplayName,
} from './medicineList';

const lines = (first: string, ...others: unknown[]) => (
  <CellLines>
    <b>{first}</b>
    {others.map(asText).map(text => text && <small key={text}>{text}</small>)}
  </CellLines>
);

export const medicineColumns: Column<FacilityDrug>[] = [
  {
    id: 'name',
    title: 'Generic name',
    value: medicineDisplayName,
    cell: row => lines(asText(row.genericName), row.brandName),
  },
  { id: 'strength', title: 'Strength', value: row => row.strength, whole: true },
  { id: 'form', title: 'Form', value: row => row.dosageForm },
  { id: 'atc', title: 'ATC', value: row => row.atcCode, width: 110 },
  {
    id: 'flags',
    title: 'Flags',
    cell: row => (
      <span className="mm-flags">
        {row.isHighAlert && (
          <Tag color="critical" title="High-alert medicine">
            High alert
          </Tag>
        )}
        {row.awareCategory && <Tag title="WHO AWaRe group">AWaRe: {row.awareCategory}</Tag>}
      </span>
    ),
  },
];

const STOCK_COLORS: Readonly<Record<string, string>> = { in_stock: 'good', out_of_stock: 'critical' };
const STOCK_WORDS: Readonly<Record<string, string>> = {
  in_stock: 'In stock',
  out_of_stock: 'Out of stock',
  not_stocked: 'Not in pharmacy',
  unknown: 'Stock unknown',
};

function stockWords(stock: FacilityDrugStock | null | undefined, row: FacilityDrug): string {
  if (stock === undefined) return '…';
  const { status = 'unknown', quantity } = stock?.byDrug.get(idOf(row)) ?? {};
  const word = STOCK_WORDS[status] ?? status;
  return status === 'in_stock' ? `${word} (${(quantity ?? 0).toLocaleString('en')})` : word;
}

export const formularyColumns = (stock: FacilityDrugStock | null | undefined): Column<FacilityDrug>[] => [
  {
    id: 'medicine',
    title: 'Medicine',
    value: medicineDisplayName,
    cell: row => (
      <CellLines>
        <b>{unparted(medicineDisplayName(row))}</b>
        {row.brandName && <small>{row.brandName}</small>}
        {row.restrictionRule && <small data-tone="warning">{row.restrictionRule}</small>}
      </CellLines>
    ),
  },
  badgeColumn('rule', 'Rule', formularyStatusOf, FORMULARY_STATUSES, { width: 140 }),
  {
    id: 'stock',
    title: 'Stock',
    value: row => stockWords(stock, row),
    cell: row => (
      <Text size="sm" c={`${STOCK_COLORS[stock?.byDrug.get(idOf(row))?.status ?? ''] ?? 'gray'}.8`}>
        {stockWords(stock, row)}
      </Text>
    ),
    width: 160,
  },
  {
    id: 'changed',
    title: 'Last changed',
    value: row => row.statusChangedAt,
    cell: row => (
      <CellLines>
        {formatDay(row.statusChangedAt)}
        {row.statusReason && (
          <small>
            <CutText>{row.statusReason}</CutText>
          </small>
        )}
      </CellLines>
    ),
  },
];
