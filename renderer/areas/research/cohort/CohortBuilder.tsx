/*
 * Lets the user put together inclusion and exclusion criteria, count the patients who match, and,
 * with a linked trial, save, approve and send candidates to screening. The outer component picks
 * the trial and loads it with its last run; the inner one holds the edited definition, the version
 * it is based on and the latest counts. Saving and approving reload the trial, and the render that
 * follows compares its version with the basis to tell the user's own save from a colleague's.
 * Counting and sending don't reload anything.
 */
import { Alert, Anchor, Button, Select, Text, Tooltip } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useInSight } from '#ui/data/useInSight';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { countText } from '../pieces';
import {
  type CohortDefinition,
  type Criterion,
  definitionProblems,
  EMPTY_DEFINITION,
  isSameDefinition,
  normaliseDefinition,
} from '../services/cohortCriteria';
import { type CohortRun, type Count, isInvestigatorOf, type Trial } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { useTrialChoice } from '../useTrialChoice';
import { AddCriterionMenu, CriterionEditor } from './CriterionEditor';
import { barWidth, sendingBlocked } from './cohortRules';

interface CohortBuilderProps extends ScreenProps {
  studyId?: string;
}

/** Builds a trial's criteria and counts who fits, without ever telling who it is. */
export function CohortBuilder({ studyId = '', onNavigate }: CohortBuilderProps) {
  // The prop gives the first choice only; from then on the select decides, and an empty string
  // means no trial.
  const [linked, setLinked] = useState(studyId);
  // A closed one is only looked at, by whoever comes from there.
  const trials = useTrialChoice(({ _id, status }) => status !== 'closed' || _id === linked);
  // Loads the trial and its last run together. With no trial linked, the condition keeps it from
  // asking for an empty ID.
  const trial = useLoaded({
    choice: [linked],
    when: linked !== '',
    changes: ['research'],
    // A failing study request fails the whole load, whereas failing runs are turned into undefined
    // and leave the builder usable.
    load: async signal => {
      const [study, runs] = await Promise.all([
        researchService.getStudy(linked, signal),
        // Without the last run there are no counts yet, and nothing else is missing.
        researchService.runs(linked, signal).catch(() => undefined),
      ]);
      return { study, last: runs?.last };
    },
  });
  // Switching trials remounts the builder and loses its edits, so it waits for the permission to
  // leave. Clearing the select passes null, which becomes the empty string.
  const choose = async (id: string | null) => {
    if (await mayLeave()) setLinked(id ?? '');
  };
  // Built here but shown inside the builder's own bar, so the choice survives when the builder is
  // replaced.
  const choice = (
    <Select
      aria-label="Linked trial"
      placeholder="No linked trial"
      data={trials.options}
      clearable
      w={320}
      value={linked || null}
      error={trials.isMissing && 'The trials could not be loaded'}
      onChange={choose}
    />
  );
  // The fixed key sets this builder apart from one with a trial, so a definition explored freely
  // isn't carried into a trial. Its reload is never used, as only saving and approving call it and
  // both need a study.
  if (!linked) return <Builder key="none" choice={choice} onNavigate={onNavigate} reload={trial.reload} />;
  // If the first load fails there is no builder to hold the select, so it is shown here and
  // another trial can still be chosen.
  return (
    <>
      {!trial.data && trial.error ? choice : null}
      <Loaded from={trial} failed="Could not load the trial">
        {({ study, last }) => (
          <Builder
            key={study._id}
            study={study}
            last={last}
            choice={choice}
            reload={trial.reload}
            onNavigate={onNavigate}
          />
        )}
      </Loaded>
    </>
  );
}

interface BuilderProps extends Pick<ScreenProps, 'onNavigate'> {
  /**
   * Absent while someone explores freely: counting works then, but saving, approving and sending
   * are not offered.
   */
  study?: Trial;
  last?: CohortRun;
  choice: React.ReactNode;
  reload: () => Promise<void>;
}

/**
 * The parent keys this component by trial, so all state below belongs to one trial and starts anew
 * with the next.
 */
function Builder({ study, last, choice, reload, onNavigate }: BuilderProps) {
  const { me, can } = useResearch();
  const prompt = usePrompt();
  // Follows the server with each reload, unlike the edited definition, which takes it as its first
  // value only.
  const saved = study?.criteria?.definition ?? EMPTY_DEFINITION;
  const approved = study?.approvedCriteria;
  const [definition, setDefinition] = useState(saved);
  // The version that this person began with. One that a colleague saves meanwhile replaces nothing that was changed here.
  const [basis, setBasis] = useState(study?.criteria);
  // The version number that this person's last save returned. It tells their own new version apart
  // from one that a colleague saved.
  const [ownVersion, setOwnVersion] = useState<number>();
  // With basis version 3 and version 4 from the server this is true; it stays true until the basis
  // is moved to 4. A trial without criteria is never newer.
  const isNewer = study?.criteria && study.criteria.version !== basis?.version;
  // These updates happen during rendering. Each branch moves the basis to the loaded version,
  // which makes isNewer false in the next pass; a branch that didn't would render without end.
  if (isNewer && study.criteria?.version === ownVersion) {
    // What was changed here while it was being saved comes with the next save.
    setBasis(study.criteria);
  } else if (
    isNewer &&
    [basis?.definition ?? EMPTY_DEFINITION, saved].some(each => isSameDefinition(each, definition))
  ) {
    // A colleague's version is taken over when nothing was edited here, or when the edits amount
    // to the same definition. In other cases both states stay as they are and the red alert asks
    // the user to decide.
    setBasis(study.criteria);
    setDefinition(saved);
  }
  // Keeps the counts together with the definition they were made for. The initial value is read
  // once at mounting, so a reload after saving or approving doesn't replace a count made here.
  const [run, setRun] = useState(() => {
    // What was counted before the present version was approved was another cohort.
    const isOfApproved = last && approved && last.ranAt >= approved.approvedAt;
    // A run at 11:00 of criteria approved at 10:00 is tied to the approved definition; one from
    // 09:00 is tied to the empty definition, so its numbers still show but aren't taken for the
    // approved cohort. Without a last run there is nothing to show.
    return last && { result: last, of: isOfApproved ? approved.definition : EMPTY_DEFINITION };
  });
  const [message, setMessage] = useState('');
  // Compares content rather than object identity, so an edit that is undone by hand no longer
  // counts as unsaved.
  const guard = useUnsaved(!isSameDefinition(definition, saved));
  // Without a trial the criteria can be edited by whoever opens the builder, since nothing is
  // saved. With one, it takes the right to edit and a trial that isn't closed.
  const readOnly = study !== undefined && (!can('editCriteria') || study.status === 'closed');
  const problems = definitionProblems(definition);
  const result = run?.result;

  // Remembers the definition for which a button was refused. The wrapper is a new object at each
  // press, so pressing again without a change still updates the state.
  const [pressed, setPressed] = useState<{ of: CohortDefinition }>();
  // What is missing stands below the criteria already: a second message above them would push them away.
  const isRefused = pressed?.of === definition && problems.length > 0;
  const missing = useInSight<HTMLParagraphElement>(isRefused && pressed);
  // Wraps a button's action: an incomplete definition marks the press instead of running anything.
  // Run and Save both go through it, so neither sends a definition with known problems.
  const ifComplete = (act: () => unknown) => () => {
    if (problems.length > 0) setPressed({ of: definition });
    else act();
  };
  // Removes the notice of an earlier action and returns the normalised definition for sending. The
  // state isn't replaced, so the editors keep what was typed.
  const clean = (): CohortDefinition => {
    setMessage('');
    return normaliseDefinition(definition);
  };
  const count = useAction(
    async () => {
      const of = clean();
      // The result is stored with the definition that was sent. The criteria may be edited while
      // the count runs, and the numbers must not be attributed to those later edits.
      setRun({ result: await researchService.preview(of, study?._id), of });
    },
    { done: false },
  );
  const save = useAction(
    async () => {
      const version = await researchService.saveCriteria(study!._id, clean());
      // Has to come before the reload. Otherwise the new version would arrive looking like a
      // colleague's, and edits made during the save would raise the alert about a foreign version.
      setOwnVersion(version);
      // Until the reload finishes, the saved definition is still the old one and the comparison
      // above still reports unsaved changes, so the guard is told directly.
      guard.saved();
      await reload();
      setMessage(
        `Saved as criteria version ${version ?? ''} (draft). The principal investigator approves it from the trial's Criteria tab.`,
      );
    },
    { done: false },
  );
  const approve = useAction(
    async () => {
      // Taken before the question is asked, so the version named in the dialog is the one whose ID
      // is sent, even if a newer one is loaded meanwhile.
      const { _id, version } = study!.criteria!;
      const isSure = await prompt.confirm({
        title: `Approve criteria version ${version}?`,
        message: `Nightly matching and trial alerts of ${study!.protocolNumber} use it from then on.`,
        confirmLabel: `Approve version ${version}`,
        cancelLabel: 'Not yet',
      });
      // Declining ends the action without a request, a reload or a message.
      if (!isSure) return;
      await researchService.approveCriteria(study!._id, _id);
      await reload();
      setMessage(`Criteria version ${version} approved. Nightly matching and trial alerts now use it.`);
    },
    { done: false },
  );
  const send = useAction(
    async () => {
      // Sends the trial's ID and no criteria, so edits on this page have no influence on who is
      // added. A result of 0 gets a message of its own.
      const added = await researchService.sendToScreening(study!._id);
      setMessage(
        added > 0
          ? `${added} new candidate(s) added to Identified on the recruitment board.`
          : 'Everyone matching is already in the pipeline.',
      );
    },
    { done: false },
  );
  // The four actions exclude each other: while one runs, the buttons of the others are disabled,
  // so a save can't overlap an approval or a count.
  const busy = [count, save, approve, send].some(each => each.busy);
  // The reason why sending isn't possible, which is also the text of the tooltip and of the line
  // below the button. It is weighed from the trial, the definition on screen and the run with its
  // own definition.
  const blocked = study && sendingBlocked({ trial: study, definition, run });
  // Gives both criteria lists the same behaviour under their own key. Changes build a new
  // definition object and leave the other list untouched; rows are matched to their counts by
  // criterion ID, so one added since the last run has no count yet.
  const list = (name: 'inclusion' | 'exclusion') => ({
    add: (criterion: Criterion) => setDefinition({ ...definition, [name]: [...definition[name], criterion] }),
    rows: definition[name].map(criterion => (
      <CriterionEditor
        key={criterion.id}
        c={criterion}
        count={result?.[name].find(({ _id }) => _id === criterion.id)?.count}
        removedLabel={name === 'exclusion'}
        readOnly={readOnly}
        onChange={changed =>
          setDefinition({
            ...definition,
            [name]: definition[name].map(each => (each.id === changed.id ? changed : each)),
          })
        }
        onRemove={() =>
          setDefinition({ ...definition, [name]: definition[name].filter(({ id }) => id !== criterion.id) })
        }
      />
    )),
  });
  const [inclusion, exclusion] = [list('inclusion'), list('exclusion')];
  const { criteria } = study ?? {};
  // True when the screen shows the saved criteria. Approval is offered only then, and the alert
  // about a newer version only when it is false.
  const isShown = isSameDefinition(definition, saved);
  return (
    <>
      <PageHeader
        title="Cohort Builder"
        detail={
          study
            ? `Linked trial: ${study.title}, protocol ${study.protocolNumber}${criteria ? ` · criteria version ${criteria.version} (${criteria.status})` : ''}`
            : 'Explore counts, or link a trial to save its criteria.'
        }
      />
      <div className="rs-bar">
        {choice}
        <div className="rs-inline">
          {study && (
            <Button
              variant="default"
              disabled={!criteria}
              onClick={() => onNavigate('feasibility', { studyId: study._id })}
            >
              Check across network
            </Button>
          )}
          {study && !readOnly && (
            <Button variant="default" disabled={busy} loading={save.busy} onClick={ifComplete(save.run)}>
              Save definition
            </Button>
          )}
          <Button disabled={busy} onClick={ifComplete(count.run)}>
            {busy ? 'Working…' : 'Run cohort'}
          </Button>
        </div>
      </div>
      {message && (
        <Alert role="status" color="green" mb="md" withCloseButton onClose={() => setMessage('')}>
          {message}
        </Alert>
      )}
      <ActionErrors of={[count, save, approve, send]} />
      {isNewer && criteria && !isShown && (
        <Alert role="alert" color="red" mb="md" title={`Version ${criteria.version} was saved meanwhile`}>
          {criteria.createdByName || 'A colleague'} has changed the criteria. What is shown here does not hold
          these changes, and would take their place when it is saved.{' '}
          <Anchor
            component="button"
            size="sm"
            onClick={() => {
              // Discards the edits made here in favour of the loaded version. Moving the basis
              // along with it ends the newer state, and the alert goes away.
              setDefinition(saved);
              setBasis(criteria);
            }}
          >
            Show version {criteria.version}
          </Anchor>
        </Alert>
      )}
      {criteria?.status === 'draft' && (
        <Alert color="yellow" mb="md">
          This version is a draft. Nightly matching, trial alerts and sending to screening use the approved
          version
          {approved ? ` (version ${approved.version})` : ', and none is approved yet'}.{' '}
          {/* Nobody approves what they don't see. */}
          {isShown && !readOnly && can('approveCriteria') && isInvestigatorOf(me, study!._id) && (
            <Anchor component="button" size="sm" disabled={busy} onClick={() => approve.run()}>
              Approve version {criteria.version}
            </Anchor>
          )}
        </Alert>
      )}
      <div className="rs-builder">
        <div className="rs-column">
          <PageCard
            title="Inclusion criteria"
            flush
            tools={
              <div className="rs-inline">
                <Select
                  aria-label="How inclusion criteria combine"
                  data={[
                    { value: 'all', label: 'Match ALL' },
                    { value: 'any', label: 'Match ANY' },
                  ]}
                  allowDeselect={false}
                  size="xs"
                  w={120}
                  disabled={readOnly}
                  value={definition.inclusionLogic}
                  onChange={logic =>
                    setDefinition({ ...definition, inclusionLogic: logic === 'any' ? 'any' : 'all' })
                  }
                />
                {!readOnly && <AddCriterionMenu label="Add criterion" onAdd={inclusion.add} />}
              </div>
            }
          >
            <ul>
              {inclusion.rows}
              {inclusion.rows.length === 0 && <li className="rs-criterion">No criteria yet.</li>}
            </ul>
          </PageCard>
          <PageCard
            title="Exclusion criteria"
            flush
            tools={
              <div className="rs-inline">
                <Tag>Exclude ANY</Tag>
                {!readOnly && <AddCriterionMenu label="Add exclusion" onAdd={exclusion.add} />}
              </div>
            }
          >
            <ul>
              {exclusion.rows}
              {exclusion.rows.length === 0 && <li className="rs-criterion">No exclusions.</li>}
            </ul>
          </PageCard>
          {problems.length > 0 && (
            <Text
              ref={missing}
              className="ui-in-sight"
              role={isRefused ? 'alert' : undefined}
              size="sm"
              c={isRefused ? 'red.7' : 'yellow.9'}
            >
              {problems.join(' ')}
            </Text>
          )}
        </div>
        <div className="rs-column">
          <PageCard title="Patients matching now">
            <Text fz={32} fw={600} lh={1.2}>
              {countText(result?.final)}
            </Text>
            <Text size="sm" c="dimmed">
              {result
                ? `from ${countText(result.base)} active records${result.ranAt && `, run ${formatDateTime(result.ranAt)}`}`
                : 'Run the cohort to see counts.'}
            </Text>
            {result?.warnings.map(warning => (
              <Text key={warning} size="sm" c="yellow.9" mt="xs">
                {warning}
              </Text>
            ))}
          </PageCard>
          {result && <Funnel result={result} />}
          <PageCard title="Identities hidden">
            <Text size="sm">
              Counts only until the cohort passes the minimum of {me.threshold}. Names are released to the
              Research Coordinator and PI roles once candidates are sent to screening, and every run is
              written to the audit log.
            </Text>
            {study && can('readCandidates') && (
              <Tooltip label={blocked} disabled={!blocked} multiline w={260}>
                <Button
                  mt="md"
                  fullWidth
                  data-disabled={blocked || busy ? true : undefined}
                  aria-disabled={Boolean(blocked) || busy}
                  loading={send.busy}
                  onClick={() => !blocked && !busy && send.run()}
                >
                  Send {result?.final?.count ?? ''} candidates to screening
                </Button>
              </Tooltip>
            )}
            {blocked && can('readCandidates') && (
              <Text size="xs" c="dimmed" mt={6}>
                {blocked}
              </Text>
            )}
          </PageCard>
        </div>
      </div>
    </>
  );
}

/**
 * Draws the counts of one run as a narrowing list, starting from all active patients and following
 * the order in which the run delivers its steps.
 */
function Funnel({ result: { base, funnel, exclusion, final } }: { result: CohortRun }) {
  // The bar is measured against the base count, not against the step before it, so bars of
  // different steps can be compared with each other.
  const step = (key: string, label: string, count: Count | undefined) => (
    <li key={key}>
      <span>{label}</span>
      <b>{countText(count)}</b>
      <i style={{ width: `${barWidth(count, base)}%` }} />
    </li>
  );
  // The last step appears only if the run had exclusion criteria; without them the list ends with
  // the inclusion steps. A step without a label shows its ID.
  return (
    <PageCard title="How the cohort narrows">
      <ol className="rs-funnel">
        {step('base', 'All active patients', base)}
        {funnel.map(({ _id, label, count }) => step(_id, label || _id, count))}
        {exclusion.length > 0 && step('final', 'After exclusions', final)}
      </ol>
    </PageCard>
  );
}
