/*
 * Edits the formula of a calculated question through a text box and chips that insert codes,
 * functions and operators at the caret. The text itself lives in the draft: each key or chip goes
 * out through onChange and comes back as a prop. The line below the box is worked out on every
 * render, first looking for a circle among the formulas, then parsing, checking codes and
 * evaluating with the preview's answers.
 */
import { Textarea, UnstyledButton } from '@mantine/core';
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { fieldTypeName } from '../../services/builderWords';
import { circleText, formulaCircle } from '../../services/draftCheck';
import type { FormAnswers, FormField } from '../../services/formDefinition';
import { questionsForFormula } from '../../services/formDraft';
import type { FormDraft } from '../../services/formPlaces';
import {
  ExpressionError,
  evaluateFormula,
  FORMULA_LIMITS,
  formulaReferences,
  parseFormula,
} from '../../services/formula';

/**
 * Each row holds the text on the chip, the text it inserts and its hint. What is inserted ends at
 * the opening bracket, which leaves the caret where the first argument goes; age_years() takes
 * none and goes in whole.
 */
const FORMULA_FUNCTION_CHIPS = [
  ['round( , 1)', 'round(', 'Round: round(x, digits)'],
  ['min( )', 'min(', 'Smallest of the values'],
  ['max( )', 'max(', 'Largest of the values'],
  ['abs( )', 'abs(', 'Without the minus sign'],
  ['if( , , )', 'if(', 'if(condition, then, otherwise)'],
  ['days_between( , )', 'days_between(', 'Days from the first date to the second'],
  ['age_years()', 'age_years()', "The patient's age in years"],
] as const;

/**
 * Inserted with a space on either side, so that words like "and" do not run into a code next to
 * them.
 */
const FORMULA_OPERATOR_CHIPS = ['+', '-', '*', '/', '(', ')', '>=', 'and', 'or'] as const;

/** What the preview knows: the answers, with what was worked out, and when its patient was born. */
export interface PreviewValues {
  answers: FormAnswers;
  patientBirthDate?: string | null;
}

/** What a formula comes to with the preview's answers, or what is wrong with it. */
export function formulaStatus(
  formula: string,
  codes: ReadonlySet<string>,
  { answers, patientBirthDate }: PreviewValues = { answers: {} },
): { text: string; isWrong?: boolean } {
  // A blank formula gets a hint and is not marked as wrong.
  if (!formula.trim())
    return {
      text: 'Write a formula using the codes below, e.g. round(weight / ((height/100) * (height/100)), 1)',
    };
  try {
    // Parsing comes first and throws on bad syntax, so unknown codes are only reported for a
    // formula that can be read.
    const missing = formulaReferences(parseFormula(formula)).filter(code => !codes.has(code));
    if (missing.length > 0) return { text: `Not on this form: ${missing.join(', ')}`, isWrong: true };
    const result = evaluateFormula(formula, answers, { patientBirthDate });
    // A null result is still a valid formula, only one without a value for the present answers.
    if (result === null) return { text: 'Valid. Fill the inputs in the preview to see a result.' };
    return { text: `Valid. With the preview's answers: ${String(result)}` };
  } catch (error) {
    // Only errors of the formula language become text; others go on to the caller. Positions count
    // from 0, so position 0 reads as "at character 1".
    if (!(error instanceof ExpressionError)) throw error;
    return { text: `${error.message} (at character ${error.position + 1})`, isWrong: true };
  }
}

interface FormulaEditorProps {
  field: FormField;
  draft: FormDraft;
  previewValues?: PreviewValues;
  onChange: (patch: Pick<FormField, 'formula'>) => void;
}

export function FormulaEditor({ field, draft, previewValues, onChange }: FormulaEditorProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  const { formula = '' } = field;
  // A circle takes precedence: formulaStatus is then not called and nothing is evaluated.
  const circle = formulaCircle(draft, field);
  const status =
    circle.length > 0
      ? { text: circleText(circle), isWrong: true }
      : formulaStatus(formula, new Set(draft.fields.map(({ code }) => code)), previewValues);
  const inputs = questionsForFormula(draft, field.code);

  const insert = (text: string) => {
    // Without a mounted box the text goes to the end. A selected stretch is replaced: in "a + b"
    // with the b selected (4 to 5), the chip for max gives "a + max(" and a caret at 8.
    const { selectionStart = formula.length, selectionEnd = formula.length } = box.current ?? {};
    const next = formula.slice(0, selectionStart) + text + formula.slice(selectionEnd);
    // The caret can only stand behind what is drawn.
    flushSync(() => onChange({ formula: next }));
    // The click moved the focus to the chip, so it is handed back before the caret is set.
    box.current?.focus();
    const caret = selectionStart + text.length;
    box.current?.setSelectionRange(caret, caret);
  };
  // The shown text is also the React key, so it has to be unique within its list of chips.
  const chip = (shown: string, text: string, hint?: string) => (
    <UnstyledButton key={shown} title={hint} onClick={() => insert(text)}>
      {shown}
    </UnstyledButton>
  );
  return (
    <>
      <Textarea
        ref={box}
        label="Formula"
        rows={3}
        spellCheck={false}
        maxLength={FORMULA_LIMITS.maxLength}
        value={formula}
        onChange={event => onChange({ formula: event.currentTarget.value })}
      />
      <p role="status" className="fe-hint" data-error={status.isWrong || undefined}>
        {status.text}
      </p>
      <fieldset className="fe-chips" aria-label="Fields">
        {inputs.map(({ code, label, type }) => chip(code, code, `${label} (${fieldTypeName(type)})`))}
        {inputs.length === 0 && <span>Add number or date questions to use them here.</span>}
      </fieldset>
      <fieldset className="fe-chips" aria-label="Functions">
        {FORMULA_FUNCTION_CHIPS.map(([shown, text, hint]) => chip(shown, text, hint))}
        {FORMULA_OPERATOR_CHIPS.map(operator => chip(operator, ` ${operator} `))}
      </fieldset>
    </>
  );
}
