/*
 * Takes the tally of one facility for one day and sends it after up to two questions. The draft
 * holds the typed values, and everything shown, from the total to the warnings, is derived from
 * them and from the captures loaded for that day and facility. Submitting runs `look` first, which
 * asks about unusual counts and about captures sent earlier; its consent starts the draft's own
 * check and save. Typing is kept outside the dialog and put back when the form opens again.
 */
import { Alert, Button, Select, Textarea, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { formatTime, timeNow, today } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { CountField } from '#ui/inputs/CountField';
import { DateInput } from '#ui/inputs/DateInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import type { GpCapture } from '../services/gpCapture';
import { GP_CONDITIONS } from '../services/gpConditions';
import { type CaptureForm, captureDay, type FacilityOption, talliesIn, totalIn } from './captureRules';
import { capturesOf, submitGpCapture, useCaptures } from './useCapture';
import './capture.css';

/**
 * `onSent` gets the values of the form and the `waits` flag that saving gave back.
 */
interface GpCaptureFormProps {
  facilities: LoadedState<FacilityOption[]>;
  onBack: () => void;
  onClose: () => void;
  onSent: (form: CaptureForm, waits: boolean) => void;
}

/**
 * Counts are text and begin empty, so an untouched condition differs from a typed 0. Being a
 * function, it takes the day and time of the moment it is called.
 */
const begin = (): CaptureForm => ({
  eventDate: today(),
  time: formatTime(timeNow()),
  facility: '',
  clinician: '',
  counts: Object.fromEntries(GP_CONDITIONS.map(condition => [condition, ''])),
  note: '',
});

/**
 * Typing is kept and found again under this one key, so both calls must use it.
 */
const KEPT = 'case capture';
/** So many people with one illness a practice hardly sees in a day: rather a key was pressed twice. */
const HARDLY = 100;

/**
 * A capture without a total adds nothing; without the default one missing total would turn the sum
 * into NaN.
 */
const casesOf = (captures: readonly GpCapture[]) =>
  captures.reduce((sum, { totalCases = 0 }) => sum + totalCases, 0);

/** Who sent how many, and when: "12 cases, Dr Francis Kep, 13:40". */
const captureText = (capture: GpCapture) =>
  [
    counted(capture.totalCases ?? 0, 'case'),
    capture.author,
    capture.createdAt && formatTime(capture.createdAt),
  ]
    .filter(Boolean)
    .join(', ');

/** One day of one practice, counted by condition. A day that has a capture already says so: both would count. */
export function GpCaptureForm({ facilities, onBack, onClose, onSent }: GpCaptureFormProps) {
  const prompt = usePrompt();
  const options = facilities.data ?? [];
  // Whoever reports for one facility has nothing to choose.
  const only = options.length === 1 ? options[0]?.id : undefined;
  // If the facilities are loaded already and there is just one, the draft starts with it;
  // otherwise the effect below fills it in when they arrive.
  const draft = useDraft({
    first: { ...begin(), facility: only ?? '' },
    // A facility is demanded only when there are some to choose from. With an empty or failed list
    // the form can still be sent without one.
    check: form => ({
      ...(!form.eventDate && { eventDate: 'Enter the day of these cases.' }),
      ...(!form.facility && options.length > 0 && { facility: 'Choose where these cases were seen.' }),
    }),
    save: form => submitGpCapture(form, options),
    done: false,
    failed: 'Failed to submit this capture. Please check the form and try again.',
    onDone: (_, waits) => onSent(draft.values, waits),
  });
  const { values: form, change } = draft;
  // A facility that is already set, for instance by restored typing, is left alone.
  useEffect(() => {
    if (only && !form.facility) change({ facility: only });
  }, [only, form.facility, change]);

  // Until a facility is chosen the last argument is false, as there is no practice whose day could
  // be looked up.
  const known = useCaptures(form.eventDate, form.facility, form.facility !== '');
  const others = known.data ?? [];
  // This sum decides whether the form can be sent: at 0 the button is disabled and a submit by
  // keyboard does nothing. It also decides, together with the note, whether typing is worth
  // keeping; a changed date or clinician alone is not.
  const total = totalIn(talliesIn(form.counts));
  // People are counted as they come, all day long, and a session may end in between.
  useKeptTyping(KEPT, total > 0 || form.note ? form : undefined, draft);
  // Read once, in the first render, before the typing of this dialog can take its place.
  const [before] = useState(() => keptTyping<CaptureForm>(KEPT));
  const restore = useRef(() => before && change(before));
  // Restoring happens after mounting and not on later renders, where it would overwrite what has
  // been typed since.
  useEffect(() => void restore.current(), []);
  // The day the tally began with, taken from restored typing if there is any. It stays fixed while
  // the date field may change: a tally begun on 1 March and still dated so on 2 March brings the
  // warning, and choosing another date removes it.
  const [begun] = useState(() => before?.eventDate ?? form.eventDate);
  // Whoever goes on counting in the morning would report today's patients for yesterday.
  const isOfAnotherDay = begun !== today() && form.eventDate === begun;
  const name = options.find(({ id }) => id === form.facility)?.name ?? 'This facility';

  // Answers true if the capture may go out. With false nothing is submitted and the typed counts
  // stay for correction.
  const look = useAction(
    async () => {
      const { eventDate, facility } = form;
      // The limit holds for each condition by itself and includes 100: one count of 100 asks, two
      // of 60 do not.
      const unusual = talliesIn(form.counts).filter(([, count]) => count >= HARDLY);
      const isMeant =
        unusual.length === 0 ||
        (await prompt.confirm({
          title: 'Are these counts right?',
          message: `${unusual.map(([condition, count]) => `${condition}: ${count}`).join(', ')}. What was sent can't be taken back, and may raise an alert.`,
          confirmLabel: 'They are right',
        }));
      // Whoever declines is not asked the second question, and the day is not looked up.
      if (!isMeant) return false;
      // Somebody else may have sent this day while these cases were counted.
      const sent = eventDate && facility ? await capturesOf(eventDate, facility).catch(() => undefined) : [];
      // An empty list means that nothing was sent for this day, so no question is needed. A
      // missing date or facility gives an empty list too, which lets the draft's check name the
      // gap. A failed lookup gives undefined and goes on to the question below, so that it doesn't
      // pass for an empty day.
      if (sent?.length === 0) return true;
      const day = captureDay(eventDate);
      // New cases are added to the earlier ones and replace nothing: with 12 sent and 5 typed, the
      // message speaks of 12 and of 17 in all.
      return prompt.confirm({
        title: sent ? 'Do these cases come on top?' : 'Send without a look at this day?',
        message: sent
          ? `${name} has ${counted(casesOf(sent), 'case')} of ${day} already. With these it has ${casesOf(sent) + total}.`
          : `What ${name} has of ${day} could not be loaded. A tally that is sent twice counts twice.`,
        confirmLabel: `Add ${counted(total, 'case')}`,
      });
    },
    { done: false, onDone: agreed => agreed && draft.submit() },
  );

  return (
    <Dialog
      title="New GP Capture"
      size={760}
      onClose={onClose}
      onLeave={draft.leave}
      onSubmit={() => total > 0 && void look.run()}
      busy={draft.busy || look.busy}
      foot={
        <div className="sgc-foot">
          <p>
            <strong>{total}</strong> {total === 1 ? 'case' : 'cases'} in all
          </p>
          <Button variant="default" disabled={draft.busy} onClick={() => draft.leave(onBack)}>
            Back
          </Button>
          <Button type="submit" loading={draft.busy || look.busy} disabled={total === 0}>
            Send {counted(total, 'case')}
          </Button>
        </div>
      }
    >
      <ActionError of={draft} />
      {Boolean(facilities.error) && !facilities.data && (
        <LoadFailed
          error={facilities.error}
          what="The facilities could not be loaded."
          onRetry={facilities.reload}
          busy={facilities.refreshing}
        />
      )}
      <div className="sgc-who">
        <DateInput label="Date" {...draft.field('eventDate')} />
        <TimeInput label="Time" {...draft.field('time')} />
        <Select
          label="Facility"
          placeholder={facilities.loading ? 'Loading…' : 'Choose'}
          searchable
          limit={80}
          data={options.map(({ id, name: label }) => ({ value: id, label }))}
          {...draft.field('facility')}
        />
        <TextInput label="Clinician" {...draft.field('clinician')} />
      </div>
      {isOfAnotherDay && (
        <Alert
          mt="md"
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          title={`This tally is of ${captureDay(begun)}`}
        >
          Send it first, and count the cases of today in a new capture.
        </Alert>
      )}
      {others.length > 0 && (
        <Alert
          mt="md"
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          title={
            others.length === 1
              ? `This day has a capture already: ${captureText(others[0]!)}`
              : `This day has ${others.length} captures already: ${others.map(captureText).join('; ')}`
          }
        >
          Enter only the cases that came after {others.length === 1 ? 'it. Both' : 'them. All'} count.
        </Alert>
      )}
      {Boolean(known.error) && !known.data && (
        <LoadFailed
          error={known.error}
          what="What this facility has for this day could not be loaded."
          onRetry={known.reload}
          busy={known.refreshing}
        />
      )}
      <ul className="sgc-counts">
        {GP_CONDITIONS.map(condition => (
          <li key={condition} data-some={Number(form.counts[condition]) > 0 || undefined}>
            {condition}
            <CountField
              label={condition}
              value={form.counts[condition] ?? ''}
              onChange={text => change({ counts: { ...form.counts, [condition]: text } })}
            />
          </li>
        ))}
      </ul>
      <Textarea label="Note" rows={2} mt="sm" {...draft.field('note')} />
    </Dialog>
  );
}
