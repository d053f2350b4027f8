/*
 * Shows one ward's meal in a side panel, from two sources. Counts, alerts, fasts, amendments and
 * delivery come with the board's row and are there at once; the lines of the statement, with the
 * special diets, are loaded here for the day that the statement belongs to. Both go through
 * bedsOfWard into the list of beds, so the list can be drawn before the lines arrive and grows
 * when they do. Printing, paper receipts and closing are left to the caller's callbacks.
 */
import { Alert, Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { formatOpsDateShort, formatOpsTime } from '#core/display/facilityTime';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import type { Navigate } from '#ui/shell/views';
import { onMilk } from '../services/bedMeal';
import type { Delivery, WardRow } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { messageTo, useKitchen } from '../shared/kitchen';
import { CATERING_COLLECTIONS, mealWord } from '../vocabulary';
import { Acknowledge } from './Acknowledge';
import { BedList } from './BedList';
import { bedsOfWard, isStatementSigned } from './wardBeds';

interface TodayWardDrawerProps {
  ward: WardRow;
  date: string;
  meal: string;
  /** When its trolley was sent from this computer, which has not told its server yet. */
  waitsSince: string;
  onNavigate: Navigate;
  onPaperReceipt: () => void;
  onPrint: () => void;
  onClose: () => void;
}

/**
 * Tells the last step of a delivery in words. A paper receipt with a problem reads like "12:10,
 * Name (paper). Problem: one tray short".
 */
function received(
  { receivedAt, receivedByName, receiptSource, outcome, note, dispatchedAt }: Delivery,
  tz?: string,
) {
  // Without a receipt the dispatch decides: a trolley that has left waits for a nurse, one that
  // has not left has nothing to be received.
  if (!receivedAt) return dispatchedAt ? 'Waiting for nurse' : 'Not yet';
  const by = `${formatOpsTime(receivedAt, tz)}, ${receivedByName}${receiptSource === 'paper' ? ' (paper)' : ''}`;
  return outcome === 'issue' ? `${by}. Problem: ${note}` : by;
}

/**
 * An empty time means that the step has not happened, and then the name is not shown either.
 */
const step = (at: string, name: string, tz?: string) =>
  at ? `${formatOpsTime(at, tz)}, ${name}` : 'Not yet';

/** One ward's meal: who must not eat, who must eat something else, what has changed, and where the trolley is. */
export function TodayWardDrawer(props: TodayWardDrawerProps) {
  const { ward, date, meal, waitsSince, onNavigate, onPaperReceipt, onPrint, onClose } = props;
  const { tz, isSupervisor } = useKitchen();
  const { wardId, wardName, totals, statement, delivery, amendments, notes } = ward;
  // Also true for a count on paper, so the alert for unsigned wards and the one for paper never
  // show together.
  const isSigned = isStatementSigned(statement.status);
  // An earlier statement may stand in for today's. With a statement date of 2026-03-03 and a board
  // date of 2026-03-04, the lines of 3 March are asked for, and bedsOfWard gets that day as
  // signedOn so that it can name it beside the diets taken from them.
  const asked = statement.date || date;
  // The only case left out is a missing statement that names no date: then there is no day whose
  // lines could be asked for. A missing one with a date still loads the earlier lines.
  const detail = useLoaded({
    choice: [wardId, asked],
    load: signal => cateringService.statementDetail(wardId, asked, signal),
    when: statement.status !== 'missing' || Boolean(statement.date),
    changes: CATERING_COLLECTIONS,
  });
  // As long as there is no data this is empty, not an error: beds that fast or have an alert are
  // known from the row and still appear, while diets known from the lines alone are absent.
  const lines = detail.data?.statement?.lines ?? [];
  // withSoft is left out, so a light or soft tray without a note, an allergy or a new change is
  // not listed; the quiet line under the list gives their number instead.
  const beds = bedsOfWard(ward, lines, { zone: tz, today: date, signedOn: asked });
  // Where the row tells no number of patients, it is made up of meals and fasting: 11 trays and 2
  // fasting give 13. A told number of 0 is kept.
  const patients = totals.patients ?? totals.meals + totals.fasting;
  // Comes from the loaded statement, not from the row. Until it is there the message button of a
  // signed ward stands disabled, and it goes away if loading ends without a signer.
  const signedBy = detail.data?.statement?.signedBy;
  // Counts acknowledged changes too. The leading space joins it to the sentence about the
  // signature, the one place where it is used.
  const since = amendments.length > 0 ? ` ${counted(amendments.length, 'change')} since.` : '';
  // The paper receipt is offered only between dispatch and receipt as the row tells them;
  // waitsSince alone does not bring up the button, though it takes precedence in the delivery
  // facts.
  return (
    <SidePanel
      title={`${wardName}, ${mealWord(meal)}`}
      sub={
        isSigned
          ? `Statement signed ${formatOpsTime(statement.signedAt, tz)} by ${statement.signedByName}.${since}`
          : 'Statement not signed today.'
      }
      onClose={onClose}
      foot={
        <>
          <Button variant="default" leftSection={<IconPrinter size={16} />} onClick={onPrint}>
            Print tray labels
          </Button>
          {(signedBy || (isSigned && detail.loading)) && (
            <Button
              variant="default"
              disabled={!signedBy}
              onClick={() =>
                signedBy &&
                messageTo(onNavigate, {
                  userId: signedBy,
                  displayName: detail.data?.statement?.signedByName ?? '',
                  about: `${wardName}, ${mealWord(meal)}, ${formatOpsDateShort(date)}`,
                })
              }
            >
              Message ward nurse
            </Button>
          )}
          {delivery.dispatchedAt && !delivery.receivedAt && (
            <Button variant="default" onClick={onPaperReceipt}>
              Record paper receipt
            </Button>
          )}
        </>
      }
    >
      <p className="ml-sum">
        <b>{patients}</b> patients − <b>{totals.fasting}</b> fasting
        {onMilk(totals) > 0 && (
          <>
            {' '}
            − <b>{onMilk(totals)}</b> on milk
          </>
        )}{' '}
        = <strong>{totals.meals} trays</strong>
      </p>
      {!isSigned && (
        <Alert color="warning">
          {statement.date
            ? `The count and the special diets are those of ${formatOpsDateShort(statement.date)}. Who must not eat is known as of now.`
            : 'This ward has no earlier count. The beds below are those of now.'}
        </Alert>
      )}
      {statement.status === 'paper' && (
        <Alert color="info">The ward counted on paper. The beds below are those of now.</Alert>
      )}
      {notes.map(note => (
        <Alert key={note} color="warning">
          {note}
        </Alert>
      ))}
      <BedList beds={beds} />
      {detail.waiting ? null : (
        <Loaded
          from={detail}
          failed="The ward’s statement could not be loaded: special diets are missing above."
        >
          {() => (
            <p className="ml-quiet">
              {totals.soft} light or soft · {totals.normal} normal
            </p>
          )}
        </Loaded>
      )}
      {amendments.length > 0 && (
        <section className="ml-history">
          <h3>Changed since the {isSigned ? 'statement' : 'approval'}</h3>
          <ul>
            {amendments.map(
              ({ _id, summary, createdAt, createdByName, afterCutoff, acknowledgedAt, reply }) => (
                <li key={_id}>
                  <div>
                    {summary}
                    <small>
                      {formatOpsTime(createdAt, tz)}, {createdByName}
                      {afterCutoff && ', after the cut off'}
                      {!acknowledgedAt && ', not acknowledged'}
                      {reply && `. Answered: ${reply}`}
                    </small>
                    {isSupervisor && !acknowledgedAt && <Acknowledge amendmentId={_id} reload={detail} />}
                  </div>
                </li>
              ),
            )}
          </ul>
        </section>
      )}
      <Below of={[detail]}>
        <section className="ml-history">
          <h3>Delivery</h3>
          <FactList
            facts={[
              ['Prepared', step(delivery.preparedAt, delivery.preparedByName, tz)],
              [
                'Dispatched',
                waitsSince
                  ? `${formatOpsTime(waitsSince, tz)}, waiting to send`
                  : step(delivery.dispatchedAt, delivery.dispatchedByName, tz),
              ],
              ['Received on the ward', received(delivery, tz), true],
            ]}
          />
          <p className="ml-quiet">
            The nurse who takes the trolley signs in Ward Meals. If the ward signs the printed sheet instead,
            record it here.
          </p>
        </section>
      </Below>
    </SidePanel>
  );
}
