/*
 * Shows one candidate of a trial and offers what may be done with them next. CandidateView loads
 * the record by its ID and hands it to Whole, which also loads the trial, looks up what is still
 * waiting on this computer, and works out from all three which buttons and warnings appear. Moves
 * between stages are described as data by `fail` and nextStep and run by useStatusActions. The
 * cards for questions, contact and history get the same record together with its reload function,
 * and pass that on to their own actions so that the page follows what was saved.
 */
import { ActionIcon, Alert, Anchor, Button, Select, Text, Textarea } from '@mantine/core';
import {
  IconAlertTriangle,
  IconArrowLeft,
  IconBan,
  IconCheck,
  IconQuestionMark,
  IconX,
} from '@tabler/icons-react';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { choicesOf } from '#core/kit/words';
import { YesNoChoice } from '#ui/clinical/SegmentChoice';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { Question } from '#ui/dialogs/questions';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { useDraft } from '#ui/dialogs/useDraft';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { Timeline } from '#ui/page/Timeline';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { StageTag } from '../pieces';
import type { Candidate, Finding, ScreeningQuestion } from '../services/researchRecords';
import {
  againstEnrolling,
  againstTakingPart,
  canFailScreening,
  LEAVING_REASONS,
  NEXT_STAGE,
  recruitmentHalt,
} from '../services/researchRules';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { usePlace } from '../usePlace';
import { useWaiting } from '../useWaiting';
import { ageAndSex, CONTACT_CHANNELS, CONTACT_STATUSES, RESEARCH_STAGES, reasonLabel } from '../vocabulary';
import {
  answersMissing,
  concernText,
  foundText,
  hasDied,
  isDeclined,
  lineOf,
  noContactReason,
  openAnswers,
  TAKES_PART,
} from './candidateRules';
import { IdentityCard } from './IdentityCard';

const step = statusActionOf<Candidate>();

const REASONS = choicesOf(LEAVING_REASONS);

const IN_THE_LOG = 'It is kept in the screening log: no names, numbers or addresses.';

/**
 * Leaves the pipeline for a reason chosen from LEAVING_REASONS. Whole offers it while
 * canFailScreening allows it for the stage.
 */
const fail: StatusAction<Candidate> = step({
  label: 'Screening failed…',
  title: 'Screening failed',
  tone: 'critical',
  warn: ({ studyCode }) => `${studyCode} leaves the trial's pipeline and does not come back.`,
  ask: {
    reason: { kind: 'choice', label: 'Why', options: REASONS },
    note: {
      kind: 'note',
      label: 'Note',
      required: true,
      when: { reason: 'other' },
      hint: IN_THE_LOG,
    },
  },
  submit: 'Screening failed',
  keep: 'Keep candidate',
  // The note belongs to the reason 'other', so with another reason it may be absent. The empty
  // string stands in for it then.
  send: (candidate, { reason, note }) =>
    researchService.moveStage(candidate, 'screen_failed', reason, note ?? ''),
  done: ({ studyCode }) => `${studyCode} has left the pipeline`,
});

/**
 * An entry does more than add a text: nextStep weighs the concerns against a candidate only for
 * stages listed here. A step to 'screening' has no entry, so it starts without explanation and
 * without a warning about concerns.
 */
const FOLLOWS: Readonly<Partial<Record<string, (candidate: Candidate) => string>>> = {
  contacted: ({ studyCode }) =>
    `This says that ${studyCode} has been spoken to about the trial. The consent comes next, and nothing leads back to screening.`,
  enrolled: ({ studyCode }) => `${studyCode} counts as a participant from now on. Nothing leads back.`,
};

/**
 * Asked only when somebody is enrolled although something speaks against it. The key must stay
 * `note`, because that is the field which the step's `send` reads.
 */
const ALL_THE_SAME: Readonly<Record<string, Question>> = {
  note: {
    kind: 'note',
    label: 'Why they take part anyway',
    required: true,
    hint: IN_THE_LOG,
    max: 2000,
  },
};

const OLD_CONSENT = 'The current consent form is not signed yet: record the new consent first';

/** The step to the next stage, where a person takes it. */
function nextStep(candidate: Candidate): StatusAction<Candidate> | undefined {
  // A stage without a successor gives no step, and the page then shows no button for moving on.
  const to = NEXT_STAGE[candidate.stage];
  if (!to) return undefined;
  const label = to === 'screening' ? 'Start screening' : `Move to ${RESEARCH_STAGES.label(to)}`;
  const follows = FOLLOWS[to]?.(candidate);
  // Enrolling is judged by a list of concerns of its own; the other step with a text in FOLLOWS,
  // to 'contacted', uses the one for taking part.
  const concerns = to === 'enrolled' ? againstEnrolling : againstTakingPart;
  const against = follows ? concerns(candidate) : [];
  // Conditions that do not hold leave `false` behind, which the filter drops. With an unsigned
  // current form and one concern, two texts remain and are joined by a full stop into one warning;
  // with neither, the list is empty and `warn` becomes false.
  const warnings = [
    to === 'enrolled' && candidate.needsNewVersion && OLD_CONSENT,
    against.length > 0 && concernText(against),
  ].filter(Boolean);
  return step({
    label,
    tone: 'main',
    warn: warnings.length > 0 && (() => warnings.join('. ')),
    show: follows ? () => <p>{follows}</p> : undefined,
    ask: to === 'enrolled' && against.length > 0 ? ALL_THE_SAME : {},
    // The target stage is fixed when the step is built, while the candidate comes from the call
    // that starts it. The reason stays empty because only leaving has one. `note` is missing
    // unless ALL_THE_SAME was asked, hence asText.
    send: (candidate, { note }) => researchService.moveStage(candidate, to, '', asText(note)),
    done: ({ studyCode }) => `${studyCode} moved to ${RESEARCH_STAGES.label(to)}`,
  });
}

interface CandidateViewProps extends ScreenProps {
  candidateId: string;
  /** The view that led here. */
  backTo: ViewName;
}

/** A patient whom a trial considers, known by a study ID. */
export function CandidateView({ candidateId, backTo, onNavigate }: CandidateViewProps) {
  // Loads again for another ID and is tied to RESEARCH_CHANGES. The signal is handed on so that a
  // request can be given up when its answer is no longer wanted.
  const candidate = useLoaded({
    choice: [candidateId],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.getCandidate(candidateId, signal),
  });
  const { studyCode } = candidate.data ?? {};
  usePlace(studyCode && `Candidate ${studyCode}`);
  // The key makes React mount Whole afresh for each candidate. Without it, state such as a
  // revealed identity, a half-typed reason or an open dialog could carry over from one candidate
  // to the next.
  return (
    <Loaded from={candidate} failed="The candidate could not be loaded.">
      {found => (
        <Whole
          key={found._id}
          candidate={found}
          reload={candidate.reload}
          onBack={() => onNavigate(backTo)}
          onNavigate={onNavigate}
        />
      )}
    </Loaded>
  );
}

/**
 * `reload` fetches the candidate again, not the trial or the list of the stage; those have loaders
 * of their own.
 */
interface WholeProps extends Pick<ScreenProps, 'onNavigate'> {
  candidate: Candidate;
  reload: () => Promise<void>;
  onBack: () => void;
}

function Whole({ candidate, reload, onBack, onNavigate }: WholeProps) {
  const { can } = useResearch();
  // Knows the changes that are saved on this computer and have not reached the server. The loaded
  // record does not contain them, so they are checked separately below.
  const waiting = useWaiting();
  const { _id, studyCode, stage, withdrawn, protocolNumber, studyTitle, needsNewVersion } = candidate;
  const steps = useStatusActions<Candidate>({ about: each => each.studyCode, reload: { reload } });
  const trial = useLoaded({
    choice: [candidate.studyId],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.getStudy(candidate.studyId, signal),
  });
  // Both this and isClosed say nothing while the trial is not there yet; isUnknown covers that
  // time by disabling the buttons. `halt` is the text to show, not just a flag.
  const halt = trial.data && recruitmentHalt(trial.data);
  const isClosed = trial.data?.status === 'closed';
  // Criteria that were approved since the screening may ask more.
  const isAsked = canFailScreening(stage) && NEXT_STAGE[stage] !== 'screening' && !withdrawn;
  // Before screening has started, open questions do not count, or they would block the very step
  // that leads to answering them. Once the next stage is a later one, each open answer holds the
  // candidate back: with 2 open, the button is shown but disabled.
  const missing = isAsked ? openAnswers(candidate) : 0;
  // Feeds the red alert on the page. nextStep works out its own list for the dialog, since
  // enrolling is judged by other concerns.
  const against = canFailScreening(stage) && !withdrawn ? againstTakingPart(candidate) : [];
  // A withdrawal saved here counts at once, although the loaded record still shows the candidate
  // as taking part. It therefore goes before whatever the record itself says about contact.
  const isLeaving = waiting.isWithdrawn(studyCode);
  const isForbidden = isLeaving
    ? 'Has withdrawn, which is saved on this computer only. Tell the study team by telephone: nobody else knows of it yet.'
    : noContactReason(candidate);
  // Built anew at each render, so its warnings and texts fit the record as last loaded.
  const next = nextStep(candidate);
  // A ban on contact stops the step that means speaking to the patient. Other steps, such as
  // starting to screen, are not blocked by it.
  const leadsToContact = NEXT_STAGE[stage] === 'contacted';
  const waits = waiting.nextOf(candidate);
  // Holds for the first load only: when the trial is loaded again, its earlier data stays in use
  // and the buttons do not flicker.
  const isUnknown = trial.loading && !trial.data;
  // Disables the button for moving on, while mayMove decides whether it appears at all. A missing
  // right hides it; an open question leaves it visible next to the count of what is missing.
  const isBlocked = isUnknown || missing > 0 || (leadsToContact && Boolean(isForbidden));
  // While a change waits to be sent, no further move is offered: it would build on a stage that
  // the server does not know yet. A withdrawal or a closed trial ends moving for good on this
  // page, whatever the user's rights.
  const mayMove = can('moveCandidates') && !withdrawn && !isLeaving && !waits && !isClosed;
  // Screening goes on while a trial takes nobody in.
  const isHeld = Boolean(halt) && NEXT_STAGE[stage] !== 'screening';
  // isLeaving needs no test of its own here, because it already makes isForbidden a text.
  const takesConsent = can('recordConsent') && !waits && !withdrawn && !isForbidden && !isClosed;
  // A first consent needs the stage 'contacted' and a trial that takes people in. Signing a newer
  // form is still offered during a halt, since `needsNewVersion` stands outside the brackets.
  const signs = (stage === 'contacted' && !halt) || needsNewVersion;
  // Of the alerts, the one about contact comes first and replaces the one about concerns, so that
  // two red boxes never compete. The halt and the waiting change are separate and can appear
  // beside either.
  return (
    <>
      <PageHeader
        back={
          <ActionIcon variant="subtle" color="gray" size="lg" aria-label="Back" onClick={onBack}>
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
        title={
          <>
            {studyCode} <StageTag of={candidate} />
          </>
        }
        detail={[ageAndSex(candidate), [protocolNumber, studyTitle].filter(Boolean).join(', ')]
          .filter(Boolean)
          .join(' · ')}
      >
        {missing > 0 && <small className="rs-missing">{answersMissing(missing)}</small>}
        {mayMove && canFailScreening(stage) && (
          <Button variant="default" disabled={steps.busy} onClick={() => steps.start(fail, candidate)}>
            Screening failed…
          </Button>
        )}
        {mayMove && next && !isHeld && !hasDied(candidate) && (
          <Button loading={steps.busy} disabled={isBlocked} onClick={() => steps.start(next, candidate)}>
            {next.label}
          </Button>
        )}
        {takesConsent && signs && (
          <Button disabled={isUnknown} onClick={() => onNavigate('recordConsent', { candidateId: _id })}>
            {stage === 'contacted' ? 'Record consent' : 'Record new consent'}
          </Button>
        )}
      </PageHeader>
      {isForbidden && (
        <Alert role="alert" color="red" icon={<IconBan size={20} />} mb="md" title="No contact">
          {isForbidden}
        </Alert>
      )}
      {against.length > 0 && !isForbidden && (
        <Alert color="red" icon={<IconAlertTriangle size={20} />} mb="md">
          {concernText(against)}
        </Alert>
      )}
      {halt && !withdrawn && canFailScreening(stage) && (
        <Alert color="yellow" mb="md">
          {halt}
        </Alert>
      )}
      {waits && (
        <Alert color="yellow" mb="md">
          Saved on this computer: {waits}. Others see it once there is a connection, so nothing more can be
          done with {studyCode} here until then.
        </Alert>
      )}
      <ActionErrors of={[steps]} />
      {steps.dialog}
      <div className="rs-candidate">
        <SameStage of={candidate} onOpen={candidateId => onNavigate('candidate', { candidateId })} />
        <div className="rs-column">
          {candidate.questions.length > 0 && (
            <Questions candidate={candidate} isClosed={isClosed} reload={reload} />
          )}
          <FromRecord candidate={candidate} />
        </div>
        <div className="rs-column">
          {/* Nobody needs to know who has said no: an open card closes, too. */}
          {can('showIdentity') && !isDeclined(candidate) && (
            <IdentityCard candidateId={_id} studyId={candidate.studyId} isNotCalled={Boolean(isForbidden)} />
          )}
          <Contact candidate={candidate} isClosed={isClosed} reload={reload} onNavigate={onNavigate} />
          <History candidate={candidate} reload={reload} />
        </div>
      </div>
    </>
  );
}

/**
 * The neighbours of the open candidate, for going through a stage one by one. The open one is in
 * the same query and is marked by comparing IDs.
 */
function SameStage({ of: current, onOpen }: { of: Candidate; onOpen: (id: string) => void }) {
  const { studyId, stage } = current;
  // The stage is part of the choice: when the candidate moves on, the list changes to that of the
  // new stage.
  const others = useLoaded({
    choice: [studyId, stage],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.listCandidates(studyId, { stage }, signal),
  });
  return (
    <PageCard title={RESEARCH_STAGES.label(stage)} count={others.data?.total} flush>
      <Loaded from={others} failed="The others of this stage could not be loaded.">
        {({ rows }) => (
          <div className="rs-others">
            <Rows label={RESEARCH_STAGES.label(stage)} rows={rows}>
              {each => (
                <Row
                  key={each._id}
                  title={each.studyCode}
                  detail={
                    <>
                      {ageAndSex(each)}
                      <br />
                      {lineOf(each)}
                    </>
                  }
                  open={each._id === current._id}
                  onOpen={() => onOpen(each._id)}
                />
              )}
            </Rows>
          </div>
        )}
      </Loaded>
    </PageCard>
  );
}

interface PartProps {
  candidate: Candidate;
  reload: () => Promise<void>;
}

/**
 * Tells apart the cards that a closed trial turns read-only from those, like the history, that do
 * not ask about it.
 */
interface PartOfTrialProps extends PartProps {
  /** The trial is: its records are only read. */
  isClosed: boolean;
}

function Questions({ candidate, isClosed, reload }: PartOfTrialProps) {
  const { can } = useResearch();
  // Kept apart from the right to answer: somebody who may only read still sees which questions are
  // unanswered, because `data-open` depends on this value and not on mayAnswer.
  const isOpen = canFailScreening(candidate.stage) && !candidate.withdrawn && !isClosed;
  return (
    <PageCard title="To confirm at screening" flush>
      <ul className="rs-questions">
        {candidate.questions.map(question => (
          <AskedQuestion
            key={question._id}
            candidateId={candidate._id}
            question={question}
            isOpen={isOpen}
            mayAnswer={can('moveCandidates')}
            reload={reload}
          />
        ))}
      </ul>
    </PageCard>
  );
}

interface AskedQuestionProps {
  candidateId: string;
  question: ScreeningQuestion;
  isOpen: boolean;
  mayAnswer: boolean;
  reload: () => Promise<void>;
}

/** Each is saved by itself: whoever answers one after the other waits for none. */
function AskedQuestion({ candidateId, question, isOpen, mayAnswer, reload }: AskedQuestionProps) {
  // Each question has its own action, so its busy state and its error stay in its own row.
  const answer = useAction((given: boolean) => researchService.confirm(candidateId, question._id, given), {
    reload: { reload },
    done: false,
  });
  // While an answer is on its way, `running` holds the arguments of the call, so [true] shows
  // "Yes" at once. With nothing running, the empty list lets the default take the stored answer.
  // The default replaces undefined alone, so a given `false` is shown as it is.
  const [shown = question.answer] = answer.running ?? [];
  return (
    <li data-open={(isOpen && shown === null) || undefined}>
      <YesNoChoice
        label={question.question}
        value={shown}
        disabled={!isOpen || !mayAnswer || answer.busy}
        // An answer can be changed, and never taken back: the log keeps each.
        onChange={next => next !== null && void answer.run(next)}
      />
      {question.excludes && <small>Exclusion criterion: "Yes" speaks against taking part.</small>}
      <ActionErrors of={[answer]} />
    </li>
  );
}

function FromRecord({ candidate }: { candidate: Candidate }) {
  const { eligibility, criteriaVersion, withdrawn } = candidate;
  // Undefined when there was no check. The card's corner then shows just the criteria version, or
  // nothing, as the filter leaves no stray dot behind.
  const checked = eligibility?.checkedAt && `checked ${formatDateTime(eligibility.checkedAt)}`;
  return (
    <PageCard
      title="From the record"
      flush
      tools={
        <small>
          {[criteriaVersion && `criteria v${criteriaVersion}`, checked].filter(Boolean).join(' · ')}
        </small>
      }
    >
      {eligibility ? (
        <>
          <Findings label={`Include (${eligibility.inclusionLogic})`} rows={eligibility.inclusion} />
          <Findings label="Exclude (any)" rows={eligibility.exclusion} />
        </>
      ) : (
        <Text size="sm" p="md">
          {withdrawn
            ? 'The record is not read any more: the consent was withdrawn.'
            : 'Not checked against the record.'}
        </Text>
      )}
    </PageCard>
  );
}

/**
 * The keys are the texts of the three values that `fits` can have, because Findings looks them up
 * through a template string: null becomes 'null'. A fourth value would find no entry and break the
 * destructuring there.
 */
const SIGNS = {
  true: { Icon: IconCheck, says: 'Fits' },
  false: { Icon: IconX, says: 'Does not fit' },
  null: { Icon: IconQuestionMark, says: 'The record can’t tell' },
};

/**
 * A group without criteria disappears together with its heading.
 */
function Findings({ label, rows }: { label: string; rows: readonly Finding[] }) {
  if (rows.length === 0) return null;
  return (
    <section className="rs-findings">
      <h4>{label}</h4>
      <ul>
        {rows.map(row => {
          // An undecided finding has two forms. With nothing found, the row says that the record
          // can't tell; with a value found, it shows that value followed by ", in another unit".
          // Decided rows show only what foundText makes of them.
          const { Icon, says } = SIGNS[`${row.fits}`];
          return (
            <li key={row._id} data-fits={String(row.fits)}>
              <Icon size={16} aria-label={says} />
              <span>{row.label}</span>
              <b>
                {row.fits === null && !row.found ? SIGNS.null.says : foundText(row)}
                {row.fits === null && row.found && ', in another unit'}
              </b>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

function Contact(props: PartOfTrialProps & Pick<ScreenProps, 'onNavigate'>) {
  const { candidate, isClosed, reload, onNavigate } = props;
  const { can } = useResearch();
  // The dialog is mounted only while this is true, so each opening starts a new draft from the
  // person assigned at that time.
  const [isAssigning, setIsAssigning] = useState(false);
  const { contact, assignedToName, withdrawn, stage, studyId } = candidate;
  // A missing or unknown status is shown as 'not_asked', so that it never reads as an agreement to
  // be contacted.
  const asked = CONTACT_STATUSES.has(contact?.status) ? contact?.status : 'not_asked';
  // Channel and language may each be missing without leaving a comma. The row gets this text only
  // when the status is 'yes'; otherwise it gets false.
  const how = [CONTACT_CHANNELS.label(contact?.channel), contact?.language].filter(Boolean).join(', ');
  return (
    <PageCard
      title="Contact"
      tools={
        can('moveCandidates') &&
        !withdrawn &&
        !isClosed && (
          <Anchor component="button" size="sm" onClick={() => setIsAssigning(true)}>
            Assign
          </Anchor>
        )
      }
    >
      <FactList
        facts={[
          ['Research contact', CONTACT_STATUSES.label(asked), true],
          ['How', asked === 'yes' && how, true],
          ['Assigned to', assignedToName || 'Nobody yet', true],
        ]}
      />
      {TAKES_PART.includes(stage) && !withdrawn && can('recordConsent') && (
        <Text size="sm" mt="sm">
          Wants to leave the trial?{' '}
          <Anchor component="button" onClick={() => onNavigate('trial', { studyId, tab: 'consent' })}>
            Record the withdrawal
          </Anchor>
        </Text>
      )}
      {isAssigning && <Assign candidate={candidate} reload={reload} onClose={() => setIsAssigning(false)} />}
    </PageCard>
  );
}

function Assign({ candidate, reload, onClose }: PartProps & { onClose: () => void }) {
  // The candidate carries just the ID and name of who is assigned, so the trial is loaded for its
  // team. The dialog opens without waiting: until the names arrive, the list is empty.
  const trial = useLoaded({
    choice: [candidate.studyId],
    load: signal => researchService.getStudy(candidate.studyId, signal),
  });
  const draft = useDraft({
    first: { userId: candidate.assignedToId },
    // The field can be cleared, so this also runs with nobody chosen, which takes the assignment
    // away.
    save: ({ userId }) => researchService.assign(candidate._id, userId),
    reload: { reload },
    done: `${candidate.studyCode} assigned`,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Assign candidate"
      sub={candidate.studyCode}
      draft={draft}
      submit="Assign"
      onClose={onClose}
    >
      <Select
        label="Member of the study team"
        placeholder="Nobody"
        clearable
        mb="md"
        data={(trial.data?.team ?? []).map(({ userId, name }) => ({ value: userId, label: name }))}
        error={trial.error && !trial.data ? 'The study team could not be loaded' : undefined}
        {...draft.field('userId')}
      />
    </FormDialog>
  );
}

function History({ candidate, reload }: PartProps) {
  const { can } = useResearch();
  const [isWriting, setIsWriting] = useState(false);
  const { history, notes } = candidate;
  // Moves and notes become one list, newest first. When a move names no actor, its reason takes
  // the place of the name; when it has both, the reason goes into `detail`, so it never appears
  // twice. Sorting compares `at` as text, which follows time only as long as all entries use the
  // same sortable format. The spread builds a new array, so the sort leaves the loaded record
  // untouched.
  const events = [
    ...history.map(({ _id, toStage, at, actorName, reason, note }) => ({
      id: _id,
      title: RESEARCH_STAGES.label(toStage),
      at,
      who: actorName || (reason && reasonLabel(reason)),
      detail: actorName && reason ? reasonLabel(reason) : undefined,
      note: note || undefined,
    })),
    ...notes.map(({ _id, at, text, byName }) => ({ id: _id, title: 'Note', at, who: byName, note: text })),
  ].sort((a, b) => b.at.localeCompare(a.at));
  return (
    <PageCard
      title="So far"
      tools={
        can('moveCandidates') && (
          <Anchor component="button" size="sm" onClick={() => setIsWriting(true)}>
            Add note
          </Anchor>
        )
      }
    >
      <Timeline events={events} />
      {isWriting && <NewNote candidate={candidate} reload={reload} onClose={() => setIsWriting(false)} />}
    </PageCard>
  );
}

function NewNote({ candidate, reload, onClose }: PartProps & { onClose: () => void }) {
  const draft = useDraft({
    first: { note: '' },
    // Checks the trimmed text, just as `save` sends it: three blanks are refused, and " called
    // back " is stored without its outer blanks.
    check: ({ note }) => (note.trim() ? {} : { note: 'Write the note' }),
    save: ({ note }) => researchService.addNote(candidate, note.trim()),
    reload: { reload },
    done: 'Note saved',
    onDone: onClose,
  });
  return (
    <FormDialog title="Note" sub={candidate.studyCode} draft={draft} submit="Save note" onClose={onClose}>
      <Textarea
        label="Note"
        description="Everybody of the study team reads it: no names, numbers or addresses."
        autosize
        minRows={3}
        maxLength={2000}
        mb="md"
        {...draft.field('note')}
      />
    </FormDialog>
  );
}
