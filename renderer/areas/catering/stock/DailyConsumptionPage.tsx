/*
 * Shows the goods used on one day with their cost, next to the meals of that day. A single day
 * value drives both loads, the printed report and the emailed one, so they speak of the same date.
 * The consumption load supplies the rows, total and currency, and the meal load supplies the count
 * that the total is divided by. The print card stands below the two and takes both loads into
 * account, so its buttons are not pushed down by content that arrives late.
 */
import { Alert, Button } from '@mantine/core';
import { useState } from 'react';
import { formatOpsTime } from '#core/display/facilityTime';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { CateringEmailReportDialog } from '../reports/CateringEmailReportDialog';
import type { DailyConsumption } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { formatOpsMoney, mealLabel, mealWord } from '../vocabulary';
import { StockHeader, type StockPageProps } from './StockViews';
import '../meals.css';

/**
 * Derived from the record type, so a change to the service's rows reaches the columns through the
 * type checker.
 */
type Row = DailyConsumption['rows'][number];

/**
 * A function, because the currency is known only while rendering and may change once the report
 * has loaded. A received amount of 0 is passed on as undefined, unlike the other amounts, which
 * keep their zero.
 */
const columnsFor = (currency: string): Column<Row>[] => [
  { id: 'name', title: 'Item', value: row => row.name, cell: row => <b>{row.name}</b> },
  { id: 'unit', title: 'Unit', value: row => row.unit },
  { id: 'opening', title: 'Opening', value: row => row.opening },
  { id: 'received', title: 'Received', value: row => row.received || undefined, align: 'right' },
  { id: 'used', title: 'Used', value: row => row.used, cell: row => <b>{row.used}</b> },
  { id: 'closing', title: 'Closing', value: row => row.closing },
  {
    id: 'unitCost',
    title: 'Unit cost',
    // The bare number stays the column's value, and the currency is added only in what the cell
    // draws.
    value: row => row.unitCost,
    cell: row => formatOpsMoney(row.unitCost, currency),
    align: 'right',
  },
  {
    id: 'cost',
    title: 'Cost',
    // The cost comes with the row and is not multiplied out here.
    value: row => row.cost,
    cell: row => formatOpsMoney(row.cost, currency),
    align: 'right',
  },
];

/** What the kitchen has used on a day, and what a meal has cost. */
export function DailyConsumptionPage({ onView }: StockPageProps) {
  const { tz, settings, isSupervisor } = useKitchen();
  const clock = useFacilityClock(tz);
  // Empty means that no date was picked. Storing today's date instead would pin the page to it.
  const [chosen, setChosen] = useState('');
  // With nothing picked the page follows the facility's clock: when that moves from 4 to 5 March,
  // the day does too. A picked date stays, and emptying the date field leads back to today.
  const day = chosen || clock.day;
  // Compares the dates themselves, so picking today's date by hand also reads as today. It changes
  // the wording only, not what is loaded.
  const isToday = day === clock.day;
  // Undefined means that neither dialog is open. Both are given the day on show.
  const [open, setOpen] = useState<'print' | 'email'>();
  // The day is named as the choice as well as used in the request, so that the load belongs to
  // that day. The signal is passed on so that a request no longer wanted can be aborted.
  const used = useLoaded({
    choice: [day],
    load: signal => cateringService.consumption(day, signal),
    changes: ['catering-stock', 'catering'],
  });
  // Asks for the meals of the same day, since the cost per meal sets this count against the total
  // above.
  const board = useLoaded({ choice: [day], load: signal => cateringService.today({ date: day }, signal) });
  // The report's own currency goes first. The kitchen's setting fills in while the report is
  // loading or when it names none.
  const currency = used.data?.currency || settings.currency;
  // The total is the service's figure and not a sum of the rows made here. Until it is there it
  // counts as 0, which hides the cost per meal.
  const { total = 0 } = used.data ?? {};
  // A count of 0 hides the cost per meal too, so nothing is divided by zero. A total of 1200 over
  // 80 meals gives 15 for each.
  const count = board.data?.mealCount ?? 0;
  return (
    <>
      <StockHeader
        view="consumption"
        onView={onView}
        detail={`Goods used ${isToday ? 'today' : 'on this day'}, from stock issues and receipts.`}
      >
        <DateInput
          aria-label="Date"
          name="Date"
          w={150}
          max={clock.day}
          value={day}
          onChange={event => setChosen(event.target.value)}
        />
      </StockHeader>
      <div className="ml-ward">
        <PageCard title="Daily consumption" flush>
          <Loaded from={used} failed="What was used could not be loaded.">
            {({ rows }) => (
              <>
                <DataTable
                  label="Daily consumption"
                  rows={rows}
                  rowKey={row => row.name}
                  columns={columnsFor(currency)}
                  empty="Nothing used on this day."
                />
                {rows.length > 0 && (
                  <p className="ml-total">
                    <b>Total used</b>
                    <span>
                      <b>{formatOpsMoney(total, currency)}</b>
                    </span>
                  </p>
                )}
              </>
            )}
          </Loaded>
        </PageCard>
        <div className="ml-side">
          <PageCard title="Meals served">
            <Loaded
              from={board}
              also={[used]}
              skeleton={<SkeletonRows rows={4} />}
              failed="The meals could not be loaded."
            >
              {({ meals, wards, meal }) => (
                <>
                  <ul className="ml-meals">
                    {meals.map(each => (
                      <li key={each.meal}>
                        <b>{mealLabel(each.meal)}</b>
                        {each.approvedAt
                          ? `Approved ${formatOpsTime(each.approvedAt, tz)}`
                          : `Due ${each.serveAt}`}
                      </li>
                    ))}
                  </ul>
                  {wards.length > 0 && count > 0 && total > 0 && (
                    <p className="ml-quiet">
                      Cost per meal, {mealWord(meal)} count <b>{formatOpsMoney(total / count, currency)}</b>
                    </p>
                  )}
                </>
              )}
            </Loaded>
          </PageCard>
          <Below of={[used, board]}>
            <PageCard title="Print and send">
              <div className="ml-fields">
                <Button variant="default" onClick={() => setOpen('print')}>
                  Print daily consumption
                </Button>
                {isSupervisor && (
                  <Button variant="default" onClick={() => setOpen('email')}>
                    Email
                  </Button>
                )}
                <Alert color="info">
                  Built from {isToday ? "today's" : "that day's"} issues to the kitchen and deliveries
                  received. Nothing to fill in by hand.
                </Alert>
              </div>
            </PageCard>
          </Below>
        </div>
      </div>
      {open === 'print' && (
        <PdfPreviewModal
          title="Daily consumption"
          fileName={`Consumption ${day}.pdf`}
          load={() => cateringService.reportPdf('consumption', { date: day })}
          onClose={() => setOpen(undefined)}
        />
      )}
      {open === 'email' && (
        <CateringEmailReportDialog
          report="consumption"
          params={{ date: day }}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
