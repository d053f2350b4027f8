/*
 * Lets a nurse sign for a trolley that has reached the ward. The bed lines are turned into tray
 * counts, things to check and beds that should get no tray, and the nurse ticks the checks and
 * picks an outcome. The draft holds ticks, outcome and note until submit, when receiveDelivery
 * gets the outcome and note with the ward, date and meal. A trolley from an earlier day goes the
 * same way but without bed lines, because today's patients do not describe it.
 */
import { Button, Checkbox, TextInput } from '@mantine/core';
import { IconAlertTriangle, IconBan } from '@tabler/icons-react';
import { facilityNow, formatOpsDateLong, formatOpsTime } from '#core/display/facilityTime';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { countWardMeals } from '../services/bedMeal';
import type { WardMealSlot, WardMealsView } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { fastInWords } from '../services/fasting';
import { mealLabel, mealWord } from '../vocabulary';
import { trolleyChecks } from './wardMealRules';

interface ReceiveTraysDialogProps {
  view: WardMealsView;
  slot: Pick<WardMealSlot, 'meal' | 'delivery'>;
  /** The day of the meal, where it is not today's. */
  day?: string;
  userName: string;
  zone: string | undefined;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

const OUTCOMES = [
  { value: 'correct', label: 'All correct' },
  { value: 'issue', label: 'Something is wrong' },
];

/** The trolley stands on the ward: a nurse looks at what could harm somebody, then signs for it. */
export function ReceiveTraysDialog(props: ReceiveTraysDialogProps) {
  const { view, slot, day, userName, zone, reload, onClose } = props;
  const { ward } = view;
  // The date that is signed for. A late trolley brings its own day, and today's takes the day of
  // the view; the same value goes into the saved record and into the text that describes it.
  const date = day ?? view.date;
  // Who lies there now, and what is cooked today, say nothing of yesterday's trays.
  const lines = day ? [] : view.lines;
  const { meal, delivery } = slot;
  // For an earlier day these counts come from an empty list and mean nothing, which is why the
  // subtitle then shows the date in their place.
  const { meals: trays, normal, soft, special } = countWardMeals(lines, meal);
  const { checks, fasting, milk } = trolleyChecks(lines, meal);
  // Lines are the same objects as in milk, and the list further down relies on that:
  // milk.includes(line) compares by identity to choose between the milk wording and the fasting
  // wording. Copying the lines here would make a baby on milk read as fasting.
  const without = [...fasting, ...milk];
  const draft = useDraft({
    first: { done: [] as string[], outcome: null as string | null, note: '' },
    // An outcome must be chosen, and a problem needs words. The note is trimmed first, so one made
    // of spaces still counts as missing; with All correct the note may stay empty.
    check: ({ outcome, note }) => ({
      ...(!outcome && { outcome: 'Was everything right?' }),
      ...(outcome === 'issue' && !note.trim() && { note: 'Say what was wrong so catering can fix it.' }),
    }),
    // The ticks in done are not sent. They only decide whether the button opens, so the record
    // holds the outcome and the note but not which checks were made.
    save: ({ outcome, note }) =>
      cateringService.receiveDelivery(
        { date, meal, wardId: ward.id, outcome: outcome ?? '', note },
        `${mealLabel(meal)} received on ${ward.name || 'the ward'}, ${date}`,
      ),
    done: 'Delivery signed for.',
    reload,
    onDone: onClose,
  });
  // done keeps the keys of the ticked checks, not a count, so a check that appears after a reload
  // is unticked and closes the button again. With two checks and one ticked, All correct cannot be
  // signed, while a reported problem can. With no checks, every() is true and the outcome alone is
  // enough.
  const { done, outcome } = draft.values;
  // A change that came while the trolley was looked at adds a tray to look at.
  const isReady =
    outcome === 'issue' || (outcome === 'correct' && checks.every(({ key }) => done.includes(key)));
  // Worked out at each render for the signature line only. It is not part of what save sends.
  const now = facilityNow(zone);
  // An empty name makes this an empty string, so the subtitle then stops after the dispatch time.
  const by = delivery.dispatchedByName && ` by ${delivery.dispatchedByName}`;
  return (
    <Dialog
      title={`Receive ${mealWord(meal)}`}
      sub={[
        ward.name,
        `Dispatched ${formatOpsTime(delivery.dispatchedAt, zone)}${by}`,
        day
          ? formatOpsDateLong(day)
          : `${trays} meals: ${normal} normal, ${soft} light or soft, ${special} special`,
      ].join(' · ')}
      size={720}
      onClose={onClose}
      onSubmit={draft.submit}
      onLeave={draft.leave}
      busy={draft.busy}
      foot={leave => (
        <>
          <p className="ml-sign">
            <b>Received by {userName}</b>
            {formatOpsDateLong(now.day)}, {now.time}. Catering sees the delivery as received with your name
            and the time.
          </p>
          <Button variant="default" onClick={leave}>
            Not now
          </Button>
          <Button type="submit" disabled={!isReady} loading={draft.busy}>
            Sign for delivery
          </Button>
        </>
      )}
    >
      <ActionError of={draft} />
      {without.length > 0 && (
        <section className="tr-fasting">
          <h3>
            <IconBan size={18} aria-hidden="true" /> No tray for{' '}
            {without.length === 1 ? 'this bed' : `these ${without.length}`}: take it away if there is one
          </h3>
          <ul>
            {without.map(line => (
              <li key={line.patientId}>
                <b>{line.bedLabel}</b> {line.patientName}
                <small>
                  {milk.includes(line)
                    ? 'Milk only, under six months'
                    : fastInWords({ ...line, theatreAt: line.theatre?.at ?? '' }, zone, date)}
                </small>
              </li>
            ))}
          </ul>
        </section>
      )}
      {checks.length > 0 && (
        <fieldset className="tr-checks">
          <legend>Check the trolley</legend>
          {checks.map(({ key, beds, who, label, what, isDanger }) => (
            <label key={key} htmlFor={key} data-danger={isDanger || undefined}>
              <Checkbox
                id={key}
                aria-label={label}
                checked={done.includes(key)}
                onChange={() =>
                  draft.change({
                    done: done.includes(key) ? done.filter(each => each !== key) : [...done, key],
                  })
                }
              />
              <span>
                <b>{beds}</b> {who}
                <small>{label}</small>
              </span>
              <em>
                {isDanger && <IconAlertTriangle size={14} aria-hidden="true" />}
                {what}
              </em>
            </label>
          ))}
        </fieldset>
      )}
      <div className="tr-outcome">
        <SegmentChoice
          label="Meals received"
          required
          value={outcome}
          onChange={value => draft.change({ outcome: value })}
          options={OUTCOMES}
        />
        <TextInput
          label="Note for catering"
          placeholder="Only if something is wrong, for example one tray short"
          maxLength={300}
          withAsterisk={outcome === 'issue'}
          {...draft.field('note')}
        />
      </div>
    </Dialog>
  );
}
