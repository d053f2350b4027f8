/*
 * Shows the doses asked for one child, lets the user tick them, pick the vial of each, and sends
 * the ticked ones as one batch. Three loads feed it: pharmacy supply, dose history and, where a
 * dose depends on it, birth data. Each render works out afresh from these and the user's own state
 * which doses are chosen, from which source and with what caution, so a reload corrects the rows
 * by itself. A send without an answer reloads the history and keeps the form open; a send with a
 * result replaces the form with GiveOutcome.
 */
import { Alert, Button, Checkbox, TextInput } from '@mantine/core';
import { IconAlertOctagon, IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { knownAllergiesTo } from '#areas/pharmacy/services/medicineChecks';
import { areStillLoading } from '#core/clinical/allergyState';
import { askAboutSmallness, dependsOnBirth } from '#core/clinical/vaccineFacts';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { nameWithMark } from '#core/display/babies';
import { getUserDisplayName } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { waitingWrites } from '#core/http/waitingWrites';
import { type Fields, idOf } from '#core/kit/answers';
import { formatDay, localMoment } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { loadAtBirth } from '../services/atBirth';
import { formatShortDate, getDoseStatus, givenByText } from '../services/doseStatus';
import { loadDoseHistory, reactionAgainst } from '../services/immunizationReactions';
import { immunizationService, type VaccineStockItem } from '../services/immunizationService';
import type { PlannedDose } from '../services/plannedDose';
import { withWaitingRecords } from '../services/waitingDoses';
import { DoseSourcePicker } from './DoseSourcePicker';
import { type DoseSource, doses as doseCount, shownBatch, usualSource } from './doseSources';
import { GiveOutcome } from './GiveOutcome';
import {
  AHEAD_MS,
  type AllergyTo,
  type BatchOutcome,
  batchItems,
  batchOutcome,
  bornFrom,
  cautionFor,
  doseName,
  firstTicks,
  type GivenDose,
  lately,
  problemsInWords,
  problemsOf,
} from './giveRules';
import { STATUS_COLORS } from './statusColors';
import './vaccines.css';

interface GiveDosesDialogProps {
  /** The child's record, or what a list knows of it. */
  child: Fields;
  doses: readonly PlannedDose[];
  onClose: () => void;
  /** After something was sent. */
  onDone: () => void;
}

/**
 * What the pharmacy and the hospital's schedule say together. Both maps are keyed by the
 * template's id, so a dose is looked up with its scheduleTemplateId, not with its own _id.
 */
interface Supply {
  stock: VaccineStockItem[];
  /** The pharmacy's item of each dose of the schedule. */
  links: ReadonlyMap<string, string>;
  /** What the hospital wants its staff to know of each. */
  staffNotes: ReadonlyMap<string, string>;
  /**
   * True when either of the two requests failed, even though the other half is filled and used.
   */
  isMissing: boolean;
}

/** A vaccine can be recorded without the pharmacy: then the lot is typed. */
async function loadSupply(signal: AbortSignal): Promise<Supply> {
  // allSettled keeps one failure from throwing away the other answer. If the schedule fails and
  // the stock arrives, the stock is still offered, both maps are empty and isMissing is true. The
  // load therefore ends with data in either case, which isReady below relies on.
  const [stock, schedule] = await Promise.allSettled([
    immunizationService.getVaccineStock('', signal),
    immunizationService.getFacilitySchedule(signal),
  ]);
  // A failed schedule counts as an empty one, so both maps can be built without a further check.
  const templates = schedule.status === 'fulfilled' ? schedule.value.list : [];
  return {
    stock: stock.status === 'fulfilled' ? stock.value : [],
    links: new Map(templates.map(dose => [dose._id, dose.stockDrugCode])),
    staffNotes: new Map(templates.map(dose => [dose._id, dose.notes])),
    isMissing: stock.status === 'rejected' || schedule.status === 'rejected',
  };
}

/**
 * What GiveOutcome needs once a send has gone through: the outcome read from the answer, and the
 * lots as they stood at the moment of sending, for comparison with the lots the server says it
 * used.
 */
export interface Sent extends BatchOutcome {
  /** The lot that stood on the screen for each dose. */
  shownLots: ReadonlyMap<string, string>;
}

/** Records what is in the syringe: which vaccines, from which vials. What this child did not tolerate stays in sight. */
export function GiveDosesDialog({ child, doses: asked, onClose, onDone }: GiveDosesDialogProps) {
  // What others do meanwhile must not move the rows under the pointer.
  const [doses] = useState(asked);
  const patient = useWholePatient(child);
  // Taken from child and not from the loaded patient, so the loads below have their id from the
  // first render.
  const patientId = idOf(child);
  const { allergies } = usePatientAllergies(patient);
  const supply = useLoaded({ load: loadSupply, every: 0 });
  const history = useLoaded({
    choice: [patientId],
    // The server's history comes first and the writes still waiting on this computer are laid over
    // it. A dose saved earlier without a connection thus counts as recorded here and is not
    // offered for a second recording.
    load: async signal => {
      const told = await loadDoseHistory(patientId, signal);
      // Also what a server has refused to record: the child had it all the same.
      return withWaitingRecords(told, (await waitingWrites()).changes);
    },
    every: 0,
  });
  const ageDays = ageDaysOf(patient);
  const birth = useLoaded({
    choice: [patientId],
    when: doses.some(dose => dependsOnBirth(dose, ageDays)),
    load: signal => loadAtBirth(patientId, signal),
    every: 0,
  });
  /** What whoever gives it has to ask first, of a baby that was born early or small. */
  const questionAbout = (dose: PlannedDose): string => {
    // Failed with nothing loaded earlier. Data from a former load still counts as read, and doses
    // that do not depend on birth get no such warning.
    const isUnread = Boolean(birth.error) && !birth.data && dependsOnBirth(dose, ageDays);
    return isUnread
      ? 'Weeks and weight at birth could not be loaded: look at them first'
      : askAboutSmallness(dose, { ...birth.data, ageDays });
  };
  const known = history.data;
  // The names of the child's allergies that speak against a dose, or an empty string for none. The
  // word is cut off and put back so that it stands there exactly once: "Measles Vaccine" and
  // "Measles" both become "Measles vaccine".
  const allergyTo: AllergyTo = dose =>
    knownAllergiesTo(
      { drug: `${dose.vaccineName.replace(/\s*vaccine$/i, '')} vaccine`, brand: dose.seriesName },
      allergies,
    ).join('; ');
  // Undefined means that the user has touched no box yet, and the suggested ticks apply. An empty
  // set is something else: the user has unticked everything, and that must hold.
  const [ticked, setTicked] = useState<ReadonlySet<string>>();
  // Keyed by the dose's _id, like doctors below. Unticking leaves the entry in place, so ticking
  // the dose again brings the choice back; it is not sent meanwhile, because given takes chosen
  // doses alone.
  const [choices, setChoices] = useState<Readonly<Record<string, DoseSource>>>({});
  const [doctors, setDoctors] = useState<Readonly<Record<string, string>>>({});
  // The function runs once, on opening, so the field does not creep forward with each render. It
  // starts from the server's time because the check against the future uses the same clock.
  const [givenAt, setGivenAt] = useState(() => localMoment(serverNow()));
  const [note, setNote] = useState('');
  // Set when a send that needed the server failed for want of a connection. "no answer" means the
  // request may have arrived all the same, "no line" that it did not.
  const [isUnsent, setUnsent] = useState<'no line' | 'no answer'>();
  // Stays undefined until a send has a result; from then on the outcome is shown in place of the
  // form.
  const [sent, setSent] = useState<Sent>();

  const now = serverNow();
  const { stock = [], links, staffNotes, isMissing } = supply.data ?? {};
  // A failed history also ends its loading, so the form opens without it and an alert says that
  // reactions are not known. Supply has to have data, which loadSupply delivers even when its
  // requests fail.
  const isReady = supply.data !== undefined && !history.loading && !birth.loading;
  // Both signs are needed: an earlier send that failed, and a history that came from the cache or
  // not at all. Once a reload reaches the server this turns false again, and the choices left to
  // the server count once more.
  const isOffline = isUnsent !== undefined && Boolean(history.fromCache || history.error);
  // Also what somebody, or this very dialog without hearing of it, has recorded meanwhile.
  const recordedOf = ({ _id }: PlannedDose) =>
    known?.plan.find(each => each._id === _id && each.immunizationRecordId !== '');
  // As long as nothing was ticked by hand, the suggestion is worked out again on each render, so
  // it takes in history and allergies that arrive late.
  const wanted = ticked ?? firstTicks(doses, known, now, allergyTo);
  // Recorded doses drop out even if the user had ticked them. Of ticked A and B, with B found
  // recorded after a reload, A alone is left to send, which keeps a second try from recording B
  // twice.
  const chosen = new Set(doses.filter(dose => wanted.has(dose._id) && !recordedOf(dose)).map(idOf));
  // An empty code in the schedule is turned into undefined, so "no link" has one form for the code
  // that uses it.
  const codeOf = (dose: PlannedDose) => links?.get(dose.scheduleTemplateId) || undefined;
  const choiceOf = (dose: PlannedDose): DoseSource => {
    const own = choices[dose._id];
    // A choice of "auto" needs the server, so without a connection it gives way to the usual
    // source for that state. It is passed over and not deleted: it applies again when isOffline
    // turns false.
    if (own && !(isOffline && own.source === 'auto')) return own;
    return { source: usualSource(dose, stock, codeOf(dose), isOffline), lotNumber: '' };
  };
  // The doses as they would be sent now, in the order of the rows. The button, the sum in the
  // foot, the problems and the batch all read this one list, so what is counted is what is sent.
  const given = doses
    .filter(({ _id }) => chosen.has(_id))
    .map((dose): GivenDose => {
      // Worked out against all the doses of the dialog, with the same arguments as for the rows
      // below. The two must stay alike, or a row could ask for a doctor while the check does not,
      // or the other way round.
      const { reaction } = cautionFor(dose, doses, known, now, allergyTo);
      return { dose, choice: choiceOf(dose), reaction, agreedBy: doctors[dose._id] };
    });
  const problems = problemsInWords(problemsOf(given, givenAt));
  // AHEAD_MS leaves some room for clocks that differ a little. An empty field gives NaN here, and
  // a comparison with NaN is false, so mayRecord has to test for the empty field itself.
  const isFuture = new Date(givenAt).getTime() > now.getTime() + AHEAD_MS;

  const recording = useAction(
    async (): Promise<Sent | undefined> => {
      // Noted before the request, because the stock on the screen can change afterwards. Without a
      // matching batch the lot is an empty string, so each given dose has an entry.
      const shownLots = new Map(
        given.map(({ dose, choice }) => [
          dose._id,
          shownBatch(choice.source, stock, codeOf(dose))?.batchNumber ?? '',
        ]),
      );
      // One dose left to "auto" makes the whole batch need the server, since the batch goes out as
      // one request.
      const needsServer = given.some(({ choice }) => choice.source === 'auto');
      let answer: unknown;
      try {
        const items = batchItems(given, givenAt, note);
        const about = { needsServer, patientName: patientName(patient) };
        answer = await immunizationService.administerBatch(items, about);
      } catch (error) {
        // Two kinds of failure go on to useAction and are shown as an error: those that have
        // nothing to do with the connection, and those of a batch in which each lot was already
        // chosen. What is left can be mended by choosing lots.
        if (!needsServer || !isOfflineError(error)) throw error;
        setUnsent(error.mayHaveArrived ? 'no answer' : 'no line');
        // This reload answers two questions at once: whether the connection is still gone, which
        // sets isOffline, and whether the doses were recorded after all, which unticks and locks
        // their rows.
        await history.reload();
        // Leaves sent undefined, so the form stays open with what was typed.
        return undefined;
      }
      return { shownLots, ...batchOutcome(answer) };
    },
    {
      done: false,
      failed: 'Could not record these doses.',
      onDone: setSent,
    },
  );

  // Has to stand below the last hook: React needs the same hooks in the same order on each render,
  // and this return leaves the rest of the function out.
  if (sent)
    return (
      <GiveOutcome
        {...sent}
        doses={doses}
        childName={nameWithMark(patientName(patient), patient)}
        onDone={() => {
          // The caller hears that something was sent first, and then takes the dialog away.
          onDone();
          onClose();
        }}
      />
    );

  const tick = (id: string) => {
    // Starts from chosen and not from ticked, so the first click keeps the other suggested ticks.
    // With A and B suggested, a click on B leaves A.
    const next = new Set(chosen);
    // delete returns false when the id was not in the set, and in that case it is added: one line
    // for both directions.
    if (!next.delete(id)) next.add(id);
    setTicked(next);
  };
  const recent = lately(known?.recorded ?? [], now);
  // Set when there is exactly one dose, whose name then goes into the title.
  const [only] = doses.length === 1 ? doses : [];
  // Whoever is faster than the allergies must not record what they speak against.
  const isKnown = isReady && !areStillLoading(allergies);
  // Guards the submit handler as well as the button, so pressing Enter cannot send an unfinished
  // form.
  const mayRecord = isKnown && given.length > 0 && problems.length === 0 && !isFuture && givenAt !== '';
  return (
    <Dialog
      title={
        <PatientTitle
          title={only ? `Give ${doseName(only)}` : 'Give vaccines'}
          patient={patient}
          allergies={allergies}
        />
      }
      size={1040}
      unsaved={ticked !== undefined || note !== '' || Object.keys(choices).length > 0}
      busy={recording.busy}
      onClose={onClose}
      onSubmit={() => mayRecord && void recording.run()}
      foot={leave => (
        <>
          <p className="gv-sum">
            <b>{doseCount(given.length)} selected</b>
            {given.length > 0 && ` · given by you, ${getUserDisplayName(getCurrentUser() ?? {})}`}
            {problems.length > 0 && <span role="alert"> · {problems.join(' · ')}</span>}
          </p>
          <Button variant="default" onClick={leave} disabled={recording.busy}>
            Cancel
          </Button>
          <Button type="submit" disabled={!mayRecord} loading={recording.busy}>
            Record {given.length > 0 ? doseCount(given.length) : 'doses'}
          </Button>
        </>
      )}
    >
      <ActionError of={recording} />
      {isOffline && (
        <Alert color="warning" mb="sm" icon={<IconAlertTriangle size={18} />}>
          No connection: choose the lot of each vial that is in your hand. The doses are then saved on this
          computer and sent later.
          {isUnsent === 'no answer' &&
            ' They may have been recorded anyway: look at the plan first, once there is a connection.'}
        </Alert>
      )}
      {isUnsent && !isOffline && (
        <Alert color="warning" mb="sm" icon={<IconAlertTriangle size={18} />}>
          {doses.some(recordedOf)
            ? 'No answer came, but what is no longer ticked has been recorded.'
            : 'No answer came, and nothing has been recorded: try again.'}
        </Alert>
      )}
      {history.data?.reactions.map(({ vaccineName, text, doseNumber, givenAt: at, lotNumber }) => (
        <Alert
          key={`${vaccineName} ${at}`}
          color="critical"
          mb="sm"
          py={8}
          icon={<IconAlertOctagon size={20} />}
        >
          <b>Severe reaction to {vaccineName}.</b>{' '}
          {[text, `${doseNumber}, ${formatDay(at, 'short', '')}`, lotNumber && `lot ${lotNumber}`]
            .filter(Boolean)
            .join(' · ')}
        </Alert>
      ))}
      {Boolean(history.error) && !history.data && (
        <Alert color="critical" mb="sm" py={8} role="alert" icon={<IconAlertOctagon size={20} />}>
          <b>Reactions not known:</b> what this child was given before could not be loaded. Ask the family
          before you give anything.{' '}
          <Button size="compact-xs" variant="default" onClick={() => history.reload()}>
            Try again
          </Button>
        </Alert>
      )}
      {recent.length > 0 && (
        <p className="gv-lately">
          <b>Given in the last 4 weeks:</b>{' '}
          {recent
            .map(each =>
              [
                `${doseName(each)}, ${formatShortDate(each.administeredDate, now)}`,
                givenByText(each.administeredByName),
              ]
                .filter(Boolean)
                .join(' '),
            )
            .join(' · ')}
        </p>
      )}
      {isMissing && (
        <Alert color="warning" mb="sm" py={8} icon={<IconAlertTriangle size={18} />}>
          The pharmacy’s stock could not be loaded: type the lot of each vial.{' '}
          <Button
            size="compact-xs"
            variant="default"
            onClick={() => supply.reload()}
            loading={supply.refreshing}
          >
            Try again
          </Button>
        </Alert>
      )}
      {isReady ? (
        <div className="gv-doses">
          {doses.map(dose => {
            const caution = cautionFor(dose, doses, known, now, allergyTo);
            // The entry from the history, if there is one, wins over the frozen dose for the
            // status. It also disables the checkbox and hides the warnings that matter only before
            // giving.
            const recorded = recordedOf(dose);
            const status = getDoseStatus(recorded ?? dose, now);
            const isChosen = chosen.has(dose._id);
            const question = questionAbout(dose);
            const staffNote = staffNotes?.get(dose.scheduleTemplateId);
            return (
              <section
                key={dose._id}
                aria-label={doseName(dose)}
                data-danger={caution.reaction ? true : undefined}
              >
                <Checkbox
                  checked={isChosen}
                  disabled={recorded !== undefined}
                  onChange={() => tick(dose._id)}
                  label={
                    <>
                      <b>{dose.vaccineName}</b> {dose.doseNumber}
                      <small>{[...new Set([dose.route, dose.site])].filter(Boolean).join(' · ')}</small>
                      {staffNote && <small>{staffNote}</small>}
                      {dose.prescriptionReason && (
                        <small>
                          Prescribed{dose.prescribedByName && ` by ${dose.prescribedByName}`}:{' '}
                          {dose.prescriptionReason}
                        </small>
                      )}
                      {dose.notes && <small>{dose.notes}</small>}
                    </>
                  }
                />
                <Tag color={caution.reaction && !recorded ? 'critical' : STATUS_COLORS[status.key]}>
                  {caution.reaction && !recorded ? 'Check before giving' : status.label}
                </Tag>
                <div>
                  {question && !recorded && <p className="gv-held">{question}.</p>}
                  {isChosen && caution.reaction && (
                    <TextInput
                      label="Which doctor has agreed?"
                      withAsterisk
                      mb="xs"
                      maxLength={120}
                      value={doctors[dose._id] ?? ''}
                      onChange={event => setDoctors({ ...doctors, [dose._id]: event.currentTarget.value })}
                    />
                  )}
                  {isChosen && caution.doubt && <p className="gv-held">{caution.doubt}.</p>}
                  {isChosen ? (
                    <DoseSourcePicker
                      dose={dose}
                      stock={stock}
                      isOffline={isOffline}
                      choice={choiceOf(dose)}
                      onChange={choice => setChoices({ ...choices, [dose._id]: choice })}
                      linkedCode={codeOf(dose)}
                    />
                  ) : (
                    !recorded &&
                    (caution.reaction || caution.doubt) && (
                      <p className="gv-held">
                        {caution.reaction
                          ? `Not ticked because of the ${reactionAgainst(dose, known?.reactions ?? []) ? 'reaction' : 'allergy'}. Ticking it asks which doctor has agreed.`
                          : `Not ticked: ${caution.doubt}.`}
                      </p>
                    )
                  )}
                </div>
              </section>
            );
          })}
        </div>
      ) : (
        // As high as the vials that will stand there.
        <div className="gv-doses" style={{ height: doses.length * 78 + 2, padding: '10px 14px' }}>
          <p>Checking pharmacy stock…</p>
          <SkeletonRows />
        </div>
      )}
      <Below of={[supply, history, birth]}>
        <div className="gv-common">
          <DateTimeInput
            label="Given at"
            withAsterisk
            min={bornFrom(patient)}
            value={givenAt}
            onChange={event => setGivenAt(event.target.value)}
            error={isFuture && 'Can’t be in the future.'}
          />
          <TextInput
            label="Note (optional)"
            placeholder="e.g. Given in the postnatal ward"
            maxLength={2000}
            value={note}
            onChange={event => setNote(event.currentTarget.value)}
          />
        </div>
      </Below>
    </Dialog>
  );
}
