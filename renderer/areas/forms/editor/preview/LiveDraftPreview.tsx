/*
 * Shows the draft as a form that can be filled in on trial, for a sample or a real patient. The
 * draft is turned into a definition locally, so edits show at once, while the facts about the
 * patient come from the server after a short pause in editing. Answers live in the renderer; the
 * latest are copied into a ref, from which the server check sends them and against which its
 * result is compared. Compact mode returns only the paper, but the loading and reporting above it
 * still run.
 */
import { Button, Checkbox, Select, UnstyledButton } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { ViewTabs } from '#ui/page/ViewTabs';
import { draftToDefinition } from '../../services/draftDefinition';
import { CORE_BLOCK } from '../../services/formBlocks';
import type {
  BuiltForm,
  FormBuilderMeta,
  PreviewCheck,
  PreviewFacts,
  PreviewPatient,
} from '../../services/formBuilding';
import type { FormDraft } from '../../services/formPlaces';
import { sensitiveQuestions } from '../../services/sensitiveQuestions';
import { CustomFormRenderer } from '../../shared/CustomFormRenderer';
import { useCustomFormsApi } from '../../shared/customFormsApi';
import type { PreviewValues } from '../settings/FormulaEditor';
import { PreviewPatientPicker } from './PreviewPatientPicker';
import {
  agreementText,
  differencesOf,
  PREVIEW_VIEW_AS,
  type PreviewRole,
  renderKey,
  type WorkedOut,
} from './previewRules';

interface LiveDraftPreviewProps {
  /** Missing for a form that was never saved. */
  formId?: string;
  draft: FormDraft;
  form: Pick<Partial<BuiltForm>, 'formCode' | 'name' | 'currentVersion'>;
  meta: FormBuilderMeta;
  /** The paper alone. */
  compact?: boolean;
  /**
   * Gets the calculated values merged into the answers, with the calculated one winning where both
   * have the same code.
   */
  onValuesChange?: (values: PreviewValues) => void;
  onPatientChange?: (patient: { sample: string; patientId?: string }) => void;
}

/**
 * Stands in the sample select beside the sample keys, so no sample may use it as its key.
 */
const REAL = 'real patient';
const NOTHING: WorkedOut = { answers: {}, computed: {}, bands: {} };
const DONE = 'Every required answer is filled in. (Preview only — nothing was saved.)';

/** The draft as a clinician would fill it in; nothing of it is kept. */
export const LiveDraftPreview = memo(function LiveDraftPreview(props: LiveDraftPreviewProps) {
  const { formId, draft, form, meta, compact = false, onValuesChange, onPatientChange } = props;
  const api = useCustomFormsApi();
  // Kept while a real patient is shown, so going back returns to the sample chosen before.
  const [sample, setSample] = useState(meta.samples[0]?.key ?? 'adult_male');
  const [patient, setPatient] = useState<PreviewPatient>();
  const [isPicking, setPicking] = useState(false);
  const [role, setRole] = useState<PreviewRole>('doctor');
  const [isNarrow, setNarrow] = useState(false);
  const [showHidden, setShowHidden] = useState(false);
  // Only part of the renderer's key: raising it makes React build the form anew, which is how the
  // answers are cleared.
  const [cleared, setCleared] = useState(0);
  const [said, setSaid] = useState('');
  const [result, setResult] = useState<PreviewCheck>();
  // A ref, because the values change with every answer and storing them need not cause a render by
  // itself.
  const worked = useRef(NOTHING);
  const newest = useRef(draft);
  const former = useRef<PreviewFacts & { whose: string }>(undefined);
  // Runs after every render, without a dependency list, so a load that starts later sends the
  // newest draft.
  useEffect(() => {
    newest.current = draft;
  });

  // The effect depends on the id rather than the patient object, so a new object for the same
  // patient isn't reported again.
  const patientId = patient?._id;
  // Reports the choice on mount too, so the parent knows the first sample. It also runs when the
  // callback changes, so a parent should pass a stable one.
  useEffect(
    () => onPatientChange?.({ sample, ...(patientId && { patientId }) }),
    [onPatientChange, sample, patientId],
  );

  // The patient and the draft's render key share one string, so a change of either leads to a
  // single request after 500 ms of quiet. Draft edits that leave the render key alone ask for
  // nothing.
  const [asked] = useDebouncedValue(`${patientId ?? sample} ${renderKey(draft)}`, 500);
  const rendered = useLoaded({
    choice: [formId],
    view: [asked],
    when: Boolean(formId),
    // The formId! below relies on the condition above, as a form that was never saved has no id to
    // ask with.
    load: async (): Promise<PreviewFacts & { whose: string }> => {
      // Tells whose facts these are. It goes into the renderer's key, so the form starts afresh
      // when another patient's facts arrive, but keeps its answers when the same patient is loaded
      // again after an edit.
      const whose = patientId ?? sample;
      const body = { sample, ...(patientId && { patientId }), draft: newest.current };
      // Without the patient's facts the form can still be looked at; what was known of them stays.
      const facts = await api
        .previewRender(formId!, body)
        .catch(() => (former.current?.whose === whose ? former.current : { audience: [] }));
      // Remembered for the next failure. If loading fails for the same patient, these facts are
      // used again; for a different patient an empty audience is used, so one patient's facts
      // never appear under another.
      former.current = { ...facts, whose };
      return former.current;
    },
  });
  const context = rendered.data?.context;
  // The preview carries the number after the current version: 3 gives 4, and a form without one
  // gives 1.
  const { name, formCode, currentVersion = 0 } = form;
  const definition = useMemo(
    () =>
      draftToDefinition(draft, {
        formCode,
        name: name || 'Untitled form',
        version: currentVersion + 1,
        coreBlock: meta.standardBlocks.find(({ code }) => code === CORE_BLOCK),
        blocks: meta.standardBlocks,
      }),
    [draft, formCode, name, currentVersion, meta.standardBlocks],
  );
  // A draft with blocks but no fields of its own still has something to show, so it is not empty.
  const isEmpty = draft.fields.length === 0 && !draft.blocks?.length;
  // The role is only ever set from these same options, which is why the lookup can't come back
  // empty.
  const { seesSensitive } = PREVIEW_VIEW_AS.find(({ value }) => value === role)!;
  // Marks the questions that sensitiveQuestions picks out, so that hideSensitive covers them as
  // well as those flagged by hand. Fields are copied, not changed, because the plain definition is
  // still used for comparing and describing results.
  const readable = useMemo(() => {
    const sensitive = sensitiveQuestions(definition.fields);
    const fields = definition.fields.map(field =>
      sensitive.has(field.code) && !field.sensitive ? { ...field, sensitive: true } : field,
    );
    return { ...definition, fields };
  }, [definition]);

  // Sends the draft as it is now, without the pause used for loading, and only the answers: the
  // calculated values stay here for differencesOf to compare with the server's.
  const check = useAction(
    () =>
      api.previewValidate(formId!, {
        sample,
        ...(patientId && { patientId }),
        draft,
        answers: worked.current.answers,
      }),
    { done: false, onDone: setResult },
  );
  // Drops the messages together with the answers, since they spoke of the answers that are now
  // gone.
  const clear = () => {
    setCleared(count => count + 1);
    setSaid('');
    setResult(undefined);
    check.clearError();
  };
  const differences = result ? differencesOf(result, worked.current, definition.fields) : [];
  // The compact paper ignores the side panel setting. When wide, data-narrow is undefined and
  // React leaves the attribute out.
  const isWide = compact || !isNarrow;

  // Shared by both modes. In compact mode the renderer gets no onSubmit; otherwise submitting only
  // shows a sentence and sends nothing.
  const paper = (
    <div className="fe-paper" data-narrow={!isWide || undefined}>
      <p className="fe-flag">DRAFT PREVIEW — nothing is saved</p>
      <h3>{definition.formName}</h3>
      {isEmpty ? (
        <p>Add fields on the left; they appear here as you build.</p>
      ) : (
        <CustomFormRenderer
          key={`${cleared} ${rendered.data?.whose ?? ''}`}
          definition={readable}
          context={context}
          isTrial
          withHeader={patient !== undefined}
          showHidden={showHidden}
          hideSensitive={!seesSensitive}
          submitLabel="Check my answers"
          done={false}
          onSubmit={compact ? undefined : async () => setSaid(DONE)}
          onValuesChange={(answers, { computed, bands }) => {
            worked.current = { answers, computed, bands };
            // A result or message belongs to the answers it was made for, so any reported change
            // takes it away.
            setResult(undefined);
            setSaid('');
            onValuesChange?.({
              answers: { ...answers, ...computed },
              patientBirthDate: context?.patient?.dateOfBirth,
            });
          }}
        />
      )}
      {said && <p role="status">{said}</p>}
    </div>
  );
  if (compact) return paper;
  return (
    <section className="fe-preview" aria-label="Live preview">
      <header>
        <h2>Live preview</h2>
        <Select
          size="xs"
          aria-label="Sample patient"
          allowDeselect={false}
          data={[
            ...meta.samples.map(({ key, label }) => ({ value: key, label })),
            ...(api.previewPatients
              ? [{ value: REAL, label: patient ? `Patient: ${patient.fullName}` : 'Real patient…' }]
              : []),
          ]}
          value={patient ? REAL : sample}
          onChange={chosen => {
            // Only opens the picker. The select goes on showing the sample until a patient is
            // picked, so cancelling leaves everything as it was.
            if (chosen === REAL) return setPicking(true);
            // The patient has to go first of all, because a patient's id takes precedence over the
            // sample wherever facts are loaded.
            setPatient(undefined);
            if (chosen) setSample(chosen);
          }}
        />
        <ViewTabs label="View as" value={role} onChange={setRole} options={PREVIEW_VIEW_AS} />
      </header>
      <div className="fe-tools">
        <Checkbox
          size="xs"
          label="Show hidden fields"
          checked={showHidden}
          onChange={event => setShowHidden(event.currentTarget.checked)}
        />
        <Checkbox
          size="xs"
          label="Side panel"
          title="As wide as the panel in which forms are filled in beside a record"
          checked={isNarrow}
          onChange={event => setNarrow(event.currentTarget.checked)}
        />
        <Button size="compact-xs" variant="subtle" px={0} onClick={clear}>
          Clear answers
        </Button>
        <Button
          size="compact-xs"
          variant="subtle"
          px={0}
          title="The server checks these test answers and works out calculations itself"
          disabled={isEmpty || !formId || check.busy}
          onClick={() => void check.run()}
        >
          {check.busy ? 'Checking…' : 'Check against the server'}
        </Button>
      </div>
      {patient && (
        <p className="fe-note">
          Previewing with a real patient: {patient.fullName}
          {patient.hospitalNumber && ` (${patient.hospitalNumber})`}. Their record fills the header, Record
          details and prefill. Nothing is saved; opening a record here is noted in the audit log.{' '}
          <UnstyledButton onClick={() => setPatient(undefined)}>Back to sample patients</UnstyledButton>
        </p>
      )}
      {rendered.data?.audience.map(
        ({ label, matches, reasons }) =>
          !matches && (
            <p key={label} className="fe-note">
              This patient would not see the form at {label}: {reasons.join('; ')}.
            </p>
          ),
      )}
      <ActionError of={check} />
      {result && (
        <div className="fe-note" role="status">
          {differences.length > 0 ? (
            <>
              The server worked out something differently — please report this:
              <ul>
                {differences.map(difference => (
                  <li key={difference}>{difference}</li>
                ))}
              </ul>
            </>
          ) : (
            <p>{agreementText(result, definition.fields)}</p>
          )}
          {result.issues.length > 0 ? (
            <ul>
              {result.issues.map(({ message }) => (
                <li key={message}>{message}</li>
              ))}
            </ul>
          ) : (
            <p>These answers would be accepted.</p>
          )}
        </div>
      )}
      {paper}
      {isPicking && api.previewPatients && (
        <PreviewPatientPicker
          search={api.previewPatients}
          onPick={chosen => {
            // Setting the patient changes the id, which reports the choice to the parent and,
            // after the pause, loads that patient's facts.
            setPatient(chosen);
            setPicking(false);
          }}
          onCancel={() => setPicking(false)}
        />
      )}
    </section>
  );
});
