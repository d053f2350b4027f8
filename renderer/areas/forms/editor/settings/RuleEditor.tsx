/*
 * Edits when a question is shown, as a list of conditions joined by "all" or "any". The stored
 * rule is read into a flat list, each edit builds a new list, and write turns it back into a rule
 * for onChange. For each condition, the question it reads decides which comparisons are offered,
 * and comparison and question together decide which input takes the value. Because the shape of a
 * value depends on both, picking another question resets the comparison and the value, and picking
 * another comparison resets the value.
 */
import { ActionIcon, Button, Checkbox, Select, TextInput } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { NumberField } from '#ui/inputs/NumberField';
import { conditionsOf, ruleOf } from '../../services/draftReferences';
import type { FormBuilderMeta } from '../../services/formBuilding';
import type { FormCondition, FormField } from '../../services/formDefinition';
import { isChoiceField, questionsForRule } from '../../services/formDraft';
import type { FormDraft } from '../../services/formPlaces';
import { RULE_OPERATORS } from '../../services/formRules';

const NUMERIC_FIELD_TYPES = new Set(['number', 'calculated', 'score']);
/**
 * A question that cannot be found counts as not numeric.
 */
const isNumeric = (field?: FormField) => field !== undefined && NUMERIC_FIELD_TYPES.has(field.type);

/**
 * These look at the answer alone: no input is drawn for a value, and picking one removes the value
 * from the condition.
 */
const ANSWERED = ['is_truthy', 'is_falsy'];
const SAME = ['equals', 'not_equals'];

/** How an answer of this kind can be compared. */
export function comparisonsFor(target: FormField | undefined, isAdvanced: boolean): string[] {
  // Without the question its type is unknown, so only the comparisons that need no value remain.
  if (!target) return ANSWERED;
  // Must come before the general case, where a number lands when advanced logic is not available.
  // A number is offered gt, gte, lt, lte, between, equals and the two without a value here, but
  // only equals, not_equals and those two there.
  if (isNumeric(target) && isAdvanced) return ['gt', 'gte', 'lt', 'lte', 'between', 'equals', ...ANSWERED];
  if (isChoiceField(target)) return [...SAME, 'in', ...ANSWERED];
  return [...SAME, ...ANSWERED];
}

/**
 * The check for an own property keeps inherited names such as toString from passing as operators.
 * An unknown operator is shown by its raw name.
 */
const operatorLabel = (operator: string) =>
  (Object.hasOwn(RULE_OPERATORS, operator) && RULE_OPERATORS[operator]!.label) || operator;

interface RuleValueInputProps {
  rule: FormCondition;
  /** The question that the condition reads. */
  target?: FormField;
  /**
   * Counts from 1 and is used only in the label for screen readers.
   */
  number: number;
  onChange: (patch: Partial<FormCondition>) => void;
}

/** What an answer is compared with. */
export function RuleValueInput({ rule, target, number, onChange }: RuleValueInputProps) {
  const { operator, value } = rule;
  const name = `Rule ${number} value`;
  const options = target?.options ?? [];
  // The operator is looked at before the type of the question. A choice question compared with
  // "in" needs a group of boxes, and would otherwise fall through to the single select further
  // down.
  if (ANSWERED.includes(operator)) return null;
  if (operator === 'between') {
    // Anything but a list starts as two empty bounds. Each box writes the whole pair and keeps the
    // other bound: 5 typed into an untouched "From" stores [5, ''].
    const bounds = Array.isArray(value) ? (value as (number | '')[]) : ['', ''];
    return (
      <span className="fe-between">
        <NumberField
          aria-label="From"
          w={64}
          value={bounds[0]}
          onChange={from => onChange({ value: [from, bounds[1] ?? ''] })}
        />
        and
        <NumberField
          aria-label="To"
          w={64}
          value={bounds[1]}
          onChange={to => onChange({ value: [bounds[0] ?? '', to] })}
        />
      </span>
    );
  }
  // The checkbox group compares strings, so stored values are turned into strings before they are
  // matched with the options.
  if (operator === 'in')
    return (
      <Checkbox.Group
        aria-label={name}
        value={Array.isArray(value) ? value.map(String) : []}
        onChange={chosen => onChange({ value: chosen })}
      >
        {options.map(option => (
          <Checkbox key={option.value} size="xs" value={option.value} label={option.label} />
        ))}
      </Checkbox.Group>
    );
  if (target && (isChoiceField(target) || target.type === 'boolean')) {
    // The select knows only strings, while a yes/no condition stores a real boolean. Choosing "No"
    // gives 'false', which is compared with 'true' and stored as false; String(false) then finds
    // the same entry again.
    const isYesNo = target.type === 'boolean';
    const data = isYesNo
      ? [
          { value: 'true', label: 'Yes' },
          { value: 'false', label: 'No' },
        ]
      : options.map(option => ({ value: option.value, label: option.label }));
    return (
      <Select
        aria-label={name}
        placeholder="Choose…"
        allowDeselect={false}
        data={data}
        value={value === undefined ? null : String(value)}
        onChange={chosen => onChange({ value: isYesNo ? chosen === 'true' : chosen })}
      />
    );
  }
  if (isNumeric(target))
    return (
      <NumberField
        aria-label={name}
        w={72}
        value={value as number | ''}
        onChange={given => onChange({ value: given })}
      />
    );
  // Also reached when the question is missing. A value that is not a string shows as an empty box
  // and stays stored until something is typed.
  return (
    <TextInput
      aria-label={name}
      value={typeof value === 'string' ? value : ''}
      onChange={event => onChange({ value: event.currentTarget.value })}
    />
  );
}

interface RuleEditorProps {
  field: FormField;
  draft: FormDraft;
  capabilities: FormBuilderMeta['capabilities'];
  onChange: (patch: Pick<FormField, 'conditional'>) => void;
}

/** When a question is asked. It can only look back at what was answered before it. */
export function RuleEditor({ field, draft, capabilities, onChange }: RuleEditorProps) {
  // Only the editor is withheld: a rule that the question already has is left as it is.
  if (!capabilities.conditions)
    return <p className="fe-hint">Show/hide rules are not available at your facility's level.</p>;

  // New conditions may only read the questions above. The wider list serves to find the question
  // of an existing condition that now stands further down.
  const { above, all } = questionsForRule(draft, field.code);
  // A rule without an "any" part, or no rule at all, counts as "all".
  const mode = field.conditional?.any ? 'any' : 'all';
  const conditions = conditionsOf(field.conditional);
  // Every edit ends here. The joining stays as it is unless the match select passes another.
  const write = (next: readonly FormCondition[], by: 'all' | 'any' = mode) =>
    onChange({ conditional: ruleOf(next, by) });
  const change = (place: number, patch: Partial<FormCondition>) =>
    write(
      conditions.map((each, at) => {
        if (at !== place) return each;
        // The patch wins over the old condition. The value is split off so that undefined removes
        // the key instead of storing it: changing { operator: 'in', value: ['a'] } to is_truthy
        // leaves no value behind.
        const { value, ...next } = { ...each, ...patch };
        return value === undefined ? next : { ...next, value };
      }),
    );
  // The nearest question above is the starting point of a new condition. It begins with is_truthy,
  // which comparisonsFor offers for every kind of question and which needs no value.
  const last = above.at(-1);
  const add = () => last && write([...conditions, { field: last.code, operator: 'is_truthy' }]);
  // The input for "between" needs a pair and the one for "in" a list. The others start with
  // undefined, which change then strips from the condition.
  const firstValue = (operator: string) => {
    if (operator === 'between') return ['', ''];
    return operator === 'in' ? [] : undefined;
  };

  // Only a question without conditions ends here. One whose conditions have lost all the questions
  // above them still gets the full editor, so that they can be changed or removed.
  if (conditions.length === 0)
    return last ? (
      <Button size="compact-sm" variant="subtle" leftSection={<IconPlus size={14} />} onClick={add}>
        Only show this field when…
      </Button>
    ) : (
      <p className="fe-hint">Add a question above this one to show it conditionally.</p>
    );

  // With a single condition "all" and "any" mean the same, so the match select appears from the
  // second on.
  return (
    <fieldset className="fe-rule">
      <legend>Show / hide</legend>
      {conditions.length > 1 && (
        <div>
          <b>Show when</b>
          <Select
            aria-label="Match"
            allowDeselect={false}
            data={[
              { value: 'all', label: 'all of these are true' },
              { value: 'any', label: 'any of these is true' },
            ]}
            value={mode}
            onChange={chosen => write(conditions, chosen === 'any' ? 'any' : 'all')}
          />
        </div>
      )}
      {conditions.length === 1 && <b>Show when</b>}
      {conditions.map((condition, place) => {
        const target = all.find(({ code }) => code === condition.field);
        // An operator that is stored but not offered is added to the select as a disabled entry. A
        // "between" made with advanced logic thus stays visible without it, but cannot be picked
        // again.
        const offered = comparisonsFor(target, capabilities.advancedConditions);
        // Compares by identity, so both lists have to hold the same field objects.
        const isLater = target && !above.includes(target);
        const known = above.map(({ code, label }) => ({ value: code, label: label || code }));
        // An extra entry for a question that is missing or asked further down. Without it the
        // select could not show what the condition reads; it is marked as an error and goes away
        // once a question above is chosen.
        const named = target
          ? { value: target.code, label: `${target.label} (asked further down)` }
          : { value: condition.field, label: `${condition.field} (missing)` };
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: conditions have no name, and may be alike
          <div key={place} className="fe-condition">
            {place > 0 && <small>{mode === 'any' ? 'or' : 'and'}</small>}
            <Select
              aria-label={`Rule ${place + 1} field`}
              allowDeselect={false}
              error={isLater || !target}
              data={isLater || !target ? [...known, named] : known}
              value={condition.field}
              onChange={code =>
                code && change(place, { field: code, operator: 'is_truthy', value: undefined })
              }
            />
            <div>
              <Select
                aria-label={`Rule ${place + 1} comparison`}
                allowDeselect={false}
                data={[...new Set([...offered, condition.operator])].map(operator => ({
                  value: operator,
                  label: operatorLabel(operator),
                  disabled: !offered.includes(operator),
                }))}
                value={condition.operator}
                onChange={operator => operator && change(place, { operator, value: firstValue(operator) })}
              />
              <RuleValueInput
                rule={condition}
                target={target}
                number={place + 1}
                onChange={patch => change(place, patch)}
              />
              <ActionIcon
                aria-label={`Remove rule ${place + 1}`}
                onClick={() => write(conditions.filter((_, at) => at !== place))}
              >
                <IconX size={16} />
              </ActionIcon>
            </div>
            {ANSWERED.includes(condition.operator) && (isNumeric(target) || target?.type === 'boolean') && (
              <p className="fe-hint">
                {isNumeric(target) ? '0 counts as not answered.' : '“No” counts as not answered.'}
              </p>
            )}
          </div>
        );
      })}
      {capabilities.advancedConditions ? (
        <Button size="compact-sm" variant="subtle" leftSection={<IconPlus size={14} />} onClick={add}>
          Add condition
        </Button>
      ) : (
        <p className="fe-hint">Combining conditions and number comparisons need Advanced form logic.</p>
      )}
    </fieldset>
  );
}
