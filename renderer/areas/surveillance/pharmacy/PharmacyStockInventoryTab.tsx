import { ActionIcon, Button, Checkbox, Select } from '@mantine/core';
import { IconPencil } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import type { Column } from '#ui/table/tableRules';
import { type SurveillanceStockItem, surveillanceStockItemOf } from '../services/pharmacyStock';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import { countText } from '../shared/counts';
import { PagedTable } from '../shared/PagedTable';
import { useGeoScope } from '../shared/useGeoScope';
import { usePaged } from '../shared/usePaged';
import { EditDrugDetailsModal } from './EditDrugDetailsModal';
import {
  DRUG_CLASSIFICATIONS,
  displayStatus,
  inPlainWords,
  STOCK_CATEGORIES,
  STOCK_STATUSES,
  scheduleText,
  statusColor,
  stockName,
} from './stockRules';
import './pharmacy.css';

const NO_FILTERS = { search: '', classification: '', category: '', status: '', isControlled: false };
const ALL = { value: '', label: 'All' };
const CHOICES = {
  classification: [ALL, ...DRUG_CLASSIFICATIONS.map(value => ({ value, label: value }))],
  category: [ALL, ...STOCK_CATEGORIES.map(value => ({ value, label: capital(value) }))],
  status: [
    ALL,
    ...Object.entries(STOCK_STATUSES)
      .filter(([value]) => value !== 'low_stock')
      .map(([value, [label]]) => ({ value, label })),
  ],
};

const columnsWith = (
  edit: ((item: SurveillanceStockItem) => void) | undefined,
): Column<SurveillanceStockItem>[] => [
  {
    id: 'drug',
    title: 'DRUG',
    value: stockName,
    cell: item => (
      <span className="sph-two">
        <b>
          {stockName(item)} <SyncPendingBadge item={item} showText={false} />
        </b>
        <small>
          {[item.genericName !== stockName(item) && item.genericName, item.facilityName]
            .filter(Boolean)
            .join(' · ')}
        </small>
      </span>
    ),
  },
  {
    id: 'form',
    title: 'FORM / STRENGTH',
    value: ({ doseForm, strength }) => [doseForm, strength].filter(Boolean).join(' · ') || '—',
    whole: true,
  },
  { id: 'class', title: 'CLASSIFICATION', value: ({ classification }) => classification || '—' },
  {
    id: 'quantity',
    title: 'QTY',
    cell: ({ currentQuantity, unit }) => (
      <Tag>
        {countText(currentQuantity)} {unit}
      </Tag>
    ),
  },
  { id: 'level', title: 'REORDER LEVEL', value: ({ reorderLevel }) => countText(reorderLevel) },
  {
    id: 'schedule',
    title: 'SCHEDULE',
    cell: ({ scheduleClass }) => <Tag>{scheduleText(scheduleClass)}</Tag>,
  },
  {
    id: 'status',
    title: 'STATUS',
    cell: item => <Tag color={statusColor(displayStatus(item))}>{inPlainWords(displayStatus(item))}</Tag>,
  },
  ...(edit
    ? [
        {
          id: 'edit',
          title: '',
          cell: (item: SurveillanceStockItem) => (
            <ActionIcon
              variant="subtle"
              title="Edit drug details"
              aria-label={`Edit drug details of ${stockName(item)}, ${item.facilityName}`}
              onClick={() => edit(item)}
            >
              <IconPencil size={17} />
            </ActionIcon>
          ),
        },
      ]
    : []),
];

/** What each pharmacy holds, and when it has to order. */
export function PharmacyStockInventoryTab({ facilityId }: { facilityId: string }) {
  const { countryCode } = useGeoScope();
  const [filters, setFilters] = useState(NO_FILTERS);
  const change = (changes: Partial<typeof NO_FILTERS>) => setFilters({ ...filters, ...changes });
  const [edited, setEdited] = useState<SurveillanceStockItem>();
  const mayChange = maySurveillance('decide');
  const columns = useMemo(() => columnsWith(mayChange ? setEdited : undefined), [mayChange]);
  const list = usePaged({
    choice: [countryCode, facilityId],
    view: Object.values(filters),
    changes: ['surveillance-pharmacy-stock'],
    ask: (page, signal) => {
      const { isControlled, ...others } = filters;
      const query = { page, limit: 25, facilityId, ...others, ...(isControlled && { isControlled: true }) };
      return surveillanceApiClient.getPharmacyInventory(query, { signal });
    },
    read: surveillanceStockItemOf.page,
  });
  const isSet = JSON.stringify(filters) !== JSON.stringify(NO_FILTERS);
  const select = (name: keyof typeof CHOICES, label: string, width: number) => (
    <Select
      aria-label={label}
      leftSection={label}
      leftSectionWidth={label.length * 7 + 18}
      classNames={{ section: 'sph-label' }}
      w={width}
      allowDeselect={false}
      variant={filters[name] ? 'filled' : 'default'}
      data={CHOICES[name]}
      value={filters[name]}
      onChange={value => change({ [name]: value ?? '' })}
    />
  );
  return (
    <PageCard flush>
      <Toolbar>
        <SearchBox
          value={filters.search}
          onChange={search => change({ search })}
          placeholder="Search drug name or code…"
          width={230}
        />
        {select('classification', 'Classification', 240)}
        {select('category', 'Category', 190)}
        {select('status', 'Status', 190)}
        <Checkbox
          label="Controlled only"
          checked={filters.isControlled}
          onChange={event => change({ isControlled: event.currentTarget.checked })}
        />
        {isSet && (
          <Button variant="subtle" onClick={() => setFilters(NO_FILTERS)}>
            Clear
          </Button>
        )}
      </Toolbar>
      <PagedTable
        of={list}
        label="Stock inventory"
        failed="The inventory could not be loaded."
        columns={columns}
        people
        empty="No items found."
      />
      {edited && (
        <EditDrugDetailsModal
          key={edited._id}
          item={edited}
          onClose={() => setEdited(undefined)}
          onSaved={() => void list.loaded.reload()}
        />
      )}
    </PageCard>
  );
}
