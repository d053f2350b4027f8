/*
 * Draws a form from its definition and gathers the answers, loading the definition first if the
 * caller names only a form code. The filling hook holds answers, errors and worked-out values, and
 * the sections, error summary and earlier entries all read from it. Submitting validates first,
 * then hands the entry to the caller's `onSubmit`. Success marks the form as saved before the
 * caller hears of it; failure spreads the reported issues over the fields and the foot. Unsaved
 * and busy states are passed up so that a surrounding dialog can react.
 */
import { Button } from '@mantine/core';
import { type FormEvent, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { clinicalFormsService } from '../services/clinicalFormsService';
import type { ClinicalFormDefinition } from '../services/formDefinition';
import { issuesOf } from '../services/formIssues';
import { EarlierList } from './form/EarlierList';
import { ErrorSummary } from './form/ErrorSummary';
import { FormSectionView } from './form/FormSectionView';
import { firstSections, laidOut, sectionStates, withQuestions } from './form/formLayout';
import { FormInputsContext, FormPatientContext } from './form/formPatientContext';
import { SectionList } from './form/SectionList';
import { useFormFilling } from './form/useFormFilling';
import type { CustomFormRendererProps } from './formTypes';
import { PrintableFormHeader } from './PrintableFormHeader';
import './form/forms.css';

export type { CustomFormRendererProps } from './formTypes';

/**
 * Fills in one form for one patient, or shows it. It never writes to a server: `onSubmit` gets the entry.
 *
 * `<CustomFormRenderer definition={fallRisk} patientId={id} onSubmit={saveFallRisk} done="Assessment saved" />`
 */
export function CustomFormRenderer(props: CustomFormRendererProps) {
  // Tests whether the property is there, not whether it has a value. A caller that passes
  // `definition={null}` gets nothing drawn, while leaving it out starts loading by code. Passing
  // undefined explicitly therefore does not load.
  if (!('definition' in props)) return <LoadedForm {...props} />;
  return props.definition ? <Form {...props} definition={props.definition} /> : null;
}

function LoadedForm(props: CustomFormRendererProps) {
  const { patientId, admissionId, version, facilityId } = props;
  // Without a form code this is empty, and `when` below then holds the load back.
  const code = props.formCode?.toUpperCase() ?? '';
  // Serves both as the load's choice and as the key of the form, so the two change together.
  const choice = [code, patientId, admissionId, version, facilityId];
  const form = useLoaded({
    choice,
    when: code !== '',
    load: async signal => {
      const query = { version, facilityId };
      // A failed definition fails the load, whereas a failed context turns into null. Without a
      // patient no context is asked for.
      const [definition, context] = await Promise.all([
        clinicalFormsService.getDefinition(code, query, signal),
        // The form can be filled without the facts that would head it.
        patientId
          ? clinicalFormsService
              .getContext(code, { patientId, admissionId, ...query }, signal)
              .catch(() => null)
          : null,
      ]);
      return { definition, context };
    },
  });
  // Data is looked at before the error, so a form on screen is not replaced when a later load
  // fails. The key starts a new form for another choice: code FALL and patient 7 with nothing else
  // give "FALL,7,,,". The loaded context overrides one passed in the props.
  if (form.data) return <Form key={choice.join()} {...props} {...form.data} />;
  if (form.error && !form.loading)
    return <LoadFailed what="Could not load this form" error={form.error} onRetry={form.reload} />;
  return form.waiting ? null : <p role="status">Loading form…</p>;
}

/** From so many sections on, a list of them saves scrolling. */
const LONG = 4;
/**
 * One constant object, so the context value below keeps its identity; a new `{}` in each render
 * would make all its readers render again.
 */
const NO_INPUTS = {};

function Form(props: CustomFormRendererProps & { definition: ClinicalFormDefinition }) {
  const { definition, context, readOnly = false, onSubmit, onCancel, earlier, inputs = NO_INPUTS } = props;
  const { submitLabel = 'Save', showHidden = false, hideSensitive = false, withHeader = true } = props;
  const filling = useFormFilling(props);
  const laid = useMemo(() => laidOut(definition), [definition]);
  // Which questions are shown follows from the answers, so this is worked out anew in each render,
  // while the layout changes only with the definition.
  const sections = showHidden ? laid : withQuestions(laid, filling.worked.shown);
  // The first questions are there at once, the others while somebody reads them.
  const isWhole = useDeferredValue(true, false);
  // The deferred value is false in the first render and true in one that React does afterwards in
  // the background.
  const drawn = isWhole ? sections : firstSections(sections);
  const form = useRef<HTMLFormElement>(null);
  const problems = useRef<HTMLDivElement>(null);
  const [others, setOthers] = useState<readonly string[]>([]);

  // Without `onSubmit` there is no foot and submitting does nothing, even if the form is not
  // read-only.
  const isFilled = !readOnly && onSubmit !== undefined;
  // A trial never counts as unsaved, so leaving it needs no question.
  const unsaved = isFilled && !props.isTrial && filling.unsaved;
  const guard = useUnsaved(unsaved);
  const { onUnsaved, onGuard } = props;
  const { leave } = guard;
  useEffect(() => onUnsaved?.(unsaved), [onUnsaved, unsaved]);
  useEffect(() => onGuard?.(leave), [onGuard, leave]);

  // Waits for the next frame so that the error summary can be drawn before it is scrolled to.
  const showProblems = () =>
    requestAnimationFrame(() => problems.current?.scrollIntoView({ block: 'start', behavior: 'instant' }));
  const save = useAction(async () => onSubmit?.(filling.entry()), {
    done: props.done,
    failed: props.failed,
    // The filling and the guard are told first, because `onSaved` may close the form, which should
    // by then no longer count as unsaved.
    onDone: result => {
      filling.keep();
      guard.saved();
      props.onSaved?.(result);
    },
    onFailed: error => {
      // The definition's field codes let issues be matched to questions. What matches none goes to
      // the list beside the save button, so the page scrolls up only if a field has an error.
      const found = issuesOf(error, new Set(definition.fields.map(({ code }) => code)));
      setOthers(found.others);
      filling.showErrors(found.byField);
      if (Object.keys(found.byField).length > 0) showProblems();
    },
  });
  const { onBusy } = props;
  useEffect(() => onBusy?.(save.busy), [onBusy, save.busy]);
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // A form may stand in a dialog that is opened from within another one.
    event.stopPropagation();
    if (!isFilled || holdsRefusedEntry(event.currentTarget)) return;
    // Clears what the last attempt left behind, so that old issues do not stand beside the new
    // result.
    setOthers([]);
    save.clearError();
    if (filling.validate()) void save.run();
    else showProblems();
  };

  // A form without any answer is looked at for its questions.
  const hasAnswers = Object.keys(filling.answers).length > 0;
  // Depends on `readOnly` and the answers: "edit" when it may be changed, "read" when there is
  // something to show, "blank" otherwise.
  const mode = !readOnly ? 'edit' : hasAnswers ? 'read' : 'blank';
  // Built from all sections and not just those drawn so far, so the list is complete from the
  // first render. Three sections show no list, four do.
  const states = sectionStates(sections, filling.worked.values, filling.worked.shown);
  const { signature } = props;
  // Keeps one object for as long as the id and signature stay the same; otherwise typing in any
  // field would render all readers of this context again.
  const patient = useMemo(
    () => ({ patientId: context?.patient?.id ?? null, signature }),
    [context?.patient?.id, signature],
  );

  // The data attributes use undefined to disappear, since React would write false out as the text
  // "false". Cancel goes through the guard, which stands between unsaved answers and `onCancel`.
  // Earlier entries get the current values only while the form is being filled.
  return (
    <FormPatientContext value={patient}>
      <FormInputsContext value={inputs}>
        <form
          ref={form}
          className="cf-form"
          aria-label={definition.formName}
          data-list={states.length >= LONG || undefined}
          data-earlier={earlier ? true : undefined}
          onSubmit={submit}
          noValidate
        >
          {states.length >= LONG && <SectionList sections={states} form={form} drawn={drawn.length} />}
          {/* What is typed during a save would not be in it, and gone with the form afterwards. */}
          <div className="cf-main" inert={save.busy}>
            {withHeader && <PrintableFormHeader context={context} />}
            <ErrorSummary definition={definition} filling={filling} place={problems} />
            {drawn.map(each => (
              <FormSectionView
                key={each.section.key}
                laid={each}
                filling={filling}
                mode={mode}
                showHidden={showHidden}
                hideSensitive={hideSensitive}
              />
            ))}
          </div>
          {earlier && (
            <EarlierList
              earlier={earlier}
              definition={definition}
              now={isFilled ? filling.worked : undefined}
            />
          )}
          {isFilled && (
            <footer className="cf-foot">
              <ActionError of={save} />
              {others.length > 0 && (
                <ul role="alert" className="cf-issues">
                  {others.map(issue => (
                    <li key={issue}>{issue}</li>
                  ))}
                </ul>
              )}
              <div>
                {props.footNote && <span className="cf-foot-note">{props.footNote}</span>}
                {onCancel && (
                  <Button variant="default" disabled={save.busy} onClick={() => guard.leave(onCancel)}>
                    Cancel
                  </Button>
                )}
                <Button type="submit" disabled={save.busy}>
                  {save.busy ? 'Saving…' : submitLabel}
                </Button>
              </div>
            </footer>
          )}
        </form>
      </FormInputsContext>
    </FormPatientContext>
  );
}
