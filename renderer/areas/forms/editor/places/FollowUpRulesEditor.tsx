/*
 * Edits the follow-up rules of one place, a row of inputs for each rule. The list belongs to the
 * parent: every edit, removal or addition builds a new array and passes it to onChange. Edits find
 * their rule by position, while React tells the rows apart by the rule's key, so a row keeps its
 * inputs when one before it is removed.
 */
import { ActionIcon, Autocomplete, Button, Select, TextInput } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { DEPARTMENT_MEMBER_ROLES } from '#areas/departments/vocabulary';
import { choicesOf } from '#core/kit/words';
import { NumberField } from '#ui/inputs/NumberField';
import { FOLLOW_UP_TYPES } from '../../services/builderWords';
import { MOST_FOLLOW_UPS, newFollowUp } from '../../services/draftPlaces';
import type { FormField } from '../../services/formDefinition';
import type { FollowUpRule } from '../../services/formPlaces';

interface FollowUpRulesEditorProps {
  rules: readonly FollowUpRule[];
  number: number;
  /**
   * Used only to suggest conditions: each field code is offered with an empty comparison, to be
   * completed between the quotes. Any other text can be typed as well.
   */
  questions: readonly FormField[];
  onChange: (rules: readonly FollowUpRule[]) => void;
}

/**
 * The member roles as options for a Select, with the role's key as value.
 */
const MEMBERS = Object.entries(DEPARTMENT_MEMBER_ROLES).map(([value, { label }]) => ({ value, label }));

/** What the department has to do after certain answers. */
export function FollowUpRulesEditor({ rules, number, questions, onChange }: FollowUpRulesEditorProps) {
  // Replaces one rule and passes on the full list. It needs the current position of the rule,
  // which the map below supplies.
  const change = (place: number, patch: Partial<FollowUpRule>) =>
    onChange(
      rules.map((rule, at) => {
        // The other rules keep their identity.
        if (at !== place) return rule;
        // The preset is taken out after merging and put back only if it has a value. Choosing
        // "Anyone in the department" gives '', which becomes undefined in the patch, and the rule
        // then has no preset property at all instead of an undefined one.
        const { preset, ...next } = { ...rule, ...patch };
        return preset ? { ...next, preset } : next;
      }),
    );
  // The defaults in the inputs are for display: a rule without type or dueInDays shows 'visit' and
  // 7, but nothing is written until the user edits them. Emptying the days box stores 0, not the
  // default. Once the list has reached MOST_FOLLOW_UPS, a hint takes the place of the add button.
  return (
    <fieldset className="fe-follow-ups" aria-label={`Follow-up rules for place ${number}`}>
      {rules.map((rule, place) => (
        <div key={rule.key}>
          When
          <Autocomplete
            size="xs"
            w={190}
            aria-label={`Condition of follow-up ${place + 1}`}
            placeholder="followup_needed == 'yes'"
            data={questions.map(({ code }) => `${code} == ''`)}
            value={rule.when}
            onChange={when => change(place, { when })}
          />
          add
          <TextInput
            size="xs"
            w={150}
            maxLength={120}
            aria-label={`Title of follow-up ${place + 1}`}
            value={rule.title ?? ''}
            onChange={event => change(place, { title: event.currentTarget.value })}
          />
          <Select
            size="xs"
            w={120}
            allowDeselect={false}
            aria-label={`Type of follow-up ${place + 1}`}
            data={choicesOf(FOLLOW_UP_TYPES)}
            value={rule.type ?? 'visit'}
            onChange={type => change(place, { type: (type ?? 'visit') as FollowUpRule['type'] })}
          />
          due in
          <NumberField
            size="xs"
            w={56}
            min={0}
            max={365}
            decimals={0}
            aria-label={`Days until follow-up ${place + 1}`}
            value={rule.dueInDays ?? 7}
            onChange={days => change(place, { dueInDays: days === '' ? 0 : days })}
          />
          days, for
          <Select
            size="xs"
            w={190}
            aria-label={`Who follow-up ${place + 1} is for`}
            allowDeselect={false}
            data={[{ value: '', label: 'Anyone in the department' }, ...MEMBERS]}
            value={rule.preset ?? ''}
            onChange={preset => change(place, { preset: preset || undefined })}
          />
          <ActionIcon
            size="sm"
            aria-label={`Remove follow-up ${place + 1}`}
            onClick={() => onChange(rules.filter((_, at) => at !== place))}
          >
            <IconX size={14} />
          </ActionIcon>
        </div>
      ))}
      {rules.length < MOST_FOLLOW_UPS ? (
        <Button
          size="compact-xs"
          variant="subtle"
          leftSection={<IconPlus size={13} />}
          onClick={() => onChange([...rules, newFollowUp(rules)])}
        >
          Add a follow-up rule
        </Button>
      ) : (
        <p className="fe-hint">At most {MOST_FOLLOW_UPS} rules per place.</p>
      )}
    </fieldset>
  );
}
