/*
 * Draws the settings panel for one question of a form draft and turns each edit into a patch, sent
 * with the question's code to onChangeField. The draft lives with the caller: only a half-typed
 * code and the state of a fold are held here. The type of the question decides which inputs and
 * nested editors appear. Small memoised inputs take plain values and one change callback that
 * keeps its identity, so typing in one box does not redraw the others. That callback reads the
 * current code, draft and handler from a ref, which is refreshed after every render.
 */
import { Checkbox, Select, Textarea, TextInput, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight } from '@tabler/icons-react';
import { memo, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import { fieldTypeName, PREFILL_SOURCES, wordFor } from '../../services/builderWords';
import type { LintIssue } from '../../services/draftCheck';
import { codeProblem, typedCode } from '../../services/draftCodes';
import type { FormBuilderMeta } from '../../services/formBuilding';
import type { FieldValidation, FormField } from '../../services/formDefinition';
import { isChoiceField, PREFILLED_TYPES, scoresCounting, TEXT_TYPES } from '../../services/formDraft';
import type { FormDraft } from '../../services/formPlaces';
import { isDisplayField, takesAnswer } from '../../services/formRules';
import { IssueList } from '../IssueMarks';
import { ChoiceListEditor } from './ChoiceListEditor';
import { FormulaEditor, type PreviewValues } from './FormulaEditor';
import { GridColumnsEditor } from './GridColumnsEditor';
import { RuleEditor } from './RuleEditor';
import { ScoreEditor } from './ScoreEditor';

/** Questions may change among these; the others are made of more than an answer. */
const EDITABLE_FIELD_TYPES = [
  'text',
  'textarea',
  'number',
  'date',
  'time',
  'datetime',
  'select',
  'radio',
  'checkbox',
  'multiselect',
  'boolean',
  'heading',
  'static_text',
  'safety_note',
  'signature',
  'attachment',
];

/** Nobody answers these in the form itself. */
const ON_SIGNING: Readonly<Record<string, string>> = {
  signature: 'Nothing is drawn here: once the entry is signed, it says who signed, and when.',
  attachment: 'No picture or file is kept with an entry: this only reminds whoever fills the form.',
};

/** The limits with a change laid over them; none at all where nothing is limited any more. */
export function withLimits(
  validation: FieldValidation | undefined,
  change: { [Name in keyof FieldValidation]: FieldValidation[Name] | '' },
): FieldValidation | undefined {
  // The change is spread last, so it wins over the stored limit of the same name. Only undefined
  // and the empty string are dropped, which keeps a limit of 0. With { min: 1, max: 5 } stored, a
  // change of { min: '' } leaves { max: 5 }.
  const kept = Object.entries({ ...validation, ...change }).filter(
    ([, value]) => value !== undefined && value !== '',
  );
  // An empty object would still count as true where the fold below asks whether any limits are
  // set, so the last limit to go takes the whole object with it.
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

// Each key in the question's text would otherwise draw all the other boxes anew: they are told apart by their values.

type Change = (patch: Partial<FormField>) => void;

interface CodeInputProps {
  code: string;
  /** Those of the other questions. */
  takenNow: () => ReadonlySet<string>;
  locked: boolean;
  retired: ReadonlySet<string>;
  onChange: Change;
}

/** Renames once the box is left: on the way there a code may be that of another question. */
const CodeInput = memo(function CodeInput({ code, takenNow, locked, retired, onChange }: CodeInputProps) {
  // While this is undefined the box shows the code from the draft. Any string, even an empty one,
  // is shown in its place until the box is left with a usable code.
  const [typed, setTyped] = useState<string>();
  // The question's present code is not checked against the rules, and takenNow is only called once
  // something different has been typed.
  const problem =
    typed === undefined || typed === code ? '' : codeProblem(typed, { taken: takenNow(), retired });
  return (
    <TextInput
      label="Code (used in reports)"
      disabled={locked}
      title={locked ? 'A published field keeps its code forever' : undefined}
      description={locked && 'Published fields keep their code, so reports stay comparable.'}
      error={problem}
      spellCheck={false}
      value={typed ?? code}
      onChange={event => setTyped(typedCode(event.currentTarget.value))}
      onBlur={() => {
        // Enter ends up here too, because it blurs the box. With a problem the typed text and its
        // error both stay, and the draft keeps the old code.
        if (typed === undefined || problem) return;
        // Typing the old code back sends no patch, but the local text is still cleared below so
        // that the box follows the draft again.
        if (typed !== code) onChange({ code: typed });
        setTyped(undefined);
      }}
      onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
    />
  );
});

interface TextBoxProps {
  label: string;
  /**
   * Doubles as the key of the patch. These are settings that may be absent, since an emptied box
   * writes undefined.
   */
  name: 'helpText' | 'placeholder' | 'unit';
  maxLength: number;
  value: string | undefined;
  onChange: Change;
}

/**
 * The default of an empty string keeps the input controlled while the setting is absent. The way
 * back is the reverse: clearing the unit sends { unit: undefined }, so no empty string gets into
 * the draft.
 */
const TextBox = memo(function TextBox({ label, name, maxLength, value = '', onChange }: TextBoxProps) {
  return (
    <TextInput
      label={label}
      maxLength={maxLength}
      value={value}
      onChange={event => onChange({ [name]: event.currentTarget.value || undefined })}
    />
  );
});

interface TypeSelectProps {
  type: string;
  fieldTypes: FormBuilderMeta['fieldTypes'];
  locked: boolean;
  onChange: Change;
}

const TypeSelect = memo(function TypeSelect({ type, fieldTypes, locked, onChange }: TypeSelectProps) {
  // Types that the meta lists as not allowed are dropped here, and so are those it does not list
  // at all.
  const allowed = new Set(fieldTypes.flatMap(each => (each.allowed ? [each.type] : [])));
  // The question's own type stays in the list even when it is no longer allowed, as the select
  // would otherwise have no entry for its value. The order is that of EDITABLE_FIELD_TYPES, not of
  // the meta.
  const types = EDITABLE_FIELD_TYPES.filter(each => each === type || allowed.has(each));
  return (
    <Select
      label="Type"
      allowDeselect={false}
      disabled={locked}
      data={types.map(each => ({ value: each, label: fieldTypeName(each) }))}
      value={type}
      onChange={next => next && onChange({ type: next })}
    />
  );
});

interface FlagsProps {
  required: boolean;
  sensitive: boolean;
  onChange: Change;
}

/**
 * A cleared box writes undefined, not false, so a flag set here is either true or absent. The
 * panel therefore passes the result of a comparison with true.
 */
const Flags = memo(function Flags({ required, sensitive, onChange }: FlagsProps) {
  return (
    <div>
      <Checkbox
        label="Required"
        checked={required}
        onChange={event => onChange({ required: event.currentTarget.checked || undefined })}
      />
      <Checkbox
        label="Sensitive"
        title="Hidden from roles that may not see sensitive information"
        checked={sensitive}
        onChange={event => onChange({ sensitive: event.currentTarget.checked || undefined })}
      />
    </div>
  );
});

interface PrefillSelectProps {
  value: string | undefined;
  sources: readonly string[];
  onChange: Change;
}

/**
 * The select says null for no choice where the field says undefined, so the value is translated in
 * both directions. Clearing it sends { prefill: undefined }.
 */
const PrefillSelect = memo(function PrefillSelect({ value, sources, onChange }: PrefillSelectProps) {
  return (
    <Select
      label="Pre-fill from the patient's record"
      data={sources.map(source => ({ value: source, label: wordFor(PREFILL_SOURCES, source) }))}
      placeholder="Nothing (starts empty)"
      clearable
      value={value ?? null}
      onChange={source => onChange({ prefill: source ?? undefined })}
      description={value && 'The clinician sees this value when the form opens and can change it.'}
    />
  );
});

/** What is rarely needed stays folded until somebody asks, or has set it. */
function Fold({ label, open, children }: { label: string; open: boolean; children: ReactNode }) {
  // The open prop counts only when the fold is mounted. Emptying the placeholder later does not
  // snap the fold shut under the person typing, and filling one in does not force it open.
  const [isOpen, setOpen] = useState(open);
  const Icon = isOpen ? IconChevronDown : IconChevronRight;
  return (
    <>
      <UnstyledButton className="fe-fold" aria-expanded={isOpen} onClick={() => setOpen(now => !now)}>
        <Icon size={14} aria-hidden /> {label}
      </UnstyledButton>
      {isOpen && children}
    </>
  );
}

export interface FieldSettingsProps {
  field: FormField;
  draft: FormDraft;
  meta: FormBuilderMeta;
  /**
   * Disables the code and the type. The label, the flags, the limits and the other settings stay
   * open to change.
   */
  locked: boolean;
  /** Codes that were ever published. */
  retired: ReadonlySet<string>;
  /** A question as it was published, with every choice and column that it ever had. */
  publishedOf: (code: string) => FormField | undefined;
  /**
   * Shown at the top of the panel, under the name of the type.
   */
  issues?: readonly LintIssue[];
  /**
   * Needed only by the formula editor, to work out a result.
   */
  previewValues?: PreviewValues;
  /**
   * The code is the one the question has before the patch. A rename thus arrives as the old code
   * with { code: new one }.
   */
  onChangeField: (code: string, patch: Partial<FormField>) => void;
}

/** Everything about one question. */
export function FieldSettings(props: FieldSettingsProps) {
  const { field, draft, meta, locked, retired, publishedOf, issues, previewValues, onChangeField } = props;
  // The empty default lets the boxes below read single limits. Whether anything is limited at all
  // is asked of field.validation, which stays undefined when nothing is.
  const { code, label, type, validation = {} } = field;
  // Holds what the stable callbacks need at the moment they are called, so they do not have to be
  // made anew when the draft changes.
  const latest = useRef({ code, draft, onChangeField });
  // Runs without a dependency list, hence after every commit and before the browser paints. After
  // a rename, the next patch therefore goes to the new code and not to the one that no longer
  // exists.
  useLayoutEffect(() => {
    latest.current = { code, draft, onChangeField };
  });
  // The empty dependency list is what makes the memo of the small inputs work: if this function
  // changed with each render, they would all be drawn again on every key.
  const change = useCallback<Change>(patch => latest.current.onChangeField(latest.current.code, patch), []);
  // The choice editor hands back a whole field. Only its options are passed on, so its copy cannot
  // overwrite other settings.
  const changeChoices = useCallback(({ options }: FormField) => change({ options }), [change]);
  // The question's own code is left out, as a code may not clash with itself. The set is built on
  // each call, from the draft of the latest render.
  const takenNow = useCallback(() => {
    const codes = latest.current.draft.fields.map(each => each.code);
    return new Set(codes.filter(each => each !== latest.current.code));
  }, []);
  // Sends the full set of limits each time, since a patch with one limit alone would replace the
  // others. Thus limit({ max: 9 }) on { min: 2 } sends { min: 2, max: 9 }.
  const limit = (limits: Parameters<typeof withLimits>[1]) =>
    change({ validation: withLimits(field.validation, limits) });
  const isDisplay = isDisplayField(field);
  const isText = TEXT_TYPES.has(type);
  const isNumber = type === 'number';
  const scores = scoresCounting(draft, code);
  // All three must hold. Without the check on the sources, a facility that has none would get a
  // select with nothing to choose.
  const isPrefilled =
    PREFILLED_TYPES.has(type) && meta.capabilities.prefill && meta.prefillSources.length > 0;
  // Shared by the one-line and the three-line box, of which only static_text gets the latter. The
  // change handlers stay apart because the elements behind them differ.
  const question = {
    label: isDisplay ? 'Text' : 'Question',
    maxLength: 200,
    value: label,
  };
  // The conditions below are independent, so one type may draw several sections: a number gets its
  // unit and bounds, the help text, and a fold with the placeholder alone. Types outside
  // EDITABLE_FIELD_TYPES, such as grid or score, get no type select. The score editor receives
  // onChangeField itself, because it also patches other questions, while the rest are bound to
  // this one through change.
  return (
    <>
      <h2>{fieldTypeName(type)}</h2>
      <IssueList issues={issues} />
      {type === 'static_text' ? (
        <Textarea {...question} rows={3} onChange={event => change({ label: event.currentTarget.value })} />
      ) : (
        <TextInput {...question} onChange={event => change({ label: event.currentTarget.value })} />
      )}
      {!isDisplay && (
        <CodeInput code={code} takenNow={takenNow} locked={locked} retired={retired} onChange={change} />
      )}
      <div className="fe-two">
        {EDITABLE_FIELD_TYPES.includes(type) && (
          <TypeSelect type={type} locked={locked} fieldTypes={meta.fieldTypes} onChange={change} />
        )}
        {takesAnswer(field) && (
          <Flags required={field.required === true} sensitive={field.sensitive === true} onChange={change} />
        )}
      </div>
      {isChoiceField(field) && (
        <fieldset className="fe-group">
          <legend>Choices</legend>
          <ChoiceListEditor
            field={field}
            withPoints={scores.length > 0}
            published={publishedOf(code)}
            onChange={changeChoices}
          />
          {scores.length > 0 && (
            <p className="fe-hint">
              Points count towards {scores.length === 1 ? 'a score' : `${scores.length} scores`} on this form.
            </p>
          )}
        </fieldset>
      )}
      {type === 'calculated' && (
        <FormulaEditor field={field} draft={draft} previewValues={previewValues} onChange={change} />
      )}
      {type === 'score' && (
        <ScoreEditor field={field} draft={draft} onChangeField={onChangeField} publishedOf={publishedOf} />
      )}
      {type === 'grid' && (
        <fieldset className="fe-group">
          <legend>Columns</legend>
          <GridColumnsEditor
            field={field}
            published={publishedOf(code)}
            onChange={({ columns }) => change({ columns })}
          />
        </fieldset>
      )}
      {type === 'coded' && (
        <p className="fe-hint">
          The clinician searches the facility's diagnosis list and picks one with an ICD-10 code, or types a
          code directly.
        </p>
      )}
      {ON_SIGNING[type] && <p className="fe-hint">{ON_SIGNING[type]}</p>}
      {isNumber && (
        <div className="fe-three">
          <TextBox label="Unit" name="unit" maxLength={20} value={field.unit} onChange={change} />
          <NumberField label="Lowest" value={validation.min} onChange={min => limit({ min })} />
          <NumberField label="Highest" value={validation.max} onChange={max => limit({ max })} />
        </div>
      )}
      {!isDisplay && (
        <TextBox label="Help text" name="helpText" maxLength={500} value={field.helpText} onChange={change} />
      )}
      {isPrefilled && <PrefillSelect value={field.prefill} sources={meta.prefillSources} onChange={change} />}
      {(isText || isNumber) && (
        <Fold
          label={isText ? 'Placeholder, length, error message' : 'Placeholder'}
          open={Boolean(field.placeholder || (isText && field.validation))}
        >
          <TextBox
            label="Placeholder"
            name="placeholder"
            maxLength={500}
            value={field.placeholder}
            onChange={change}
          />
          {isText && (
            <>
              <div className="fe-two">
                <NumberField
                  label="Min length"
                  min={0}
                  decimals={0}
                  value={validation.minLength}
                  onChange={minLength => limit({ minLength })}
                />
                <NumberField
                  label="Max length"
                  min={1}
                  decimals={0}
                  value={validation.maxLength}
                  onChange={maxLength => limit({ maxLength })}
                />
              </div>
              <TextInput
                label="Error message"
                maxLength={200}
                value={validation.errorMessage ?? ''}
                onChange={event => limit({ errorMessage: event.currentTarget.value })}
              />
            </>
          )}
        </Fold>
      )}
      {type !== 'safety_note' && (
        <RuleEditor field={field} draft={draft} capabilities={meta.capabilities} onChange={change} />
      )}
    </>
  );
}
