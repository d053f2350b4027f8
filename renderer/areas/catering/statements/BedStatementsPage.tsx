/*
 * Shows one day's bed statements: which wards have signed, which have not, and what was amended
 * afterwards. Two loads for the same day feed it. The statements fill the table, the tabs and the
 * totals, while the day's record gives the amendments to check and the meal for the tray labels.
 * The side panel holds the opened ward, or otherwise the unsigned wards and the pending
 * amendments. Both loads go as one reload list to the drawer, the reminder, the acknowledgement
 * and the paper form, so an action in one place refreshes the others. A single state holds either
 * the paper form or a PDF preview.
 */
import { Alert, Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { formatOpsDateShort, formatOpsTime } from '#core/display/facilityTime';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { InTurn } from '#ui/data/InTurn';
import { Loaded } from '#ui/data/Loaded';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { useAllMixed } from '#ui/data/useAllThere';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { onMilk } from '../services/bedMeal';
import type { StatementRow } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { Acknowledge } from '../today/Acknowledge';
import { isStatementSigned } from '../today/wardBeds';
import { CATERING_COLLECTIONS, mealLabel } from '../vocabulary';
import { BedStatementDrawer } from './BedStatementDrawer';
import { PaperStatementModal } from './PaperStatementModal';
import '../meals.css';

/**
 * The tabs, the signature column, the unsigned list and the signed count all use this one test, so
 * a ward cannot be signed in one place and unsigned in another.
 */
const isSigned = ({ status }: StatementRow) => isStatementSigned(status);
/**
 * The same test filters the table and gives the number on the tab. The views overlap, so their
 * numbers need not add up: with 10 wards, 7 signed and 2 of those amended, the tabs read 10, 7, 3
 * and 2.
 */
const VIEWS = [
  { value: 'all', label: 'All', has: () => true },
  { value: 'signed', label: 'Signed', has: isSigned },
  { value: 'unsigned', label: 'Not signed', has: (row: StatementRow) => !isSigned(row) },
  { value: 'amended', label: 'Amended', has: (row: StatementRow) => row.amendments > 0 },
];

/**
 * These are column ids and must match the ids in the columns below. They are dropped while a ward
 * is open; patients and fasting stay.
 */
const DIETS = ['normal', 'soft', 'special'];

/**
 * The zone comes in as an argument because this runs outside the component, where the kitchen hook
 * cannot be called.
 */
const columnsFor = (zone: string | undefined): Column<StatementRow>[] => [
  {
    id: 'ward',
    title: 'Ward',
    // The plain value is the name alone; the tags exist only in the cell.
    value: row => row.wardName,
    // What is still to check takes precedence over what is merely amended. A ward with 3
    // amendments, 1 of them pending, shows "1 to check"; when none is pending it shows "Amended".
    // Without amendments there is no tag.
    cell: row => (
      <CellLines>
        <b>{row.wardName}</b>
        {row.amendments > 0 && (
          <span>
            {row.pendingAmendments > 0 ? (
              <Tag color="urgent">{row.pendingAmendments} to check</Tag>
            ) : (
              <Tag color="info">Amended</Tag>
            )}
          </span>
        )}
      </CellLines>
    ),
  },
  { id: 'patients', title: 'Patients', value: row => row.totals.patients },
  { id: 'normal', title: 'Normal', value: row => row.totals.normal },
  { id: 'soft', title: 'Soft', value: row => row.totals.soft },
  { id: 'special', title: 'Special', value: row => row.totals.special },
  { id: 'fasting', title: 'Fasting', value: row => row.totals.fasting },
  {
    id: 'signedBy',
    title: 'Signed by',
    value: row => row.signedByName,
    // A signed ward shows who signed and when, and the notes for paper and offline are added
    // independently, so both can appear. For an unsigned ward the colour depends on usingDate:
    // with a date an earlier count stands in and the tag is urgent, without one there is no count
    // at all and it is critical.
    cell: row =>
      isSigned(row) ? (
        <CellLines>
          {row.signedByName}
          <small>
            {formatOpsTime(row.signedAt, zone)}
            {row.status === 'paper' && ', on paper'}
            {row.signedOffline && ', offline'}
          </small>
        </CellLines>
      ) : (
        <CellLines>
          <span>
            <Tag color={row.usingDate ? 'urgent' : 'critical'}>Not signed</Tag>
          </span>
          {row.usingDate && <small>{formatOpsDateShort(row.usingDate)} count</small>}
        </CellLines>
      ),
  },
];

/**
 * The paper form keeps the row as it was when the button was pressed, so a reload behind it does
 * not change the open form. The PDF kind carries the report name and its parameters, which is all
 * that its load needs.
 */
type Open =
  | { kind: 'paper'; row: StatementRow }
  | { kind: 'pdf'; title: string; report: string; params: Record<string, string> };

/** Which wards have signed their list of the day, and what has changed since. */
export function BedStatementsPage({ onNavigate }: ScreenProps) {
  const { tz, isSupervisor } = useKitchen();
  const clock = useFacilityClock(tz);
  // Empty means today, and the date itself is stored only for another day. A page left open
  // therefore moves on with the clock from Monday to Tuesday, where a stored Monday would stay.
  // Clearing the date field also gives an empty string and so returns to today.
  const [chosen, setChosen] = useState('');
  const day = chosen || clock.day;
  // Tray labels and reminders are offered for the current day only. Printing statements and
  // recording a paper one remain possible for an earlier day.
  const isToday = day === clock.day;
  // The day stands in the choice as well as in the load, since the answer depends on it. Anything
  // further that the load comes to read belongs in both.
  const statements = useLoaded({
    choice: [day],
    load: signal => cateringService.statements(day, signal),
    changes: CATERING_COLLECTIONS,
  });
  // Despite the name this is the record of the chosen day, so on an earlier day the amendments are
  // those of that day. The drawer therefore receives it only when the chosen day is the current
  // one.
  const today = useLoaded({
    choice: [day],
    load: signal => cateringService.today({ date: day }, signal),
    changes: CATERING_COLLECTIONS,
  });
  // Who has not signed stands above the amendments, which must not move under somebody's pointer.
  const isSideThere = useAllMixed(statements, today);
  const [view, setView] = useState('all');
  const [open, setOpen] = useState<Open>();
  // An empty list stands in until there is data, so the filters below need no checks. The tab
  // counts test the data itself, so that they do not show 0 before anything has arrived.
  const rows = statements.data?.rows ?? [];
  // The assertion holds as long as the view is set only from the tabs, whose options are built
  // from the same list.
  const has = VIEWS.find(({ value }) => value === view)!.has;
  // Wards are told apart by wardId, as in the table, because a reload brings new row objects.
  const panel = useSidePanel<StatementRow>(undefined, row => row.wardId);
  // Looks up the current row, since the panel remembers the one that was clicked and its figures
  // may be old. The search covers all rows, so changing the tab does not close the ward. If the
  // day chosen next has no such ward, the panel falls back to the lists.
  const shown = rows.find(row => row.wardId === panel.open?.wardId);
  const columns = useMemo(() => columnsFor(tz), [tz]);

  // Pending amendments appear in both loads, as a tag in the table and as entries in the panel.
  // Reloading only one would let the two disagree.
  const reload = [statements, today];
  // The wording completes the header sentence while the statements are loading or when the cut off
  // is empty.
  const cutoff = statements.data?.cutoff || 'the breakfast cut off';
  // Counted over all rows and not over the open tab, so the panel and the signed count stay the
  // same whichever view is chosen.
  const unsigned = rows.filter(row => !isSigned(row));
  const pending = today.data?.pendingAmendments ?? [];
  // The totals come with the load and are not summed here. While a ward is unsigned the label
  // limits them to signed wards: with 9 of 12 signed it reads "Total, signed wards" and "9 of 12
  // signed".
  const totals = statements.data?.totals;
  // Adds the chosen day to each report. With no further parameters the statement report is asked
  // for without naming a ward; the drawer adds a wardId, and tray labels add the meal. The
  // caller's parameters are spread last, so a date among them would replace the chosen day.
  const print = (report: string, title: string, params: Record<string, string>) =>
    setOpen({ kind: 'pdf', report, title, params: { date: day, ...params } });
  return (
    <>
      <PageHeader
        title="Bed Statements"
        detail={`Each ward signs before ${cutoff}. Changes after signing come in as amendments.`}
      >
        <Button variant="default" onClick={() => print('bed-statement', 'Bed statements', {})}>
          Print all statements
        </Button>
        {/* Labels are those of who lies there now. */}
        {isToday && (
          <Button
            variant="default"
            disabled={!today.data}
            onClick={() =>
              print('tray-labels', `Tray labels, ${mealLabel(today.data!.meal)}`, { meal: today.data!.meal })
            }
          >
            Print tray labels
          </Button>
        )}
      </PageHeader>
      <WithSidePanel
        panel={
          shown ? (
            <BedStatementDrawer
              key={`${shown.wardId} ${day}`}
              row={shown}
              date={day}
              today={isToday ? today : undefined}
              onNavigate={onNavigate}
              onPrint={() =>
                print('bed-statement', `Bed statement, ${shown.wardName}`, { wardId: shown.wardId })
              }
              reload={reload}
              onClose={panel.close}
            />
          ) : (
            <div className="ml-side ml-beside">
              {isSideThere && (
                <>
                  <InTurn ready={!statements.loading}>
                    {() =>
                      unsigned.length > 0 && (
                        <PageCard title="Not signed" count={unsigned.length}>
                          {unsigned.map(row => (
                            <div key={row.wardId} className="ml-open">
                              <b>{row.wardName}</b>
                              <small>Cut off {cutoff}</small>
                              {isToday && <Remind ward={row} reload={reload} />}
                              {isSupervisor && (
                                <Button
                                  size="xs"
                                  variant="default"
                                  onClick={() => setOpen({ kind: 'paper', row })}
                                >
                                  Record paper statement
                                </Button>
                              )}
                            </div>
                          ))}
                        </PageCard>
                      )
                    }
                  </InTurn>
                  <PageCard title="Amendments" count={today.data && pending.length}>
                    <Loaded from={today} failed="The amendments could not be loaded.">
                      {() => (
                        <>
                          {pending.length === 0 && <p className="ml-quiet">Nothing to check.</p>}
                          {pending.map(({ _id, wardName, summary, createdAt, createdByName }) => (
                            <div key={_id} className="ml-open">
                              <b>{wardName}</b>
                              <small>{formatOpsTime(createdAt, tz)}</small>
                              <p>
                                {summary}. Changed by {createdByName}.
                              </p>
                              {isSupervisor && <Acknowledge amendmentId={_id} reload={reload} />}
                            </div>
                          ))}
                        </>
                      )}
                    </Loaded>
                  </PageCard>
                </>
              )}
            </div>
          )
        }
      >
        <PageCard flush>
          <Toolbar
            right={
              <DateInput
                aria-label="Date"
                name="Date"
                w={150}
                max={clock.day}
                value={day}
                onChange={event => setChosen(event.target.value === clock.day ? '' : event.target.value)}
              />
            }
          >
            <ViewTabs
              label="Statements"
              value={view}
              onChange={setView}
              options={VIEWS.map(({ value, label, has: fits }) => ({
                value,
                label,
                count: statements.data && rows.filter(fits).length,
              }))}
            />
          </Toolbar>
          <Loaded from={statements} failed="The statements could not be loaded.">
            {() => (
              <>
                <DataTable
                  label="Daily Bed Statements"
                  rows={rows.filter(has)}
                  rowKey={row => row.wardId}
                  // The panel has the diets of the ward that is open.
                  columns={shown ? columns.filter(({ id }) => !DIETS.includes(id)) : columns}
                  empty="No wards to show."
                  onOpen={panel.show}
                  openLabel=""
                  openKey={shown?.wardId}
                />
                {view === 'all' && totals && rows.length > 0 && (
                  <p className="ml-total">
                    <b>{unsigned.length === 0 ? 'Total' : 'Total, signed wards'}</b> {totals.patients}{' '}
                    patients · {totals.normal} normal · {totals.soft} soft · {totals.special} special ·{' '}
                    {totals.fasting} fasting{onMilk(totals) > 0 && ` · ${onMilk(totals)} on milk`}
                    <span>
                      {rows.length - unsigned.length} of {rows.length} signed
                    </span>
                  </p>
                )}
              </>
            )}
          </Loaded>
        </PageCard>
        {!isToday && (
          <Alert color="info" mt="sm">
            This is the list of {formatOpsDateShort(day)}.{' '}
            <Button variant="subtle" size="compact-sm" onClick={() => setChosen('')}>
              Back to today
            </Button>
          </Alert>
        )}
      </WithSidePanel>
      {open?.kind === 'paper' && (
        <PaperStatementModal row={open.row} date={day} reload={reload} onClose={() => setOpen(undefined)} />
      )}
      {open?.kind === 'pdf' && (
        <PdfPreviewModal
          title={open.title}
          fileName={`${open.title} ${day}.pdf`}
          load={() => cateringService.reportPdf(open.report, open.params)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}

/** Each ward by itself: several are reminded one right after the other. */
function Remind({
  ward: { wardId, wardName },
  reload,
}: {
  ward: StatementRow;
  reload: ActionOptions<unknown>['reload'];
}) {
  // Hooks cannot be called in a loop whose length changes, and the unsigned list shrinks as wards
  // sign. As a component each ward has its own action and busy state, so only the pressed button
  // shows as loading.
  const remind = useAction(() => cateringService.remindWard(wardId), {
    done: `Reminder sent to ${wardName}.`,
    reload,
    // The row has no place for an error text, so a failure is shown as a toast.
    onFailed: error => Toast.error(apiErrorMessage(error)),
  });
  return (
    <Button size="xs" variant="default" loading={remind.busy} onClick={() => void remind.run()}>
      Send reminder to ward
    </Button>
  );
}
