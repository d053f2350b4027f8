/*
 * Lists the indicators of a programme in pages of ten, with the definitions of the rows on the
 * present page below the table. It changes no data itself: the buttons call the handlers from the
 * props, and the parent passes a new list afterwards. The page number is stored together with the
 * list it was chosen for, so a new list starts at page 1.
 */
import { Button, Group } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { SurveillanceIndicator } from '../services/surveillanceProgramme';
import { SurveillancePagination } from '../shared/SurveillancePagination';
import './programmes.css';

interface ProgrammeIndicatorsTableProps {
  /**
   * The identity of this array matters: a new array with the same contents also leads back to page
   * 1.
   */
  indicators: readonly SurveillanceIndicator[];
  onAdd: () => void;
  onEdit: (indicator: SurveillanceIndicator) => void;
  onRemove: (indicator: SurveillanceIndicator) => void;
  /**
   * Disables the Add button and changes its tooltip; whether the button is there at all depends on
   * mayChange.
   */
  canAdd: boolean;
  /** False for whoever only reads. */
  mayChange?: boolean;
}

const SIZE = 10;
/**
 * Builds the columns around the two handlers and leaves the actions column out for readers. The
 * fallbacks, such as "Cases/week" or "Active", are for display and are not written to the
 * indicator.
 */
const columnsWith = (
  edit: (indicator: SurveillanceIndicator) => void,
  remove: (indicator: SurveillanceIndicator) => void,
  mayChange: boolean,
): Column<SurveillanceIndicator>[] => [
  {
    id: 'name',
    title: 'INDICATOR NAME',
    // Uses the same fallback as the cell below, so the plain value and the drawn text agree.
    value: ({ name }) => name || 'N/A',
    cell: indicator => (
      <>
        {indicator.name || 'N/A'} <SyncPendingBadge item={indicator} showText={false} />
      </>
    ),
  },
  { id: 'code', title: 'CODE', value: ({ code }) => code || 'N/A' },
  { id: 'type', title: 'TYPE', cell: ({ type }) => <Tag>{type || 'Count'}</Tag> },
  { id: 'unit', title: 'UNIT', value: ({ unit }) => unit || 'Cases/week' },
  { id: 'frequency', title: 'FREQUENCY', value: ({ frequency }) => frequency || 'Weekly' },
  { id: 'baseline', title: 'BASELINE', value: ({ baseline }) => baseline || '0', align: 'right' },
  { id: 'status', title: 'STATUS', cell: ({ status }) => <StateTag>{status || 'Active'}</StateTag> },
  ...(mayChange
    ? [
        {
          id: 'actions',
          title: 'ACTIONS',
          cell: (indicator: SurveillanceIndicator) => (
            <Group gap={6} wrap="nowrap">
              <Button
                size="compact-sm"
                variant="default"
                aria-label={`Edit ${indicator.name}`}
                onClick={() => edit(indicator)}
              >
                Edit
              </Button>
              <Button
                size="compact-sm"
                variant="subtle"
                color="red"
                aria-label={`Remove ${indicator.name}`}
                onClick={() => remove(indicator)}
              >
                Remove
              </Button>
            </Group>
          ),
        },
      ]
    : []),
];

/** What is counted, and of how many. */
const definitionOf = ({ numeratorDefinition, denominatorDefinition }: SurveillanceIndicator): string =>
  [numeratorDefinition, denominatorDefinition && `out of: ${denominatorDefinition}`]
    .filter(Boolean)
    .join('; ');

/** What the facilities report for a programme. */
export function ProgrammeIndicatorsTable(props: ProgrammeIndicatorsTableProps) {
  const { indicators, onAdd, onEdit, onRemove, canAdd, mayChange = true } = props;
  // Holds the list along with the page, which makes it possible to see that a page belongs to an
  // older list.
  const [at, setAt] = useState({ of: indicators, page: 1 });
  // Compared while rendering, so no effect is needed and no render uses an outdated page. Someone
  // on page 3 of 23 indicators whose list is replaced by one of 8 sees page 1 at once, not an
  // empty slice.
  const page = at.of === indicators ? at.page : 1;
  const pages = Math.ceil(indicators.length / SIZE);
  // For 23 indicators there are 3 pages; page 3 takes slice(20, 30), which gives the last 3. An
  // empty list gives 0 pages and no rows.
  const shown = indicators.slice((page - 1) * SIZE, page * SIZE);
  // An indicator with neither definition yields an empty text and drops out here. With numerator
  // "Cases" and denominator "Tests" the text is "Cases; out of: Tests".
  const defined = shown.filter(definitionOf);
  // Sorting is off since the table gets the rows of one page, and sorting those would not order
  // the whole list. The memo lasts as long as the handlers keep their identity, so callers should
  // pass stable ones.
  const columns = useMemo(
    () => columnsWith(onEdit, onRemove, mayChange).map(column => ({ ...column, sortable: false })),
    [onEdit, onRemove, mayChange],
  );
  // The number in the title counts the whole list, not the page. The block with definitions is
  // left out when no row on the page has one.
  return (
    <PageCard
      flush
      title={`Indicators (${indicators.length})`}
      tools={
        mayChange && (
          <Button
            variant="default"
            leftSection={<IconPlus size={16} />}
            disabled={!canAdd}
            title={canAdd ? 'Add a new indicator to this programme' : 'Select a programme first'}
            onClick={onAdd}
          >
            Add Indicator
          </Button>
        )
      }
    >
      <DataTable
        label="Indicators"
        rows={shown}
        columns={columns}
        empty={
          <EmptyState
            size="small"
            title="No indicators found"
            description="Click '+ Add Indicator' to define metrics for this programme."
          />
        }
      />
      {defined.length > 0 && (
        <div className="spr-counts">
          <h3>What they count</h3>
          <FactList facts={defined.map(each => [each.name || each.code, definitionOf(each), true])} />
        </div>
      )}
      <SurveillancePagination
        page={page}
        totalPages={pages}
        onPage={next => setAt({ of: indicators, page: next })}
      />
    </PageCard>
  );
}
