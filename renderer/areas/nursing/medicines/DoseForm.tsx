import { Alert, Button, Checkbox, SegmentedControl, Select, Text, TextInput } from '@mantine/core';
import { IconAlertTriangleFilled } from '@tabler/icons-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { MarAdministration } from '#areas/pharmacy/services/medicationOrdersService';
import { NOT_CHECKED } from '#areas/pharmacy/services/medicineChecks';
import { hasRole } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import { type AllergyState, allergiesInWords, areStillLoading } from '#core/clinical/allergyState';
import { withoutNoting } from '#core/clinical/resultDangers';
import { type ApiError, isRefusal } from '#core/http/ApiError';
import { isChangedMeanwhile } from '#core/http/decisions';
import { serverNow } from '#core/http/serverTime';
import { idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrentUser } from '#core/session/sessionStore';
import { CoSignFields } from '#ui/clinical/WitnessDialog';
import { ActionError } from '#ui/data/ActionError';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import {
  administrationOf,
  type DoseEntry,
  type DoseOutcome,
  EMPTY_ENTRY,
  MAR_OUTCOMES,
  type MarDose,
  missingInEntry,
  reasonsNotGiven,
  WITHHELD,
  WITHOUT_CONNECTION,
} from '../services/medicationAdministrationRules';
import { DOSE_UNCLEAR, newsOfDose, recordDose } from '../services/medicationAdministrations';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { getCurrentShift } from '../services/shifts';
import {
  allergyAnswered,
  allergyTo,
  askedSince,
  doubtAbout,
  doubtfulTime,
  givenAnyway,
  openInteractions,
  shortMedicine,
  wasBorne,
  withNews,
} from './doseTexts';
import { useBeforeChemotherapy } from './useBeforeChemotherapy';
import { WhomToCall } from './WhomToCall';

/** What speaks against giving it, from the patient's allergies and results or from the server. */
interface Warning {
  text: string;
  allergy?: boolean;
  interaction?: boolean;
  result?: boolean;
  /** Since the form was opened its prescriber has stopped it, or a colleague has given this dose. */
  over?: 'stopped' | 'given';
}

const OVER: Record<string, Warning['over']> = { ORDER_ENDED: 'stopped', DOSE_ALREADY_RECORDED: 'given' };

interface DoseFormProps {
  dose: MarDose;
  patientName: string;
  now: number;
  isOnline: boolean;
  allergies: AllergyState;
  /** The critical result that the medicine would make worse. */
  danger?: string;
  /** It would have to be swallowed, and the patient may have nothing by mouth. */
  isFasting: boolean;
  onClose: () => void;
  onRecorded: () => void;
  /** Asks the server anew: after a refusal somebody else may have given the dose. */
  onLookAgain: () => void;
}

/** Who works on her ward now, by staff record; nobody where that can't be looked up. */
async function staffBesideHer(userId: string, signal: AbortSignal): Promise<ReadonlySet<string>> {
  const shift = getCurrentShift();
  const { wardId } = await nurseWardAssignmentService.getMyShift(userId, undefined, undefined, signal);
  const onWard = await nurseWardAssignmentService.getWardOnShift(wardId ?? '', shift, signal).catch(() => []);
  return new Set(onWard.map(({ staff }) => idOf(staff)));
}

/**
 * Everybody who may sign as the second nurse, first those of her ward who are at work; the person who gives the dose is
 * not among them.
 */
async function loadSecondNurses(signal: AbortSignal) {
  const user = getCurrentUser();
  const [staff, near] = await Promise.all([
    staffService.getAllPaginatedForNurseDashboard({}, signal),
    staffBesideHer(idOf(user), signal),
  ]);
  const nurses = staff.flatMap(person => {
    const { _id: id, userId, name } = person;
    const isSelf = [id, userId].includes(idOf(user));
    return hasRole(person, 'nurse') && !isSelf && name ? { id, name } : [];
  });
  return nurses.sort((a, b) => Number(near.has(b.id)) - Number(near.has(a.id)));
}

/** The second of the two actions. Its question holds patient, medicine, dose, route and time. */
export function DoseForm(props: DoseFormProps) {
  const { dose, patientName, now, isOnline, allergies, danger, onClose, onRecorded, onLookAgain } = props;
  const [entry, setEntry] = useState<DoseEntry>(EMPTY_ENTRY);
  const [refused, setRefused] = useState<Warning>();
  const [answered, setAnswered] = useState<readonly string[]>([]);
  /** What others did since the list was read. */
  const [meanwhile, setMeanwhile] = useState('');
  const sent = useRef<{ entry: DoseEntry; body?: MarAdministration }>(undefined);
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => form.current?.focus({ preventScroll: true }), []);
  const { row } = dose;
  const change = (fields: Partial<DoseEntry>) => setEntry(before => ({ ...before, ...fields }));
  const guard = useUnsaved(
    entry.notes.trim() !== '' || entry.agreedBy.trim() !== '' || entry.reasonCode !== '',
  );
  const nurses = useLoaded({ load: loadSecondNurses, when: row.requiresCoSign });
  const unusual = withNews(doubtfulTime(dose, now), meanwhile);
  // Read and confirmed once, it is no answer to what has come up since.
  const doubt = doubtAbout(unusual, dose);
  const isGiven = entry.outcome === 'given';
  const medicine = shortMedicine(row.facts);
  const knownAllergy = allergyTo(row, allergies);
  const allergyAnswer = allergyAnswered(dose, allergies);
  const allergyTold = [knownAllergy, knownAllergy && allergyAnswer].filter(Boolean).join('. ');
  const chemotherapy = useBeforeChemotherapy(row);
  const interactions = openInteractions(dose);
  // Asked about before anything is given: by the time it is recorded the patient has often swallowed it.
  const known: readonly Warning[] = [
    { text: wasBorne(dose, allergyAnswer) ? '' : allergyTold, allergy: true },
    // One question, since the reason is one: a second would come with the answer to the first.
    {
      text: [interactions, danger, chemotherapy.text].filter(Boolean).join(' '),
      interaction: interactions !== '',
      result: true,
    },
  ];
  const warning = refused ?? known.find(({ text }) => text && !answered.includes(withoutNoting(text)));

  const record = useAction(
    // The next dose is reckoned from this moment, at other workstations too: a wrong clock must not bring it forward.
    async (whole: DoseEntry) => {
      // After a refusal, such as a wrong PIN, time has passed as well.
      if (whole.outcome === 'given' && !whole.givenAlready) {
        const news = await newsOfDose(dose, serverNow().getTime(), sent.current?.body);
        // Once told, pressing again is the answer.
        if (news && (!meanwhile || meanwhile !== askedSince(news.code, news.message))) throw news;
      }
      // After a lost answer the same press is the same dose. As needed, a changed entry would be one more.
      const before = sent.current;
      const isSame = before?.entry === whole;
      // By the time the server hears of it nobody can hold it back any more.
      const told = isOnline ? whole : { ...whole, givenAlready: whole.givenAlready || WITHOUT_CONNECTION };
      // Word for word the same, also where the line went in between: else it counts as a second dose.
      const body = (isSame && before.body) || administrationOf(dose, told, serverNow());
      sent.current = { entry: whole, body };
      return recordDose(dose, body, before !== undefined && (Boolean(dose.slotId) || isSame));
    },
    {
      done: false,
      failed: 'Administration recording failed. Please verify and retry.',
      about: `${medicine}, for ${patientName}`,
      onFailed: error => {
        const text = apiErrorMessage(error, '');
        const { code } = error as ApiError;
        // Refused, it was not given: the next try has a time of its own.
        if (isRefusal(error) && sent.current) sent.current = { entry: sent.current.entry };
        // Nor was it sent: pressed again, it is no repetition that may pass.
        if (code === DOSE_UNCLEAR) sent.current = undefined;
        const allergy = /allergy/i.test(text);
        const interaction = /interaction/i.test(text);
        const over = OVER[code ?? ''];
        // The row then says what holds now, and the question with it.
        if (isChangedMeanwhile(error)) onLookAgain();
        const asked = askedSince(code, text);
        if (asked) {
          change({ confirmed: '' });
          setMeanwhile(asked);
        }
        // Any other reason, such as a wrong PIN, is shown and mended in the form itself.
        setRefused(allergy || interaction || over ? { text, allergy, interaction, over } : undefined);
      },
      onDone: () => {
        guard.saved();
        onRecorded();
        onClose();
      },
    },
  );
  const missing = missingInEntry(dose, entry, doubt);
  const submit = (whole = entry) => {
    if (!record.busy && !missingInEntry(dose, whole, doubt)) void record.run(whole);
  };
  const hold = () => {
    const held: DoseEntry = {
      ...entry,
      outcome: 'held',
      reasonCode: 'safety_warning',
      notes: entry.notes || (warning?.text ?? ''),
    };
    // Should that fail, the form says so, and still means to hold the dose.
    setEntry(held);
    submit(held);
  };
  const leave = () => {
    // Not before: the dose would leave the list, and the words of the refusal with it.
    if (record.error) onLookAgain();
    onClose();
  };
  const question = isGiven
    ? `Give ${medicine}, to ${patientName} now, ${formatTime(now)}?`
    : `Why was ${medicine}, not given to ${patientName}?`;

  // Whoever can record it already gives it, and reads only then what speaks against it.
  if (chemotherapy.isAsking || areStillLoading(allergies))
    return (
      <section className="mr-form" aria-label={question}>
        <h2>{question}</h2>
        <SkeletonRows rows={2} />
        <Button variant="default" onClick={onClose}>
          Cancel
        </Button>
      </section>
    );
  if (warning?.over && isGiven)
    return (
      <form
        className="mr-form"
        aria-label={question}
        onSubmit={event => {
          event.preventDefault();
          if (entry.givenAlready.trim()) submit();
        }}
      >
        <h2>{question}</h2>
        <Alert mt="sm" role="alert" color="critical" icon={<IconAlertTriangleFilled />} title={warning.text}>
          {warning.over === 'given'
            ? `Don't give it again. If ${patientName} has had it from you as well, record that: the doctors have to know.`
            : `If ${patientName} has had it already, record that: whoever stopped it has to know.`}
        </Alert>
        <div className="mr-fields">
          <TextInput
            label="How it came that it was given"
            flex={1}
            value={entry.givenAlready}
            onChange={event => change({ givenAlready: event.target.value })}
          />
          <Button
            type="submit"
            variant="default"
            c="critical.7"
            disabled={!entry.givenAlready.trim()}
            loading={record.busy}
          >
            It was given already
          </Button>
          <Button onClick={leave} disabled={record.busy} autoFocus>
            Don't give it
          </Button>
        </div>
      </form>
    );

  if (warning && isGiven) {
    const overrides = {
      ...(warning.allergy && { allergyOverrideReason: entry.allergyOverrideReason }),
      ...(warning.interaction && { interactionOverrideReason: entry.interactionOverrideReason }),
      ...(warning.result && { notes: entry.notes }),
    };
    const reason = Object.values(overrides)[0] ?? '';
    return (
      <form
        className="mr-form"
        aria-label={question}
        onSubmit={event => {
          event.preventDefault();
          if (!reason.trim()) return;
          setAnswered([...answered, withoutNoting(warning.text)]);
          // Nothing was recorded yet where the question stood before the form.
          if (refused) submit();
        }}
      >
        <h2>{question}</h2>
        <Alert mt="sm" role="alert" color="critical" icon={<IconAlertTriangleFilled />} title={warning.text}>
          {/* Both lines from the start: the buttons below stay under the pointer when the name comes. */}
          <Text size="sm" mih="2lh">
            Hold the dose and call <WhomToCall row={row} />.
          </Text>
        </Alert>
        <div className="mr-fields">
          <TextInput
            label="Reason to give it anyway"
            flex={1}
            value={reason}
            onChange={event => {
              const text = event.target.value;
              change({
                ...(warning.allergy && { allergyOverrideReason: text }),
                ...(warning.interaction && { interactionOverrideReason: text }),
                ...(warning.result && { notes: text }),
              });
            }}
          />
          <Button variant="default" onClick={leave} disabled={record.busy}>
            Cancel
          </Button>
          <Button type="submit" variant="default" c="critical.7" disabled={!reason.trim() || record.busy}>
            Give anyway
          </Button>
          <Button onClick={hold} loading={record.busy} autoFocus>
            Hold the dose
          </Button>
        </div>
      </form>
    );
  }

  const leaveByKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.defaultPrevented) void guard.leave(leave);
  };
  const label = isGiven
    ? `Record ${row.facts.dose ?? 'dose'} given`
    : `Record as ${entry.outcome === 'missed' ? 'missed' : 'held'}`;
  return (
    <form
      className="mr-form"
      aria-label={question}
      // Whoever opened it by keyboard goes on in it.
      ref={form}
      tabIndex={-1}
      onKeyDown={leaveByKey}
      onSubmit={event => {
        event.preventDefault();
        submit();
      }}
    >
      <h2>{question}</h2>
      {isGiven && knownAllergy && (
        <Text size="sm" mt="sm" c="critical.7" fw={600}>
          {knownAllergy}.{' '}
          {givenAnyway({ reason: entry.allergyOverrideReason.trim(), by: '', at: '' }) || allergyAnswer}
        </Text>
      )}
      {!isGiven && (
        <Select
          mt="sm"
          label="Reason"
          withAsterisk
          data={reasonsNotGiven(props.isFasting)}
          value={entry.reasonCode || null}
          onChange={value => change({ reasonCode: value ?? '' })}
        />
      )}
      {isGiven && !isOnline && (
        <Text role="status" size="sm" mt="sm" c="yellow.9" fw={600}>
          {NOT_CHECKED}: there is no connection. {allergiesInWords(allergies)}.
        </Text>
      )}
      {isGiven && unusual && (
        <Checkbox
          mt="sm"
          label={`It is right to give it now, ${unusual}`}
          checked={entry.confirmed === doubt}
          onChange={event => change({ confirmed: event.currentTarget.checked ? doubt : '' })}
        />
      )}
      {isGiven && row.isOnHold && (
        <TextInput
          mt="sm"
          label="Who agreed to give it, though it is on hold at the pharmacy?"
          withAsterisk
          value={entry.agreedBy}
          onChange={event => change({ agreedBy: event.target.value })}
        />
      )}
      {isGiven && row.requiresCoSign && (
        <div className="mr-second">
          <CoSignFields
            label="Second nurse"
            people={nurses.data ?? []}
            value={{ id: entry.coSignedById, pin: entry.coSignerPin }}
            onChange={({ id, pin }) => change({ coSignedById: id, coSignerPin: pin })}
            disabled={record.busy}
          />
          {Boolean(nurses.error) && !nurses.data && (
            <Text size="sm" c="critical.7">
              The nurses could not be loaded.{' '}
              <Button variant="subtle" size="compact-xs" onClick={nurses.reload}>
                Try again
              </Button>
            </Text>
          )}
        </div>
      )}
      <div className="mr-fields" data-last>
        <SegmentedControl
          aria-label="Outcome"
          data={MAR_OUTCOMES.map(each => ({ value: each.status, label: each.label }))}
          value={entry.outcome}
          onChange={outcome => change({ outcome: outcome as DoseOutcome })}
          disabled={record.busy}
        />
        <TextInput
          placeholder={entry.reasonCode === WITHHELD ? 'Who withheld it' : 'Notes'}
          aria-label={entry.reasonCode === WITHHELD ? 'Who withheld it' : 'Notes'}
          flex={1}
          value={entry.notes}
          onChange={event => change({ notes: event.target.value })}
        />
        <Button variant="default" onClick={() => guard.leave(leave)} disabled={record.busy}>
          Cancel
        </Button>
        <Button type="submit" disabled={Boolean(missing)} loading={record.busy} title={missing}>
          {label}
        </Button>
      </div>
      {/* Below: whoever mends a PIN finds its field and the button where they were. */}
      <ActionError of={record} mt="md" mb={0} />
    </form>
  );
}
