/*
 * Shows the dental plan visit by visit with its prices, and lets an editor reprice or move items,
 * complete a visit, record consent and add a scaling. Edits to an item are sent when its field
 * loses the focus, and each such request is noted in a shared set. Completing and consenting first
 * wait for that set, read the plan afresh, put it to the user, then read it again and stop if it
 * no longer matches what was confirmed. The actions share the list of things to reload and report
 * to the parent through onChanged.
 */
import { Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { BleedingRisk } from './BleedingRisk';
import {
  type DentalChartEntry,
  type DentalPlan,
  dentalPlanOf,
  differs,
  hasGrown,
  isSameVisit,
  itemsOf,
} from './dentalRecords';
import { toothName } from './teeth';

interface TreatmentPlanProps {
  departmentId: string;
  enrolmentId: string;
  patientId: string;
  /** Who agrees to it. */
  patient: string;
  /**
   * Without it the plan can still be read: the buttons and the bleeding risk disappear, and the
   * item fields turn into plain prices.
   */
  canEdit: boolean;
  plan: LoadedState<DentalPlan>;
  reload: readonly LoadedState<unknown>[];
  onChanged: () => void;
}

/**
 * A missing amount is a dash, while 0 is formatted as an amount. Whole sums drop the decimals and
 * others get two, so 120 is printed without and 120.5 with them.
 */
const money = (amount: number | undefined) =>
  amount === undefined ? '—' : formatMoney(amount, { decimals: Number.isInteger(amount) ? 0 : 2 });
/** The server's words for an item, with its tooth. */
const titleOf = ({ label, toothNumber }: DentalChartEntry) =>
  !toothNumber || label.includes(String(toothNumber)) ? label : `${toothNumber} · ${label}`;
/**
 * An entry without a tooth number, such as a scaling, concerns the whole mouth.
 */
const placeOf = ({ toothNumber }: DentalChartEntry) => (toothNumber ? toothName(toothNumber) : 'all teeth');
const items = (count: number) => counted(count, 'item');

/** What is planned, what it will cost, and what the patient has agreed to. */
export function TreatmentPlan(props: TreatmentPlanProps) {
  const { departmentId, enrolmentId, patientId, patient, canEdit, plan, reload, onChanged } = props;
  const prompt = usePrompt();
  /** A cost that was typed last is on its way while the next button is pressed. */
  const writes = useRef(new Set<Promise<unknown>>());
  // Leaving a field sends its value before the click on a button arrives, so that write is already
  // in the set here. allSettled also lets a failed write pass: the reading then simply shows what
  // the server holds.
  const read = async () => {
    await Promise.allSettled(writes.current);
    return dentalPlanOf(await departmentWorkspaceService.dentalTreatmentPlan(departmentId, enrolmentId));
  };
  const options = { reload, onDone: onChanged };

  const complete = useAction(
    async (visitNumber: number) => {
      // The question is built from this reading and not from the plan on the screen, so it
      // includes a cost or visit typed just before the click.
      const now = await read();
      const visit = now.visits.find(each => each.visitNumber === visitNumber);
      // The visit can be gone by now, for example when its last item was moved to another visit.
      if (!visit) throw new Error(`Visit ${visitNumber} has no open treatments any more.`);
      const isSure = await prompt.confirm({
        title: `Complete ${visit.label} of ${patient}?`,
        message: (
          <>
            These count as done today. Give what was not done another visit first.
            <ItemList of={visit.items} />
          </>
        ),
        confirmLabel: `All done: ${items(visit.items.length)}`,
      });
      if (!isSure) return '';
      // The question may stand open for a long time, so the visit is read once more and compared
      // with the one the user confirmed. A visit that has vanished in the meantime arrives here as
      // undefined.
      const latest = (await read()).visits.find(each => each.visitNumber === visitNumber);
      if (!isSameVisit(visit, latest))
        throw new Error(`${visit.label} has changed meanwhile. Look at it once more.`);
      // The request names the visit but none of its items. That is why the comparison has to come
      // first: an item added during the question would otherwise be completed without anyone
      // having confirmed it.
      await departmentWorkspaceService.completeDentalVisit(
        departmentId,
        enrolmentId,
        String(visitNumber),
        {},
      );
      return `${visit.label} completed`;
    },
    { ...options, done: said => said },
  );

  // Three readings take part: seen is the plan on the screen at the click, now is the one put to
  // the patient, and latest is the one just before recording. If seen and now differ, the dialog
  // says so and goes on with now, because its list and total already show the change.
  const consent = useAction(
    async (seen: DentalPlan) => {
      const now = await read();
      const isSure = await prompt.confirm({
        title: `${patient} agrees to ${money(now.outstandingTotal)}?`,
        message: (
          <>
            {differs(seen, now) && (
              <p className="dn-changed">
                <IconAlertTriangle size={14} aria-hidden /> The plan has changed while you were reading it.
                This is how it stands now:
              </p>
            )}
            <ItemList of={itemsOf(now)} />
          </>
        ),
        confirmLabel: 'Record consent',
      });
      if (!isSure) return '';
      const latest = await read();
      // Compared with now and not with seen, since now is what the patient agreed to. The request
      // after it carries neither items nor a total, so a difference has to stop it here.
      if (differs(now, latest))
        throw new Error('The plan has changed again. Read it to the patient once more.');
      await departmentWorkspaceService.captureDentalConsent(departmentId, enrolmentId, {});
      return 'Consent recorded';
    },
    { ...options, done: said => said },
  );

  // Sent without a tooth, a visit or a price. The button for it is offered only while no item of
  // the plan has the code "scaling".
  const polish = useAction(
    () =>
      departmentWorkspaceService.addDentalEntry(departmentId, enrolmentId, {
        kind: 'procedure',
        code: 'scaling',
      }),
    { ...options, done: 'Scaling and polishing planned' },
  );

  const data = plan.data;
  // Stays undefined until the plan has loaded. A plan whose treatments are all completed is not
  // empty: it keeps its estimate and the consent part, and only the button to record consent falls
  // away once nothing is outstanding.
  const isEmpty = data && data.visits.length === 0 && data.completed.length === 0;
  // Completing and consenting lock each other's buttons, because each puts a question to the user
  // about the plan as it was just read.
  const busy = complete.busy || consent.busy;
  return (
    <PageCard
      title="Treatment plan"
      flush
      tools={
        data &&
        !isEmpty && (
          <span className="dn-estimate">
            <b>{money(data.outstandingTotal)}</b> estimated · {items(data.itemsOutstanding)}
          </span>
        )
      }
    >
      <ActionError of={complete} />
      <ActionError of={consent} />
      <ActionError of={polish} />
      <Loaded from={plan} failed="The treatment plan could not be loaded.">
        {found => (
          <>
            {isEmpty && (
              <p className="dn-none">
                No procedures planned yet. Plan a procedure on the tooth chart above and it will appear here.
              </p>
            )}
            {canEdit && itemsOf(found).some(({ code }) => code === 'extraction') && (
              <BleedingRisk patientId={patientId} />
            )}
            {found.visits.map(visit => (
              <section key={visit.visitNumber ?? ''} className="dn-visit" aria-label={visit.label}>
                <header>
                  <h4>{visit.label}</h4>
                  <span>{money(visit.subtotal)}</span>
                  {canEdit && visit.visitNumber && (
                    <Button
                      size="compact-sm"
                      variant="subtle"
                      disabled={busy}
                      onClick={() => complete.run(visit.visitNumber!)}
                    >
                      Complete visit
                    </Button>
                  )}
                </header>
                <ul>
                  {visit.items.map(item => (
                    <PlanItem
                      key={item._id}
                      item={item}
                      canEdit={canEdit}
                      save={change => {
                        // Called directly and noted in the set in the same step, so there is no
                        // moment in which the request is under way but unknown to read.
                        const write = departmentWorkspaceService.updateDentalEntry(
                          departmentId,
                          enrolmentId,
                          item._id,
                          change,
                        );
                        writes.current.add(write);
                        const forget = () => void writes.current.delete(write);
                        // Both outcomes take the request out of the set, which would otherwise
                        // grow with each edit. Passing forget for the failure as well keeps this
                        // side branch from ending in an unhandled rejection.
                        write.then(forget, forget);
                        // The original promise goes back to PlanItem, so a failure still reaches
                        // the action there and is shown beside the item.
                        return write;
                      }}
                      reload={reload}
                      onChanged={onChanged}
                    />
                  ))}
                </ul>
              </section>
            ))}
            {!isEmpty && (
              <div className="dn-consent">
                <p>
                  {found.consent ? (
                    <>
                      ✓ Consent recorded {formatDay(found.consent.consentedAt)} ·{' '}
                      {money(found.consent.estimateTotal)} ({items(found.consent.itemCount ?? 0)})
                    </>
                  ) : (
                    'No consent recorded for this plan.'
                  )}
                  {hasGrown(found) && (
                    <em>
                      <IconAlertTriangle size={14} aria-hidden /> The plan has changed since.
                    </em>
                  )}
                </p>
                {canEdit && found.itemsOutstanding > 0 && (
                  <Button size="xs" variant="light" disabled={busy} onClick={() => consent.run(found)}>
                    Record consent
                  </Button>
                )}
              </div>
            )}
            {canEdit && !itemsOf(found).some(({ code }) => code === 'scaling') && (
              <div className="dn-consent">
                <Button size="xs" variant="subtle" loading={polish.busy} onClick={() => polish.run()}>
                  + Scaling and polishing
                </Button>
              </div>
            )}
            {found.completed.length > 0 && (
              <details className="dn-done">
                <summary>
                  Completed procedures ({found.itemsCompleted}) · {money(found.completedCost)}
                </summary>
                <ul>
                  {found.completed.map(item => (
                    <li key={item._id}>
                      <span>
                        {titleOf(item)} <small>{placeOf(item)}</small>
                      </span>
                      <span>{money(item.estimatedCost)}</span>
                      <span>{item.completedAt && formatDay(item.completedAt)}</span>
                    </li>
                  ))}
                </ul>
              </details>
            )}
          </>
        )}
      </Loaded>
    </PageCard>
  );
}

/** Tooth, side and price in words, to be read aloud. What has no price yet is not in the sum. */
const ItemList = ({ of: list }: { of: readonly DentalChartEntry[] }) => (
  <ul className="dn-items">
    {list.map(item => (
      <li key={item._id}>
        <b>{titleOf(item)}</b> · {placeOf(item)} ·{' '}
        {item.estimatedCost === undefined ? 'no price yet' : money(item.estimatedCost)}
      </li>
    ))}
  </ul>
);

interface PlanItemProps {
  item: DentalChartEntry;
  canEdit: boolean;
  /**
   * One field at a time: a new visit number does not send the cost along, so the two requests of
   * an item cannot overwrite each other's field.
   */
  save: (change: { estimatedCost: number } | { visitNumber: number }) => Promise<unknown>;
  reload: readonly LoadedState<unknown>[];
  onChanged: () => void;
}

function PlanItem({ item, canEdit, save, reload, onChanged }: PlanItemProps) {
  const { estimatedCost, visitNumber, status } = item;
  const label = titleOf(item);
  // Undefined means that nothing is being typed and the stored price is shown; an empty text means
  // that the field was cleared, and a number is what was typed.
  const [cost, setCost] = useState<number | ''>();
  // Follows the same three states as the cost.
  const [visit, setVisit] = useState<number | ''>();
  // One for each: the visit is often typed while the cost is on its way.
  const priced = useAction(save, {
    reload,
    done: false,
    // The typed value is let go only once it has been saved, after which the field shows the
    // stored price again. When a save fails the typing stays in the field next to its error.
    onDone: () => {
      setCost(undefined);
      onChanged();
    },
  });
  const moved = useAction(save, {
    reload,
    done: false,
    onDone: () => {
      setVisit(undefined);
      onChanged();
    },
  });
  // Runs when the field loses the focus and sends only a real change. With a stored price of 80,
  // leaving 80 sends nothing, and neither does leaving an unpriced field empty. Typing 95 sends
  // 95, and clearing the 80 sends 0, which the list shows as free.
  const leaveCost = () => {
    if (cost === undefined || cost === (estimatedCost ?? '')) return setCost(undefined);
    void priced.run({ estimatedCost: cost || 0 });
  };
  // An empty field, 0, the present visit and numbers above 99 are not sent, and the field falls
  // back to the stored visit. For an item on visit 2, typing 3 sends 3, while typing 120 brings
  // back the 2.
  const leaveVisit = () => {
    if (!visit || visit === visitNumber || visit > 99) return setVisit(undefined);
    void moved.run({ visitNumber: visit });
  };
  // What is typed goes before what is stored, and a cleared field counts as typed, so it stays
  // empty instead of jumping back to the old value. The free tag follows the same order and thus
  // appears while a 0 is still being typed. Without editing rights a price of 0 reads "free" and a
  // missing one is a dash.
  return (
    <li>
      <div>
        <b>{label}</b> {status === 'in_progress' && <Tag color="info">in progress</Tag>}
        <small>{placeOf(item)}</small>
        <ActionError of={priced} />
        <ActionError of={moved} />
      </div>
      {canEdit ? (
        <>
          <MoneyInput
            size="xs"
            w={92}
            aria-label={`Cost for ${label}`}
            placeholder="no price"
            // What is typed while the last one is on its way would not be sent.
            disabled={priced.busy}
            value={cost ?? estimatedCost ?? ''}
            onChange={setCost}
            onBlur={leaveCost}
          />
          {(cost ?? estimatedCost) === 0 && <Tag color="good">free</Tag>}
          <NumberField
            size="xs"
            w={66}
            leftSection="visit"
            leftSectionWidth={38}
            aria-label={`Visit for ${label}`}
            min={1}
            max={99}
            decimals={0}
            disabled={moved.busy}
            value={visit ?? visitNumber ?? ''}
            onChange={setVisit}
            onBlur={leaveVisit}
          />
        </>
      ) : (
        <span>{estimatedCost === 0 ? 'free' : money(estimatedCost)}</span>
      )}
    </li>
  );
}
