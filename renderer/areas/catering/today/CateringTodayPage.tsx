import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { formatOpsDateLong, formatOpsDateShort, formatOpsTime } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { onMilk } from '../services/bedMeal';
import type { Board, LateTrolley, WardRow } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { mealInHand } from '../services/mealInHand';
import { useKitchen } from '../shared/kitchen';
import { CATERING_COLLECTIONS, CATERING_MEALS, mealLabel, mealWord } from '../vocabulary';
import { ApproveCountModal } from './ApproveCountModal';
import { DispatchButton } from './DispatchButton';
import { PaperReceiptModal } from './PaperReceiptModal';
import { TodayWardDrawer } from './TodayWardDrawer';
import { flagsOf, isStatementSigned, type Stage, stageOf, withoutMeal } from './wardBeds';
import '../meals.css';

type Paper = { title: string; report: string; params: Record<string, string> };
/** With the meal for which it was opened: the board may go on to the next meanwhile. */
type Open = { meal: string } & (
  | { kind: 'approve' }
  | { kind: 'receipt'; date: string; ward: WardRow | LateTrolley }
);

/** A trolley changes within minutes, and so does who may eat. */
const EVERY_MS = 15_000;

const MEALS = CATERING_MEALS.map(value => ({ value, label: mealLabel(value) }));

const DIETS = ['normal', 'soft', 'special'];

/** Whether the kitchen has seen the ward sign, and by which count it cooks otherwise. */
function signature({ statement }: WardRow, zone: string | undefined): string {
  if (isStatementSigned(statement.status)) return `Signed ${formatOpsTime(statement.signedAt, zone)}`;
  return statement.date ? `count of ${formatOpsDateShort(statement.date)}` : 'no count';
}

interface Sent {
  /** When it was sent from this computer, which has not told its server yet. */
  waitsSince: string;
  stage: Stage;
}

/** How far each trolley has come, and the button that sends it. */
function stageColumn(
  sentOf: (row: WardRow) => Sent,
  zone: string | undefined,
  dispatchOf: (row: WardRow) => ReactNode,
): Column<WardRow> {
  return {
    id: 'stage',
    title: 'Trolley',
    width: 150,
    value: row => sentOf(row).stage,
    cell: row => {
      const { waitsSince, stage } = sentOf(row);
      const { receivedAt, receivedByName, dispatchedAt, outcome } = row.delivery;
      if (waitsSince)
        return (
          <CellLines>
            Dispatched {formatOpsTime(waitsSince, zone)}
            <small>Waiting to send</small>
          </CellLines>
        );
      if (stage === 'delivered')
        return (
          <CellLines>
            Delivered {formatOpsTime(receivedAt, zone)}
            <small>{receivedByName}</small>
            {outcome === 'issue' && (
              <span>
                <Tag color="critical">Problem reported</Tag>
              </span>
            )}
          </CellLines>
        );
      if (stage === 'on_the_way')
        return (
          <CellLines>
            Dispatched {formatOpsTime(dispatchedAt, zone)}
            <small>With ward</small>
          </CellLines>
        );
      if (row.totals.meals === 0 && !row.neededTrays) return <span className="ml-quiet">No trays</span>;
      return dispatchOf(row);
    },
  };
}

const wardColumns = (zone: string | undefined): Column<WardRow>[] => [
  {
    id: 'name',
    title: 'Ward',
    value: row => row.wardName,
    cell: row => (
      <CellLines>
        <b>{row.wardName}</b>
        <small>
          {flagsOf(row, zone).map(({ text, color }) => (
            <Tag key={text} color={color}>
              {text}
            </Tag>
          ))}{' '}
          {signature(row, zone)}
        </small>
      </CellLines>
    ),
  },
  { id: 'trays', title: 'Trays', value: row => row.totals.meals, cell: row => <b>{row.totals.meals}</b> },
  {
    id: 'fasting',
    title: 'No meal',
    value: withoutMeal,
    cell: row => (withoutMeal(row) ? <span className="ml-none">{withoutMeal(row)}</span> : '0'),
  },
  { id: 'normal', title: 'Normal', value: row => row.totals.normal },
  { id: 'soft', title: 'Soft', value: row => row.totals.soft },
  { id: 'special', title: 'Special', value: row => row.totals.special },
];

function tilesOf({ wards, totals }: Board) {
  const alerts = wards.flatMap(row => row.alerts);
  const safe = alerts.filter(({ flag }) => flag === 'clash').length;
  const fresh = wards.flatMap(row => row.fastingBeds).filter(({ isNew }) => isNew).length;
  const withSoft = wards.filter(row => row.totals.soft > 0).length;
  const patients = totals.patients ?? totals.meals + totals.fasting;
  const milk = onMilk(totals);
  const diets = Object.keys(totals.specialByType).length;
  return [
    {
      label: 'Trays',
      value: totals.meals,
      detail: `${counted(patients, 'patient')}${milk > 0 ? `, ${milk} on milk` : ''}`,
    },
    {
      label: 'No meal',
      value: wards.reduce((sum, row) => sum + withoutMeal(row), 0),
      detail: fresh > 0 ? `${fresh} new` : undefined,
    },
    {
      label: 'Safe meal',
      value: safe,
      color: safe > 0 ? 'critical' : undefined,
      detail: alerts.length > safe ? `${alerts.length - safe} to check` : undefined,
    },
    { label: 'Soft', value: totals.soft, detail: counted(withSoft, 'ward') },
    { label: 'Special', value: totals.special, detail: diets > 0 ? counted(diets, 'diet') : undefined },
  ];
}

/** The kitchen's day: one meal, a row a ward, and beside it who gets something else than the usual tray. */
export function CateringTodayPage({ onNavigate }: ScreenProps) {
  const { tz, isSupervisor } = useKitchen();
  const clock = useFacilityClock(tz);
  // Over midnight the day begins anew, with its first meal.
  const [choice, setChoice] = useState<{ day: string; meal: string }>();
  const chosen = choice?.day === clock.day ? choice.meal : undefined;
  // What it opened on stays while the kitchen is at it: others may finish that meal while somebody reads it.
  const [first] = useState<{ day?: string; meal?: string }>({});
  const [open, setOpen] = useState<Open>();
  const today = useLoaded({
    choice: [clock.day, chosen],
    load: async signal => {
      const known = first.day === clock.day ? first.meal : undefined;
      const read = (meal?: string) => cateringService.today({ date: clock.day, meal }, signal);
      const board = await read(chosen ?? known);
      // A form that is open is about the meal it was opened for.
      if (chosen || (known && open)) return board;
      const meal = mealInHand(board.meals, board.meal);
      // Asked for by its name also where the day began with it: each has a copy of its own, and trolleys leave after the
      // first. Without a connection there may be none of the next meal: the former one then stays.
      const present = meal === known ? board : await read(meal).catch(() => board);
      Object.assign(first, { day: clock.day, meal: present.meal });
      return present;
    },
    changes: CATERING_COLLECTIONS,
    every: EVERY_MS,
  });
  const { data: board } = today;
  const meal = chosen ?? board?.meal ?? 'lunch';
  const slot = board?.meals.find(each => each.meal === meal);
  const waiting = useWaitingWrites(['catering-kitchen']).filter(
    ({ fields }) => fields.date === clock.day && fields.meal === meal,
  );
  const approvedHere = waiting.find(({ fields }) => !fields.wardId);
  // On a slow line the board tells it seconds later: a second approval would be refused meanwhile.
  const [sent, setSent] = useState<{ day: string; meal: string; at: string }>();
  const sentAt = sent?.day === clock.day && sent.meal === meal ? sent.at : '';
  const approvedAt = slot?.approvedAt || String(approvedHere?.fields.at ?? sentAt);
  const isApproved = approvedAt !== '';
  const [paper, setPaper] = useState<Paper>();
  const panel = useSidePanel<WardRow>(undefined, row => row.wardId);
  const shown = board?.wards.find(row => row.wardId === panel.open?.wardId);

  const sentOf = (row: WardRow): Sent => ({
    waitsSince: row.delivery.dispatchedAt
      ? ''
      : String(waiting.find(({ fields }) => fields.wardId === row.wardId)?.fields.at ?? ''),
    stage: stageOf(row, isApproved),
  });
  const columns = useMemo(() => wardColumns(tz), [tz]);
  const allColumns = isApproved
    ? [
        // Beside an open ward there is room for what tells whether its trolley may leave.
        ...columns.filter(({ id }) => !shown || !DIETS.includes(id)),
        stageColumn(
          sentOf,
          tz,
          row =>
            board && (
              <DispatchButton
                key={meal}
                ward={row}
                date={clock.day}
                meal={meal}
                approvedAt={approvedAt}
                board={board}
                reload={today}
              />
            ),
        ),
      ]
    : columns;
  const print = (report: string, title: string, wardId?: string) =>
    setPaper({ report, title, params: { date: clock.day, meal, ...(wardId && { wardId }) } });
  const printCount = () => print('meal-count', `${mealLabel(meal)} count`);

  const times = slot && `Served at ${slot.serveAt} · changes close at ${slot.cutoffAt} · now ${clock.time}`;
  return (
    <>
      <PageHeader
        title={`${mealLabel(meal)}, ${formatOpsDateLong(clock.day).replace(/ \d+$/, '')}`}
        detail={times}
      >
        {isApproved ? (
          <>
            <Tag color="good">
              Count approved {formatOpsTime(approvedAt, tz)}
              {!slot?.approvedAt && approvedHere && ', waiting to send'}
            </Tag>
            <Button variant="default" onClick={printCount}>
              Print count
            </Button>
          </>
        ) : (
          board &&
          (isSupervisor ? (
            <Button onClick={() => setOpen({ kind: 'approve', meal })}>Approve {mealWord(meal)} count</Button>
          ) : (
            <Tag color="warning">Waiting approval</Tag>
          ))
        )}
        {/* Last: what stands beside them is another with each meal. */}
        <ViewTabs
          label="Meal"
          // Until the day is loaded none is shown as chosen: pressing it would choose nothing.
          value={chosen ?? board?.meal ?? ''}
          onChange={value => setChoice({ day: clock.day, meal: value })}
          options={MEALS}
        />
      </PageHeader>
      <WithSidePanel
        panel={
          shown && (
            <TodayWardDrawer
              key={`${shown.wardId} ${meal}`}
              ward={shown}
              date={clock.day}
              meal={meal}
              waitsSince={sentOf(shown).waitsSince}
              onNavigate={onNavigate}
              onPaperReceipt={() => setOpen({ kind: 'receipt', date: clock.day, ward: shown, meal })}
              onPrint={() => print('tray-labels', `Tray labels, ${shown.wardName}`, shown.wardId)}
              onClose={panel.close}
            />
          )
        }
      >
        <Loaded from={today} failed="The wards’ counts could not be loaded.">
          {shownBoard => (
            <>
              <StatTiles tiles={tilesOf(shownBoard)} />
              {shownBoard.unsignedWards.map(({ wardName, using }) => (
                <Alert key={wardName} color="warning" icon={<IconAlertTriangle size={18} />} mb="sm">
                  <b>{wardName} has not signed.</b>{' '}
                  {using ? `Its count of ${using} is used instead.` : 'There is no earlier count.'}
                </Alert>
              ))}
              {shownBoard.lateTrolleys.map(late => (
                <Alert key={late.wardId} color="warning" icon={<IconAlertTriangle size={18} />} mb="sm">
                  <b>
                    {late.wardName} has not signed for {mealWord(late.meal)} of{' '}
                    {formatOpsDateShort(late.date)}.
                  </b>{' '}
                  <Button
                    size="compact-sm"
                    variant="white"
                    onClick={() => setOpen({ kind: 'receipt', date: late.date, ward: late, meal: late.meal })}
                  >
                    Record paper receipt
                  </Button>
                </Alert>
              ))}
              {!shownBoard.menuPublished && (
                <Alert color="warning" icon={<IconAlertTriangle size={18} />} mb="sm">
                  <b>No published menu</b> for this meal, so allergies were not compared with it.
                </Alert>
              )}
              <PageCard flush>
                <DataTable
                  label="Wards"
                  rows={shownBoard.wards}
                  rowKey={row => row.wardId}
                  columns={allColumns}
                  empty="No ward is served yet. A Catering Supervisor chooses them in Settings."
                  onOpen={panel.show}
                  openLabel=""
                  openKey={shown?.wardId}
                />
              </PageCard>
              {shownBoard.requests.length > 0 && (
                <div className="ml-below">
                  <PageCard title="Ordered by departments for today" count={shownBoard.requests.length} flush>
                    <Rows label="Ordered by departments for today" rows={shownBoard.requests}>
                      {({ _id, time, occasion, department, people, dietaryNotes, notes, ...asked }) => (
                        <Row
                          key={_id}
                          title={`${time} ${occasion}, ${department}`}
                          detail={
                            <>
                              {[`${people ?? '?'} people`, asked.needs.join(', '), asked.location]
                                .filter(Boolean)
                                .join(' · ')}
                              {dietaryNotes && (
                                <div>
                                  Dietary needs: <b>{dietaryNotes}</b>
                                </div>
                              )}
                              {notes && <div>{notes}</div>}
                            </>
                          }
                          onOpen={() => onNavigate('requests', { request: _id })}
                        />
                      )}
                    </Rows>
                  </PageCard>
                </div>
              )}
            </>
          )}
        </Loaded>
      </WithSidePanel>
      {open?.kind === 'approve' && board && (
        <ApproveCountModal
          board={board}
          boardAt={today.loadedAt}
          date={clock.day}
          meal={open.meal}
          reload={today}
          onPrint={printCount}
          onApproved={() => setSent({ day: clock.day, meal: open.meal, at: serverNow().toISOString() })}
          onClose={() => setOpen(undefined)}
        />
      )}
      {open?.kind === 'receipt' && (
        <PaperReceiptModal
          ward={open.ward}
          date={open.date}
          meal={open.meal}
          reload={today}
          onClose={() => setOpen(undefined)}
        />
      )}
      {paper && (
        <PdfPreviewModal
          title={paper.title}
          fileName={`${paper.title} ${clock.day}.pdf`}
          load={() => cateringService.reportPdf(paper.report, paper.params)}
          onClose={() => setPaper(undefined)}
        />
      )}
    </>
  );
}
