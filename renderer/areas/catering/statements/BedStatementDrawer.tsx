/*
 * Shows one ward's bed statement in a side panel, with its history, its beds and the changes that
 * the kitchen still has to acknowledge. The row's status decides which day's statement is loaded:
 * the day shown if it is signed, otherwise the earlier one in use. That detail feeds the history,
 * the open amendments and the button to message the signer. With a board for today, the beds show
 * what comes at the next meal; without one, they show what was signed and how it changed.
 */
import { Alert, Button } from '@mantine/core';
import { formatOpsDateLong, formatOpsDateShort, formatOpsTime } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { SidePanel } from '#ui/page/SidePanel';
import type { Navigate } from '#ui/shell/views';
import { mealsFasted } from '../services/bedMeal';
import type {
  Amendment,
  Board,
  StatementDetail,
  StatementLine,
  StatementRow,
} from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { messageTo, useKitchen } from '../shared/kitchen';
import { BedList } from '../today/BedList';
import { bedsOfWard, isStatementSigned } from '../today/wardBeds';
import { CATERING_COLLECTIONS, DIET_COLORS, dietLabel, mealWord } from '../vocabulary';
import { dietOfLine } from '../ward-meals/wardMealRules';

interface BedStatementDrawerProps {
  row: StatementRow;
  /**
   * The day the panel is about, which is not always the day of the statement it shows.
   */
  date: string;
  /** The kitchen's day, unless an earlier one is shown: what each bed gets by now. */
  today?: LoadedState<Board>;
  onNavigate: Navigate;
  onPrint: () => void;
  /**
   * Other loaded lists that have to follow once amendments are acknowledged.
   */
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/** The trays that a fast took on a day that is over: black is for who gets none now. */
function Fasted({ line, date }: { line: StatementLine; date: string }) {
  const { settings, tz } = useKitchen();
  // The meals of that day which fell into the fast, by the kitchen's meal times and time zone.
  const without = mealsFasted(line, date, settings.mealTimes, tz);
  // With three meal times, three fasted meals are the whole day and the tag names only the date;
  // with two, it lists them. At least 1 is required, so an empty list of times never makes a day
  // without fasted meals whole.
  const isWhole = without.length === Math.max(1, settings.mealTimes.length);
  // A normal diet is left out beside a fast, but stays if the fast took no meal, so that something
  // is always shown.
  return (
    <>
      {line.diet !== 'normal' || without.length === 0 ? <Diet of={line} /> : null}{' '}
      {without.length > 0 && (
        <Tag color="neutral">
          Fasted on {formatOpsDateShort(date)}
          {!isWhole && `: ${without.map(mealWord).join(', ')}`}
        </Tag>
      )}
    </>
  );
}

const Diet = ({ of: line }: { of: StatementLine }) => (
  <Tag color={DIET_COLORS[line.diet]}>{dietOfLine(line)}</Tag>
);

/** What a patient got in the end, where the ward had changed it. */
function Changed({ by: { line, createdAt }, tz }: { by: Amendment; tz?: string }) {
  // An amendment without a line means that the patient is no longer in the ward, so only the time
  // is told.
  if (!line) return <Tag color="neutral">Left {formatOpsTime(createdAt, tz)}</Tag>;
  // The order matters: a safe meal is named before a fast, and a fast before the diet, because a
  // line can hold all three.
  const what =
    line.serve === 'safe'
      ? `safe meal, no ${line.without.join(', ')}`
      : line.fasting
        ? 'fasting'
        : dietLabel(line.diet, line.specialDiet);
  // Lowered because it continues a sentence, as in "Then fasting".
  return <Tag color="info">Then {what.toLowerCase()}</Tag>;
}

interface BedsNowProps {
  board: Board;
  wardId: string;
  lines: readonly StatementLine[];
  /**
   * The day of the statement that the lines come from, which can be before the board's day.
   */
  signedOn: string;
}

/** What each bed gets at the meal that comes next, as board, labels and trolley say it. */
function BedsNow({ board, wardId, lines, signedOn }: BedsNowProps) {
  const { tz } = useKitchen();
  const row = board.wards.find(each => each.wardId === wardId);
  // A ward that is not on the board gets no section at all, rather than the claim that all its
  // beds get the normal tray.
  if (!row) return null;
  // Puts the ward's row on the board together with the signed lines. No beds in the result means
  // that none differs from the normal tray.
  const beds = bedsOfWard(row, lines, { zone: tz, today: board.date, signedOn, withSoft: true });
  return (
    <>
      <section className="ml-history">
        <h3>What comes for {mealWord(board.meal)}</h3>
        {beds.length === 0 && <p className="ml-quiet">The normal tray for every bed</p>}
      </section>
      {beds.length > 0 && <BedList beds={beds} />}
    </>
  );
}

/**
 * The beds of a day that is shown without a board: only those that differ are listed, the rest are
 * counted.
 */
function Beds({
  detail: { statement, amendments },
  date,
  tz,
}: {
  detail: StatementDetail;
  date: string;
  tz: string | undefined;
}) {
  // The last amendment in the list wins when a patient was changed more than once. The test for an
  // id keeps an empty one from matching amendments that name no patient.
  const changeOf = (patientId: string) =>
    amendments.findLast(each => patientId && each.patientId === patientId);
  // Lines without a patient are dropped first; otherwise empty beds would be counted among those
  // on normal diet.
  const lines = (statement?.lines ?? []).filter(({ patientId }) => patientId);
  // A bed is listed for its diet, its fast or a later change. Somebody changed back to normal is
  // therefore still shown, with what came before.
  const different = lines.filter(
    line =>
      dietOfLine(line) !== dietLabel('normal') || line.fasting || changeOf(line.patientId) !== undefined,
  );
  // Of 30 patients with 4 listed, 26 are summed up below the list.
  const others = lines.length - different.length;
  return (
    <section className="ml-history">
      <h3>Beds</h3>
      <p className="ml-quiet">Showing changes and diets other than normal</p>
      <ul>
        {different.map(line => {
          // A change comes before a fast: the line then shows what was signed and what followed,
          // not which meals were fasted.
          const change = changeOf(line.patientId);
          return (
            <li key={line.patientId}>
              <div>
                <b>{line.bedLabel}</b> {line.patientName}
              </div>
              <span>
                {change ? (
                  <>
                    Before: {line.fasting ? 'fasting' : dietOfLine(line).toLowerCase()}{' '}
                    <Changed by={change} tz={tz} />
                  </>
                ) : line.fasting ? (
                  <Fasted line={line} date={statement?.date || date} />
                ) : (
                  <Diet of={line} />
                )}
              </span>
            </li>
          );
        })}
      </ul>
      {others > 0 && <p className="ml-quiet">{others} more beds on normal diet</p>}
    </section>
  );
}

/**
 * The signature comes first, then the amendments in the order they were loaded. Without a
 * statement only the amendments remain. A statement of another day than the one shown is marked as
 * provisional.
 */
function History({
  detail: { statement, amendments },
  date,
  tz,
}: {
  detail: StatementDetail;
  date: string;
  tz?: string;
}) {
  return (
    <section className="ml-history">
      <h3>History</h3>
      <ul>
        {statement && (
          <li>
            <div>
              <b>{statement.source === 'paper' ? 'Paper statement' : 'Signed'}</b> by {statement.signedByName}
              . {statement.totals.patients} patients.
              {statement.date &&
                statement.date !== date &&
                ` From ${formatOpsDateShort(statement.date)}, provisional.`}
            </div>
            <small>{formatOpsTime(statement.signedAt, tz)}</small>
          </li>
        )}
        {amendments.map(
          ({ _id, createdByName, createdAt, meal, summary, afterCutoff, acknowledgedAt, reply }) => (
            <li key={_id}>
              <div>
                <b>Amended</b> by {createdByName}, {mealWord(meal)}. {summary}
                {afterCutoff && (
                  <small>
                    After the {mealWord(meal)} cut off, so the kitchen needs to know.{' '}
                    <Tag color={acknowledgedAt ? 'good' : 'urgent'}>
                      {acknowledgedAt ? 'Acknowledged' : 'Not acknowledged'}
                    </Tag>
                    {reply && ` ${reply}`}
                  </small>
                )}
              </div>
              <small>{formatOpsTime(createdAt, tz)}</small>
            </li>
          ),
        )}
      </ul>
    </section>
  );
}

/** One ward's statement of a day: who signed what, and what has changed since. */
export function BedStatementDrawer(props: BedStatementDrawerProps) {
  const { row, date, today, onNavigate, onPrint, reload, onClose } = props;
  const { tz, isSupervisor } = useKitchen();
  const { wardId, wardName, totals } = row;
  // If the ward hasn't signed for 2026-03-04 but 2026-03-03 is in use, the statement of the 3rd is
  // loaded. If there is no earlier one either, this is empty: nothing is loaded and a warning
  // stands in the panel.
  const asked = isStatementSigned(row.status) ? date : row.usingDate;
  const detail = useLoaded({
    choice: [wardId, asked],
    when: Boolean(asked),
    load: signal => cateringService.statementDetail(wardId, asked, signal),
    changes: CATERING_COLLECTIONS,
  });
  // Only changes after the cut off need an answer, and only until they have one. This list also
  // decides whether a supervisor sees the button.
  const open = (detail.data?.amendments ?? []).filter(each => each.afterCutoff && !each.acknowledgedAt);
  const acknowledge = useAction(
    async () => {
      // One after the other, each waiting for the one before. If a call fails, the loop stops
      // there; those already acknowledged stay so.
      for (const { _id } of open) await cateringService.acknowledge(_id);
    },
    { done: 'Acknowledged.', reload: [detail, ...reload] },
  );
  // Undefined until the detail has loaded. Meanwhile the message button is drawn but disabled;
  // afterwards it stays only if the statement names who signed.
  const signer = detail.data?.statement;
  return (
    <SidePanel
      title={wardName}
      sub={`Daily Bed Statement, ${formatOpsDateLong(date)}`}
      onClose={onClose}
      foot={
        <>
          {(signer ? signer.signedBy : detail.loading) && (
            <Button
              variant="default"
              disabled={!signer}
              onClick={() =>
                signer &&
                messageTo(onNavigate, {
                  userId: signer.signedBy,
                  displayName: signer.signedByName,
                  about: `${wardName}, bed statement, ${formatOpsDateShort(date)}`,
                })
              }
            >
              Message ward nurse
            </Button>
          )}
          <Button variant="default" onClick={onPrint}>
            Print statement
          </Button>
          {isSupervisor && open.length > 0 && (
            <Button loading={acknowledge.busy} onClick={() => acknowledge.run()}>
              Acknowledge {open.length === 1 ? 'amendment' : 'amendments'}
            </Button>
          )}
        </>
      }
    >
      <ActionError of={acknowledge} />
      <p className="ml-sum">
        <b>{totals.patients}</b> patients · <b>{totals.normal}</b> normal · <b>{totals.soft}</b> soft ·{' '}
        <b>{totals.special}</b> special · <b>{totals.fasting}</b> fasting
      </p>
      {!asked && <Alert color="warning">This ward has not signed and there is no earlier statement.</Alert>}
      <Loaded from={detail} failed="The statement could not be loaded.">
        {found => (
          <>
            <History detail={found} date={date} tz={tz} />
            {!today && <Beds detail={found} date={date} tz={tz} />}
          </>
        )}
      </Loaded>
      {today && (
        <Loaded from={today} failed="What each bed gets could not be loaded.">
          {board => (
            <BedsNow board={board} wardId={wardId} lines={signer?.lines ?? []} signedOn={asked || date} />
          )}
        </Loaded>
      )}
    </SidePanel>
  );
}
