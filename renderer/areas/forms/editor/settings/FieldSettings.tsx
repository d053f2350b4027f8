import { Checkbox, Select, Textarea, TextInput, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import { fieldTypeName, PREFILL_SOURCES, wordFor } from '../../services/builderWords';
import type { LintIssue } from '../../services/draftCheck';
import { codeProblem, typedCode } from '../../services/draftCodes';
import type { FormBuilderMeta } from '../../services/formBuilding';
import type { FieldValidation, FormAnswers, FormField } from '../../services/formDefinition';
import { isChoiceField, scoresCounting } from '../../services/formDraft';
import type { FormDraft } from '../../services/formPlaces';
import { isDisplayField, takesAnswer } from '../../services/formRules';
import { IssueList } from '../IssueMarks';
import { ChoiceListEditor } from './ChoiceListEditor';
import { FormulaEditor } from './FormulaEditor';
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
const TEXTS = new Set(['text', 'textarea']);
const PREFILLED = new Set(['text', 'textarea', 'number', 'date', 'datetime']);

/** The limits with a change laid over them; none at all where nothing is limited any more. */
export function withLimits(
  validation: FieldValidation | undefined,
  change: { [Name in keyof FieldValidation]: FieldValidation[Name] | '' },
): FieldValidation | undefined {
  const kept = Object.entries({ ...validation, ...change }).filter(
    ([, value]) => value !== undefined && value !== '',
  );
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

interface CodeInputProps {
  field: FormField;
  draft: FormDraft;
  locked: boolean;
  retired: ReadonlySet<string>;
  onRename: (code: string) => void;
}

/** Renames once the box is left: on the way there a code may be that of another question. */
function CodeInput({ field, draft, locked, retired, onRename }: CodeInputProps) {
  const [typed, setTyped] = useState<string>();
  const taken = new Set(draft.fields.map(({ code }) => code).filter(code => code !== field.code));
  const problem = typed === undefined || typed === field.code ? '' : codeProblem(typed, { taken, retired });
  return (
    <TextInput
      label="Code (used in reports)"
      disabled={locked}
      title={locked ? 'A published field keeps its code forever' : undefined}
      description={locked && 'Published fields keep their code, so reports stay comparable.'}
      error={problem}
      spellCheck={false}
      value={typed ?? field.code}
      onChange={event => setTyped(typedCode(event.currentTarget.value))}
      onBlur={() => {
        if (typed === undefined || problem) return;
        if (typed !== field.code) onRename(typed);
        setTyped(undefined);
      }}
      onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
    />
  );
}

/** What is rarely needed stays folded until somebody asks, or has set it. */
function Fold({ label, open, children }: { label: string; open: boolean; children: ReactNode }) {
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
  locked: boolean;
  /** Codes that were ever published. */
  retired: ReadonlySet<string>;
  /** A question as it was published, with every choice and column that it ever had. */
  publishedOf: (code: string) => FormField | undefined;
  issues?: readonly LintIssue[];
  previewValues?: FormAnswers;
  onChangeField: (code: string, patch: Partial<FormField>) => void;
}

/** Everything about one question. */
export function FieldSettings(props: FieldSettingsProps) {
  const { field, draft, meta, locked, retired, publishedOf, issues, previewValues, onChangeField } = props;
  const { code, label, type, validation = {} } = field;
  const change = (patch: Partial<FormField>) => onChangeField(code, patch);
  const text = (name: 'helpText' | 'placeholder' | 'unit', value: string) =>
    change({ [name]: value || undefined });
  const limit = (limits: Parameters<typeof withLimits>[1]) =>
    change({ validation: withLimits(field.validation, limits) });
  const isDisplay = isDisplayField(field);
  const isText = TEXTS.has(type);
  const isNumber = type === 'number';
  const scores = scoresCounting(draft, code);
  const allowed = new Set(meta.fieldTypes.flatMap(each => (each.allowed ? [each.type] : [])));
  const types = EDITABLE_FIELD_TYPES.filter(each => each === type || allowed.has(each));
  const isPrefilled = PREFILLED.has(type) && meta.capabilities.prefill && meta.prefillSources.length > 0;
  const question = {
    label: isDisplay ? 'Text' : 'Question',
    maxLength: 200,
    value: label,
  };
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
        <CodeInput {...{ field, draft, locked, retired }} onRename={next => change({ code: next })} />
      )}
      <div className="fe-two">
        {EDITABLE_FIELD_TYPES.includes(type) && (
          <Select
            label="Type"
            allowDeselect={false}
            disabled={locked}
            data={types.map(each => ({ value: each, label: fieldTypeName(each) }))}
            value={type}
            onChange={next => next && change({ type: next })}
          />
        )}
        {takesAnswer(field) && (
          <div>
            <Checkbox
              label="Required"
              checked={field.required === true}
              onChange={event => change({ required: event.currentTarget.checked || undefined })}
            />
            <Checkbox
              label="Sensitive"
              title="Hidden from roles that may not see sensitive information"
              checked={field.sensitive === true}
              onChange={event => change({ sensitive: event.currentTarget.checked || undefined })}
            />
          </div>
        )}
      </div>
      {isChoiceField(field) && (
        <fieldset className="fe-group">
          <legend>Choices</legend>
          <ChoiceListEditor
            field={field}
            withPoints={scores.length > 0}
            published={publishedOf(code)}
            onChange={({ options }) => change({ options })}
          />
          {scores.length > 0 && (
            <p className="fe-hint">
              Points count towards {scores.length === 1 ? 'a score' : `${scores.length} scores`} on this form.
            </p>
          )}
        </fieldset>
      )}
      {type === 'calculated' && <FormulaEditor {...{ field, draft, previewValues }} onChange={change} />}
      {type === 'score' && <ScoreEditor {...{ field, draft, onChangeField, publishedOf }} />}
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
      {isNumber && (
        <div className="fe-three">
          <TextInput
            label="Unit"
            maxLength={20}
            value={field.unit ?? ''}
            onChange={event => text('unit', event.currentTarget.value)}
          />
          <NumberField label="Lowest" value={validation.min} onChange={min => limit({ min })} />
          <NumberField label="Highest" value={validation.max} onChange={max => limit({ max })} />
        </div>
      )}
      {!isDisplay && (
        <TextInput
          label="Help text"
          maxLength={500}
          value={field.helpText ?? ''}
          onChange={event => text('helpText', event.currentTarget.value)}
        />
      )}
      {isPrefilled && (
        <Select
          label="Pre-fill from the patient's record"
          data={meta.prefillSources.map(source => ({
            value: source,
            label: wordFor(PREFILL_SOURCES, source),
          }))}
          placeholder="Nothing (starts empty)"
          clearable
          value={field.prefill ?? null}
          onChange={source => change({ prefill: source ?? undefined })}
          description={
            field.prefill && 'The clinician sees this value when the form opens and can change it.'
          }
        />
      )}
      {(isText || isNumber) && (
        <Fold
          label={isText ? 'Placeholder, length, error message' : 'Placeholder'}
          open={Boolean(field.placeholder || (isText && field.validation))}
        >
          <TextInput
            label="Placeholder"
            maxLength={500}
            value={field.placeholder ?? ''}
            onChange={event => text('placeholder', event.currentTarget.value)}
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
