/*
 * Shows a pill with the number of entries that did not reach the server, and a drawer in which
 * their author tries each again or discards it. The list comes from the store of refused writes
 * through a subscription and is joined with the entries whose new attempt is still running, so a
 * card does not vanish halfway. A retry puts entries back in the queue and then runs the queue; a
 * discard removes them from the store. Either outcome reaches the screen through the subscription,
 * not through a return value.
 */
import { Button, Group, Stack, Text, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useContext, useState, useSyncExternalStore } from 'react';
import { CHANGED_MEANWHILE } from '#core/http/ApiError';
import { asText, isRecord } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { looksLikeId } from '#core/offline/localIds';
import { isUnique } from '#core/offline/recordOrder';
import {
  dismissRefusedWrites,
  getRefusedWrites,
  isOwnRefusal,
  type RefusedWrite,
  retryRefusedWrites,
  watchRefusedWrites,
} from '#core/offline/refusedWrites';
import { processSyncQueue } from '#core/offline/syncEngine';
import { POSSIBLE_DUPLICATE } from '#core/offline/syncRules';
import { ActionError } from '../data/ActionError';
import { useAction } from '../data/useAction';
import { SideDrawer } from '../dialogs/SideDrawer';
import { usePrompt } from '../dialogs/usePrompt';
import { type Fact, FactList } from '../page/FactList';
import { RefusedPatient } from './RefusedPatient';
import { MayNamePeople } from './standingFrame';
import './shell.css';

/**
 * Text with white space in it never counts, so a typed sentence stays visible whatever the other
 * two tests make of it.
 */
const isIdentifier = (text: string) => isUnique(text) && looksLikeId(text) && !/\s/.test(text);

/** A value as people read it; identifiers say nothing to them. */
function inText(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  // Parts of a list that give no text are dropped before joining, so no stray commas are left
  // between the others.
  const text = Array.isArray(value) ? value.map(asText).filter(Boolean).join(', ') : asText(value);
  // `2024-03-05T08:30` is shown as a moment, and `2024-03-05` alone as a day by the next test.
  // That one is anchored at both ends, so `2024-03-05 or later` stays as it was typed.
  if (/^\d{4}-\d\d-\d\dT/.test(text)) return formatDateTime(text, 'short');
  if (/^\d{4}-\d\d-\d\d$/.test(text)) return formatDay(text);
  // Embedded content would otherwise fill the card with its encoded text.
  if (text.startsWith('data:')) return 'Kept with this entry';
  // Only lower-case codes with an underscore are put into words: `twice_daily` is, `daily` passes
  // through unchanged.
  if (/^[a-z]+(_[a-z]+)+$/.test(text)) return inWords(text);
  // The empty string tells `entered` to leave the whole fact out, label included.
  return isIdentifier(text) ? '' : text;
}

/** A birth date is sent as midnight in Greenwich: read as a moment it would have an hour, and in the west the day before. */
const withoutMidnight = (name: string, value: unknown): unknown =>
  typeof value === 'string' && /birth/i.test(name) ? value.replace(/T00:00:00(\.0+)?Z$/, '') : value;

/** What was typed, as far as it reads as text: also the values of a result, which stand one level down. */
const entered = (data: unknown, isInner = false): Fact[] =>
  Object.entries(isRecord(data) ? data : {}).flatMap(([name, value]): Fact[] => {
    if (/(^_|id$|key$)/i.test(name)) return [];
    // Goes down one level and no further: `{ result: { value: 5, range: { low: 1 } } }` gives a
    // fact for `value` and none for `range`. The inner facts carry their own names, without that
    // of the record around them.
    if (isRecord(value)) return isInner ? [] : entered(value, true);
    // The midnight has to go before the text is made: `1980-05-01T00:00:00.000Z` becomes
    // `1980-05-01`, which `inText` then reads as a day.
    const text = inText(withoutMidnight(name, value));
    return text ? [[inWords(name.replace(/^fhir/, '')), text]] : [];
  });

/** A right that was withdrawn refuses everything at once. */
const PAGE = 50;

const titleOf = ({ about, collection }: RefusedWrite) => about.action ?? inWords(collection);

/**
 * Such entries ask before they are sent again, and the button that retries many at once leaves
 * them out.
 */
const isOvertakenByOthers = ({ code }: RefusedWrite) => code === CHANGED_MEANWHILE;

/**
 * The order of the tests decides when several marks are set: an entry held here shows its bare
 * message, even if it is also still tried.
 */
function reasonOf({ message, isStillTried, isHeldHere, alreadyOnServer, code }: RefusedWrite): string {
  if (isHeldHere) return message;
  if (isStillTried) return `The server fails on it, and it is tried again from time to time. ${message}`;
  // A possible duplicate is only a suspicion, so its message stands without the claim that the
  // server has the entry.
  if (alreadyOnServer && code !== POSSIBLE_DUPLICATE)
    return `The server has such an entry already. ${message}`;
  // An empty message gets a sentence of its own here; the branches above pass theirs on as it is.
  return message || 'The server refused it.';
}

interface RefusalProps {
  write: RefusedWrite;
  /** Puts it back in line and waits for the outcome. */
  onTryAgain: (write: RefusedWrite) => Promise<void>;
}

/**
 * The two actions keep separate states, so a failed retry and a failed discard each show their own
 * error on the card.
 */
function Refusal({ write, onTryAgain }: RefusalProps) {
  const { about } = write;
  const prompt = usePrompt();
  const again = useAction(onTryAgain, { done: false });
  const discard = useAction(
    async () => {
      const person = about.person ?? 'this entry';
      const sure = await prompt.confirm({
        title: `Discard "${titleOf(write)}"?`,
        message: `What you entered for ${person} on ${formatDateTime(write.queuedAt, 'short')} is not on the server. It will be gone for good.`,
        confirmLabel: 'Discard entry',
        cancelLabel: 'Keep it',
        danger: true,
      });
      // Anything but a yes leaves the entry where it is.
      if (sure) await dismissRefusedWrites([write.id]);
    },
    { done: false },
  );
  /** One press must not undo what somebody has decided since. */
  const tryAgain = async () => {
    // The question comes only for an entry overtaken by others; for the rest the left side is
    // already true and the retry starts at once.
    const sure =
      !isOvertakenByOthers(write) ||
      (await prompt.confirm({
        title: `${[titleOf(write), about.person].filter(Boolean).join(', ')}: send it anyway?`,
        message: `${write.message} Sent now, it takes the place of that.`,
        confirmLabel: 'Send it anyway',
        cancelLabel: 'Not now',
        danger: true,
      }));
    if (sure) await again.run(write);
  };
  const mayName = useContext(MayNamePeople);
  // This return has to stand below the hooks above, which React needs in the same order at every
  // render. The short card shows neither what was entered nor any button.
  if (!mayName(write)) {
    return (
      <article className="sh-refusal">
        <strong>An entry of your own dashboard</strong>
        <small>Entered {formatDateTime(write.queuedAt, 'short')}</small>
        <Text size="sm">Go back there to decide about it: no patient is named here.</Text>
      </article>
    );
  }
  return (
    <article className="sh-refusal">
      <strong>{[about.person ?? titleOf(write), about.number].filter(Boolean).join(' · ')}</strong>
      {about.person && <span>{titleOf(write)}</span>}
      <small>Entered {formatDateTime(write.queuedAt, 'short')}</small>
      <Text size="sm" c="red.8">
        {reasonOf(write)}
      </Text>
      <FactList facts={entered(write.data)} />
      <ActionError of={again} />
      <ActionError of={discard} />
      <RefusedPatient write={write} onTryAgain={onTryAgain} />
      <Group gap="xs">
        <Button
          size="xs"
          variant={write.existingId ? 'default' : 'filled'}
          loading={again.busy}
          onClick={() => void tryAgain()}
        >
          Try again
        </Button>
        <Button variant="default" size="xs" disabled={again.busy} onClick={() => discard.run()}>
          Discard
        </Button>
      </Group>
    </article>
  );
}

/** Entries that their server refused or fails on: shown until their author has decided about each. */
export function RefusedWrites() {
  // The filter makes a new array at each render, so it stands outside the snapshot: React compares
  // snapshots by identity and would keep rendering if `getRefusedWrites` were wrapped in it.
  const refused = useSyncExternalStore(watchRefusedWrites, getRefusedWrites).filter(isOwnRefusal);
  // Holds whole entries and not their ids, because a card must still be drawn when the store no
  // longer lists its entry.
  const [trying, setTrying] = useState<readonly RefusedWrite[]>([]);
  const [open, setOpen] = useState(false);
  const [most, setMost] = useState(PAGE);
  // One that is on its way stays in its place until it is known how that ends.
  const writes = [...refused, ...trying.filter(({ id }) => refused.every(write => write.id !== id))];
  // Oldest first. Sorting in place is fine on this fresh copy and leaves the array of the store
  // alone.
  writes.sort((a, b) => a.queuedAt - b.queuedAt);

  const tryAgain = async (...wanted: readonly RefusedWrite[]) => {
    // Set before the first await, so there is no moment in which an entry is in neither list.
    setTrying(others => [...others, ...wanted]);
    try {
      await retryRefusedWrites(wanted.map(({ id }) => id));
      await processSyncQueue({ force: true });
    } finally {
      // Runs after a failure too, while the error still travels on to the action that called.
      // Entries are matched as objects, so these must be the very ones added above.
      setTrying(others => others.filter(write => !wanted.includes(write)));
    }
  };
  // What somebody has decided otherwise meanwhile is decided one by one.
  const plain = refused.filter(write => !isOvertakenByOthers(write));
  const all = useAction(() => tryAgain(...plain), { done: false });
  // Setting state during a render is allowed for the component's own state; the test on `open`
  // ends it after one more pass.
  if (writes.length === 0) {
    // The next one must not stand over whatever is being done then.
    if (open) setOpen(false);
    return null;
  }

  // With five entries of which two were overtaken, the button reads "Try 3 again". It also stays
  // while its action is busy, even if fewer than two plain entries are left by then. The cards
  // come 50 at a time: of 120, the first press on the last button shows 100, and it then offers 20
  // more.
  return (
    <>
      <UnstyledButton className="sh-pill" data-state="offline" onClick={() => setOpen(true)}>
        <IconAlertTriangle size={16} aria-hidden />
        {writes.length} not saved
      </UnstyledButton>
      {open && (
        <SideDrawer
          title="Not saved"
          sub="These entries are kept on this device, but the server does not have them. Try each again, or discard it where it is no longer needed."
          onClose={() => setOpen(false)}
        >
          <Stack gap="sm">
            <ActionError of={all} />
            {(plain.length > 1 || all.busy) && (
              <Button variant="default" loading={all.busy} onClick={() => all.run()}>
                {plain.length < writes.length
                  ? `Try ${plain.length} again`
                  : `Try all ${writes.length} again`}
              </Button>
            )}
            {writes.slice(0, most).map(write => (
              <Refusal key={write.id} write={write} onTryAgain={tryAgain} />
            ))}
            {writes.length > most && (
              <Button variant="subtle" onClick={() => setMost(most + PAGE)}>
                Show {Math.min(PAGE, writes.length - most)} more
              </Button>
            )}
          </Stack>
        </SideDrawer>
      )}
    </>
  );
}
