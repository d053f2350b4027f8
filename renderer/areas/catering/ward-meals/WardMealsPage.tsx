/*
 * Gives nurses one ward's meals for the day: who eats what, which trolleys have come, and whether
 * the bed statement is signed. The outer component waits for the kitchen's start data, picks a
 * served ward and remounts the inner one for it. The inner one loads the ward's view, settles
 * unsent diet changes into it, and passes that view to the table, the cards and the dialogs. One
 * state holds the open dialog, and a dialog gets the loaded view to reload after saving. Writes
 * still waiting on this computer are matched to deliveries and to the statement, so that nothing
 * already done is asked for again.
 */
import { Alert, Button, Select, Text } from '@mantine/core';
import { IconAlertTriangle, IconBan } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { keptItem } from '#core/cache/keptItem';
import { ageText } from '#core/display/ages';
import { counted } from '#core/display/counts';
import { formatOpsDateShort, formatOpsTime, minutesOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { countWardMeals, onMilk } from '../services/bedMeal';
import type { MealDish, WardBedLine, WardMealSlot, WardMealsView } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { settledMeals, unsentDiets } from '../services/unsentDiets';
import { isKitchenClosed, useKitchenStart } from '../shared/kitchen';
import { dietLabel, mealLabel, mealWord, NO_ALLERGENS } from '../vocabulary';
import { ReceiveTraysDialog } from './ReceiveTraysDialog';
import { SignBedStatementDialog } from './SignBedStatementDialog';
import { WardDietDialog } from './WardDietDialog';
import { WardWeekMenuDialog } from './WardWeekMenuDialog';
import { type AttentionItem, gravestFirst, wardAttentionItems } from './wardAttention';
import { dietOfLine, mealOfNow, servedInWords } from './wardMealRules';
import '../meals.css';

/** The ward that was looked at last on this computer, which often stands in it. */
const lastWard = keptItem('velto_ward_meals_ward', asText);

/**
 * Names the group of waiting writes this page looks for, as well as one of the changes its loader
 * listens to. Both uses must keep the same name.
 */
const COLLECTION = 'catering-ward';
const CHANGES = [COLLECTION, 'catering', 'allergies', 'patients'];

/**
 * Builds the table's columns for one meal. In a column, value is the plain value and cell is what
 * is drawn. The last column depends on the meal, the facility's day and the dishes, so the caller
 * must build the columns again when one of these changes.
 */
const columnsFor = (
  meal: string,
  zone: string | undefined,
  today: string,
  dishes: readonly MealDish[] | undefined,
): Column<WardBedLine>[] => [
  { id: 'bed', title: 'Bed', value: line => line.bedLabel, cell: line => <b>{line.bedLabel}</b> },
  {
    id: 'who',
    title: 'Patient',
    width: 190,
    value: line => line.patientName,
    cell: twoLines(
      line => <b>{line.patientName}</b>,
      line => [line.mrn, ageText(line.dateOfBirth) || 'Age not recorded'].filter(Boolean).join(' · '),
    ),
  },
  {
    id: 'diet',
    title: 'Diet',
    value: dietOfLine,
    // Only the drawing changes for an unconfirmed diet. The column's value is still the diet on
    // the line, so the two can differ for the same patient.
    cell: line => (line.dietConfirmed ? dietOfLine(line) : <Tag color="urgent">Not confirmed</Tag>),
  },
  {
    id: 'serve',
    title: `${mealLabel(meal)} today`,
    // The value is the kind of serving, not the words on screen. The cell calls servedInWords with
    // the same arguments, and the two must stay alike or the value would no longer fit what is
    // drawn.
    value: line => servedInWords(line, meal, zone, today, dishes).serve,
    cell: line => {
      const { serve, what, why } = servedInWords(line, meal, zone, today, dishes);
      return (
        <span className="ml-serve" data-serve={serve}>
          <em>
            {serve === 'none' && <IconBan size={14} aria-hidden="true" />}
            {['safe', 'check', 'unchecked'].includes(serve) && (
              <IconAlertTriangle size={14} aria-hidden="true" />
            )}
            {what}
          </em>
          {why && <span>{why}</span>}
        </span>
      );
    },
  },
];

/**
 * What is open, with exactly what that dialog needs. As it is one value, two dialogs cannot be
 * open together, and closing means setting it to undefined.
 */
type Open =
  | { kind: 'diet'; line: WardBedLine; action?: AttentionItem['action'] }
  | { kind: 'sign' }
  | { kind: 'receive'; slot: Pick<WardMealSlot, 'meal' | 'delivery'>; day?: string }
  | { kind: 'menu' };

/** The nurses’ half of the kitchen: diets and fasting, the day's statement, and the trolleys that come. */
export function WardMealsPage({ user }: ScreenProps) {
  const start = useKitchenStart();
  const { data: boot } = start;
  // Only served wards can be chosen. Before the start data is there the list is empty, which lets
  // the hooks below run in the same order on every render.
  const wards = boot?.wards.filter(({ served }) => served) ?? [];
  // The stored ward is read once, when the page mounts. After that the state leads, and the picker
  // writes to both.
  const [chosen, setChosen] = useState(() => lastWard.read());
  // A remembered ward may have been removed or may no longer be served, so it is looked up among
  // the current ones and the first takes its place. With no served ward this is undefined, which
  // is dealt with further down.
  const ward = wards.find(({ _id }) => _id === chosen) ?? wards[0];
  // Data wins over an error: a failed reload does not take the page away once there is something
  // to show. Without data, an error offers a retry and anything else is still loading.
  if (!boot)
    return start.error ? (
      <LoadFailed
        what="Ward meals could not be loaded."
        error={start.error}
        onRetry={start.reload}
        busy={start.loading}
      />
    ) : (
      <SkeletonRows />
    );
  const isClosed = isKitchenClosed(boot);
  // Both cases end here because neither has a ward to show. A closed kitchen is told first, even
  // if there are no wards either, since nurses must then phone about diets and allergies.
  if (isClosed || !ward)
    return (
      <>
        <PageHeader
          title="Ward meals"
          detail="Set diets and fasting for your patients, sign the day's bed statement, see the menu and sign for deliveries."
        />
        {isClosed ? (
          <Alert color="warning">
            <b>The kitchen does not work with Velto yet.</b> Phone it about diets, allergies and fasting. Your
            patients appear here once the Catering Supervisor opens Ward Meals.
          </Alert>
        ) : (
          <Alert color="info">
            Catering has not set up any wards yet. Once the Catering Supervisor adds your ward, your patients
            appear here.
          </Alert>
        )}
      </>
    );
  // The key makes React mount a new WardMeals for another ward, so the chosen meal and an open
  // dialog of the old ward are dropped and cannot act on the new one. The name for signatures
  // falls back from the kitchen's user to the signed-in user's first and last name, and then to
  // 'you'.
  return (
    <WardMeals
      key={ward._id}
      wardId={ward._id}
      wardName={ward.name}
      zone={boot.settings.timeZone}
      userName={boot.user.name || [user.firstName, user.lastName].filter(Boolean).join(' ') || 'you'}
      choose={
        <Select
          aria-label="Ward"
          w={190}
          searchable
          allowDeselect={false}
          data={wards.map(({ _id, name }) => ({ value: _id, label: name }))}
          value={ward._id}
          onChange={id => {
            // The picker can report null when nothing is selected. Ignoring it keeps the present
            // ward on screen and in storage.
            if (!id) return;
            lastWard.write(id);
            setChosen(id);
          }}
        />
      }
    />
  );
}

interface WardMealsProps {
  wardId: string;
  wardName: string;
  zone: string | undefined;
  userName: string;
  /**
   * The ward picker is made by the page, which owns the choice, and is only placed in the header
   * here.
   */
  choose: ReactNode;
}

function WardMeals({ wardId, wardName, zone, userName, choose }: WardMealsProps) {
  const clock = useFacilityClock(zone);
  // The ward and the facility's day are what this load depends on. The signal goes through to the
  // request, so a load that is no longer wanted can be aborted.
  const view = useLoaded({
    choice: [wardId, clock.day],
    load: async signal => {
      // Before the answer: what is sent meanwhile must not be missing from both.
      const unsent = await unsentDiets();
      // Runs strictly after the unsent diets have been read. Starting both at once to save time
      // would lose that order, and a change sent in between could then be absent from the list and
      // from the answer.
      return settledMeals(await cateringService.wardMeals(wardId, signal), unsent, zone, clock.day);
    },
    changes: CHANGES,
  });
  // The day is kept with the meal so that a choice runs out by itself at midnight. Undefined means
  // that nobody has chosen yet.
  const [choice, setChoice] = useState<{ day: string; meal: string }>();
  const [open, setOpen] = useState<Open>();
  const close = () => setOpen(undefined);
  const { data } = view;
  // The clock picks the meal as long as nobody chooses one. Before the data is there, lunch stands
  // in so that the columns have a meal to be built for.
  const ofNow = data ? mealOfNow(data.meals, clock.minutes) : 'lunch';
  // If a nurse picked dinner and the page stays open overnight, the stored day no longer equals
  // the clock's day, so the next morning the meal follows the clock again.
  const meal = choice?.day === clock.day ? choice.meal : ofNow;
  const slot = data?.meals.find(each => each.meal === meal);
  // Once the trolley has been signed for, the table is no longer given the menu's dishes. The menu
  // card reads them from the slot itself and goes on showing them.
  const dishes = slot?.delivery.receivedAt ? undefined : slot?.dishes;
  // Narrowed to this ward here, so the cards below need to compare only the meal, the date or the
  // statement mark.
  const waiting = useWaitingWrites([COLLECTION]).filter(({ fields }) => fields.wardId === wardId);
  // Memoised on everything columnsFor reads, so the columns keep their identity between renders
  // until one of these really changes.
  const columns = useMemo(() => columnsFor(meal, zone, clock.day, dishes), [meal, zone, clock.day, dishes]);
  // Counted from the lines on screen with the same function as the numbers on the meal tabs, so
  // the header and the tab of the chosen meal agree.
  const count = data && countWardMeals(data.lines, meal);
  const detail = count
    ? `${counted(count.patients ?? 0, 'patient')} · ${mealWord(meal)}: ${counted(count.meals, 'tray')}, ${count.fasting} fasting${onMilk(count) ? `, ${onMilk(count)} on milk` : ''}`
    : undefined;
  // The dialogs stand outside Loaded and check data for themselves. A diet dialog gets the line as
  // it was when it was clicked, but the view as it is now, so after a reload the two may come from
  // different answers.
  return (
    <>
      <PageHeader title={`Ward meals, ${wardName}`} detail={detail}>
        {choose}
        <Button variant="default" onClick={() => setOpen({ kind: 'menu' })}>
          This week’s menu
        </Button>
      </PageHeader>
      <Loaded from={view} failed="The ward’s meals could not be loaded.">
        {shown => (
          <div className="ml-ward">
            <PageCard
              flush
              title="Patients and diets"
              tools={
                <ViewTabs
                  label="Meal"
                  value={meal}
                  onChange={value => setChoice({ day: clock.day, meal: value })}
                  options={shown.meals.map(each => ({
                    value: each.meal,
                    label: mealLabel(each.meal),
                    count: countWardMeals(shown.lines, each.meal).meals,
                  }))}
                />
              }
            >
              <DataTable
                label="Patients and diets"
                rows={shown.lines}
                rowKey={line => line.patientId}
                columns={columns}
                empty="No patients are admitted to this ward."
                onOpen={line => setOpen({ kind: 'diet', line })}
                openLabel="Diet and fasting"
              />
            </PageCard>
            <div className="ml-side">
              <Deliveries
                view={shown}
                waiting={waiting}
                zone={zone}
                minutes={clock.minutes}
                onReceive={(arrived, day) => setOpen({ kind: 'receive', slot: arrived, day })}
              />
              <StatementCard
                view={shown}
                waiting={waiting}
                zone={zone}
                minutes={clock.minutes}
                onSign={() => setOpen({ kind: 'sign' })}
              />
              <Attention
                items={gravestFirst(
                  wardAttentionItems(shown.lines, meal, { zone, now: serverNow().getTime() }),
                )}
                onOpen={(line, action) => setOpen({ kind: 'diet', line, action })}
              />
              <MenuCard slot={slot} meal={meal} zone={zone} isCopy={view.fromCache} />
              {shown.amendments.length > 0 && <Changes view={shown} />}
            </div>
          </div>
        )}
      </Loaded>
      {open?.kind === 'diet' && data && (
        <WardDietDialog
          line={open.line}
          action={open.action}
          view={data}
          zone={zone}
          reload={view}
          onClose={close}
        />
      )}
      {open?.kind === 'sign' && data && (
        <SignBedStatementDialog
          view={data}
          userName={userName}
          zone={zone}
          today={clock.day}
          reload={view}
          onClose={close}
        />
      )}
      {open?.kind === 'receive' && data && (
        <ReceiveTraysDialog
          view={data}
          slot={open.slot}
          day={open.day}
          userName={userName}
          zone={zone}
          reload={view}
          onClose={close}
        />
      )}
      {open?.kind === 'menu' && <WardWeekMenuDialog today={clock.day} onClose={close} />}
    </>
  );
}

interface CardProps {
  view: WardMealsView;
  /**
   * Holds this ward's waiting writes of every kind. A card must pick out its own by their fields.
   */
  waiting: ReturnType<typeof useWaitingWrites>;
  zone: string | undefined;
}

/**
 * Lists late trolleys from earlier days first and then the day's meals. A row shows either a state
 * in words or the button to receive, never both, so a trolley that was signed for here cannot be
 * signed for twice while it waits to be sent.
 */
function Deliveries({
  view,
  waiting,
  zone,
  minutes,
  onReceive,
}: CardProps & {
  minutes: number;
  /**
   * The day is passed for a late trolley only. Its absence tells the dialog that the trolley is
   * today's and that the bed lines apply to it.
   */
  onReceive: (slot: Pick<WardMealSlot, 'meal' | 'delivery'>, day?: string) => void;
}) {
  // Returns the words for a meal, or undefined when the trolley is on its way and can be received;
  // the row relies on that undefined to show its button. The order matters: what the server knows
  // as received comes before what waits here, and both come before the dispatch, since a received
  // trolley has normally been dispatched as well.
  const stateOf = ({ meal, delivery, serveAt }: WardMealSlot) => {
    const here = waiting.find(({ fields }) => fields.meal === meal && fields.date === view.date);
    if (delivery.receivedAt) {
      const problem = delivery.outcome === 'issue' ? ', problem reported' : '';
      return `Received ${formatOpsTime(delivery.receivedAt, zone)}, ${delivery.receivedByName}${problem}`;
    }
    // The time is the one stored with the waiting write, so it stays the moment of signing however
    // long the connection is gone.
    if (here) return `Received ${formatOpsTime(asText(here.fields.at), zone)}, waiting to send`;
    if (delivery.dispatchedAt) return undefined;
    // Both sides are minutes of the day. A meal due at 12:00 is minute 720: at 720 it still reads
    // as due, and from 721 on it says that it was not recorded as sent.
    return minutesOf(serveAt) < minutes ? `Due ${serveAt}, not recorded as sent` : `Due ${serveAt}`;
  };
  return (
    <PageCard title="Deliveries">
      <ul className="ml-meals">
        {view.lateTrolleys.map(late => {
          const { date, meal, delivery } = late;
          // Compared with the trolley's own date, not the view's. Yesterday's dinner and today's
          // dinner share a meal, and a waiting signature for one must not hide the button of the
          // other.
          const here = waiting.find(({ fields }) => fields.meal === meal && fields.date === date);
          return (
            <li key={date}>
              <b>
                {mealLabel(meal)} of {formatOpsDateShort(date)}
              </b>{' '}
              {here
                ? `Received ${formatOpsTime(asText(here.fields.at), zone)}, waiting to send`
                : `Sent ${formatOpsTime(delivery.dispatchedAt, zone)}`}
              {!here && (
                <Button size="xs" onClick={() => onReceive(late, date)}>
                  Receive {mealWord(meal)} of {formatOpsDateShort(date)}
                </Button>
              )}
            </li>
          );
        })}
        {view.meals.map(slot => {
          // Undefined here means sent but not received, so the row then shows the dispatch time
          // and the button.
          const state = stateOf(slot);
          return (
            <li key={slot.meal}>
              <b>{mealLabel(slot.meal)}</b>{' '}
              {state ?? `Sent ${formatOpsTime(slot.delivery.dispatchedAt, zone)}`}
              {!state && (
                <Button size="xs" onClick={() => onReceive(slot)}>
                  Receive {mealWord(slot.meal)}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
    </PageCard>
  );
}

/**
 * Shows one of three cards: a statement that catering has, one signed here that still waits to be
 * sent, or the request to sign. A paper statement sits between them, as it counts as sent but can
 * still be checked and signed on this computer.
 */
function StatementCard({
  view,
  waiting,
  zone,
  minutes,
  onSign,
}: CardProps & { minutes: number; onSign: () => void }) {
  const { statement, statementCutoff, unconfirmed } = view;
  // Deliveries wait in the same list, so the checked mark picks out the signed statement, and the
  // date keeps one left from another day from counting for today.
  const here = waiting.find(({ fields }) => fields.checked === true && fields.date === view.date);
  // A list on paper is checked here: once that is done, it waits like any other.
  if (statement && !(here && statement.source === 'paper'))
    return (
      <PageCard
        title="Bed statement"
        tools={
          <Tag color="good">{statement.source === 'paper' ? 'Paper copy recorded' : 'Sent to catering'}</Tag>
        }
      >
        <p className="ml-quiet">
          <b>
            Statement signed {formatOpsTime(statement.signedAt, zone)} by {statement.signedByName}.
          </b>{' '}
          What changes now goes to catering as an amendment.
        </p>
        {statement.source === 'paper' && (
          <Button variant="default" size="xs" mt="xs" onClick={onSign}>
            Check and sign it here
          </Button>
        )}
      </PageCard>
    );
  // Reached without a statement, or with a paper one that has just been checked here. In both
  // cases there is no button, because signing again would queue a second statement.
  if (here)
    return (
      <PageCard title="Bed statement" tools={<Tag color="urgent">Waiting to send</Tag>}>
        <p className="ml-quiet">
          <b>Signed on this computer at {formatOpsTime(asText(here.fields.signedAt), zone)}.</b> It is sent to
          catering with the list you checked when the connection returns.
        </p>
      </PageCard>
    );
  // An empty cut off can never be late. Otherwise the minute itself already counts: with 07:00,
  // which is minute 420, the card says 'due by' from 420 on. The delivery rows differ, as they
  // wait until the minute has passed.
  const isLate = statementCutoff !== '' && minutesOf(statementCutoff) <= minutes;
  // These words fill in when the view gives no time. They appear only in the 'Sign it before'
  // sentence, since without a time nothing is late.
  const until = statementCutoff || 'the breakfast cut off';
  const open = `${counted(unconfirmed, 'patient has', 'patients have')} no confirmed diet yet.`;
  return (
    <PageCard title="Bed statement">
      <p className="ml-quiet">
        <b>Today’s bed statement is not signed yet.</b>{' '}
        {isLate ? `It was due by ${until}: sign it now` : `Sign it before ${until}`} so catering can count
        meals. {unconfirmed > 0 && open}
      </p>
      <Button mt="sm" onClick={onSign}>
        Sign bed statement
      </Button>
    </PageCard>
  );
}

/**
 * How many items show before the button, unless more than this many are critical.
 */
const SHOWN = 6;

interface AttentionProps {
  items: readonly AttentionItem[];
  onOpen: (line: WardBedLine, action: AttentionItem['action']) => void;
}

/**
 * Shows the first items and hides the rest behind a button. It cuts the list from the front, so it
 * depends on the caller passing the gravest first; in another order a critical item could land
 * among the hidden ones.
 */
function Attention({ items, onOpen }: AttentionProps) {
  const [isWhole, setWhole] = useState(false);
  // Returns after the hook, which must run on every render even when there is nothing to show.
  if (items.length === 0) return null;
  // Whoever may be harmed never stands behind a button.
  const grave = items.filter(({ tone }) => tone === 'critical').length;
  // With ten items of which eight are critical, eight are shown and the button offers 2 more. With
  // two critical ones the usual six are shown and the button offers 4. Once opened, the list stays
  // whole until the card is unmounted.
  const shown = isWhole ? items : items.slice(0, Math.max(SHOWN, grave));
  return (
    <PageCard title="Needs attention" count={items.length}>
      {shown.map(({ key, tone, lead, text, line, action }) => (
        <Alert key={key} color={tone} mb="xs">
          <b>{lead}</b>
          {text}
          {action && (
            <Button size="compact-sm" variant="white" onClick={() => onOpen(line, action)}>
              {action}
            </Button>
          )}
        </Alert>
      ))}
      {shown.length < items.length && (
        <Button variant="subtle" size="compact-sm" onClick={() => setWhole(true)}>
          Show {items.length - shown.length} more
        </Button>
      )}
    </PageCard>
  );
}

/**
 * Sets the order of the menu's sections. A section appears only if it has a dish, and a dish with
 * a diet that is not named here is not drawn.
 */
const DIETS = ['normal', 'soft', 'special'];

interface MenuCardProps {
  slot: WardMealSlot | undefined;
  meal: string;
  zone?: string;
  /** Without a connection nobody knows whether there is a menu. */
  isCopy: boolean;
}

/**
 * Shows the dishes of the chosen meal by diet. Allergens have three states that must stay apart:
 * names become tags, the entry for no allergens is filtered out and leaves no tag, and an empty
 * list means that nobody has entered them, which gets an urgent tag. Treating the empty list like
 * the filtered one would make an unknown dish look free of allergens.
 */
function MenuCard({ slot, meal, zone, isCopy }: MenuCardProps) {
  // A meal without a slot and a slot without dishes are treated alike. The text then depends on
  // isCopy, because a kept copy cannot tell whether catering has published a menu.
  const dishes = slot?.dishes ?? [];
  // Takes the time from the first dish in the list that has one, and stays undefined if none has,
  // which leaves out the tag.
  const changedAt = dishes.find(dish => dish.changedAt)?.changedAt;
  return (
    <PageCard
      title={`Today’s ${mealWord(meal)} menu`}
      tools={changedAt && <Tag color="info">Changed {formatOpsTime(changedAt, zone)}</Tag>}
    >
      {dishes.length === 0 && (
        <p className="ml-quiet">
          {isCopy
            ? 'Without a connection the menu is not known here.'
            : 'Catering has not published this meal yet.'}
        </p>
      )}
      {DIETS.filter(diet => dishes.some(dish => dish.diet === diet)).map(diet => (
        <section key={diet} className="ml-dishes">
          <Text size="xs" c="gray.7">
            {dietLabel(diet)}
          </Text>
          {dishes
            .filter(dish => dish.diet === diet)
            .map(({ dish, specialDiet, allergens, note }) => (
              <p key={`${specialDiet} ${dish}`}>
                {specialDiet && `${specialDiet}: `}
                {dish}{' '}
                {allergens
                  .filter(name => name !== NO_ALLERGENS)
                  .map(name => (
                    <Tag key={name} color="neutral">
                      {name}
                    </Tag>
                  ))}
                {allergens.length === 0 && <Tag color="urgent">Allergens not entered</Tag>}
                {note && <small>{note}</small>}
              </p>
            ))}
        </section>
      ))}
    </PageCard>
  );
}

/**
 * Lists the amendments from last to first with catering's answer. toReversed makes a new array,
 * which matters because the list belongs to the loaded view that other cards and dialogs share;
 * reverse would turn it round in place on every render. The page mounts this card only when there
 * is an amendment, so it has no text for an empty list.
 */
function Changes({ view: { amendments } }: { view: WardMealsView }) {
  return (
    <PageCard title="Changes sent to catering">
      {amendments.toReversed().map(({ _id, meal, summary, acknowledgedAt, acknowledgedByName, reply }) => (
        <p key={_id} className="ml-quiet">
          <b>{mealLabel(meal)}:</b> {summary}.{' '}
          {acknowledgedAt ? `Confirmed by ${acknowledgedByName}` : 'Waiting for catering to confirm'}
          {reply && `. Catering says: ${reply}`}
        </p>
      ))}
    </PageCard>
  );
}
