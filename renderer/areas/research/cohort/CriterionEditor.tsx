/*
 * Draws one criterion of a cohort as a list row, with the inputs that fit its type unless it is
 * read-only, and a menu that adds a new one. The criterion itself lives with the parent: an input
 * passes its changed fields to `set`, CriterionEditor lays them over the current criterion, and
 * the whole new object goes to `onChange` and comes back as the prop. INPUTS picks the inputs by
 * `c.type`, and Period, Compared, Words and Tick are the parts its entries share. Words alone
 * keeps state, the text being typed, and reports it when the field loses focus.
 */
import { Button, Checkbox, CloseButton, Group, Menu, Select, Text, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { capital, choicesOf, typedList } from '#core/kit/words';
import { NumberField } from '#ui/inputs/NumberField';
import { countText } from '../pieces';
import {
  CRITERION_TYPES,
  type Criterion,
  type CriterionOf,
  type CriterionType,
  criterionLabel,
  type DiagnosisCode,
  LAB_TESTS,
  newCode,
  newCriterion,
  OPERATORS,
  VITAL_SIGNS,
  vitalSign,
} from '../services/cohortCriteria';
import type { Count } from '../services/researchRecords';

/**
 * The caller owns the criterion: `onChange` receives a complete replacement, not the changed
 * fields, and nothing is redrawn until the caller passes it back as `c`.
 */
interface CriterionEditorProps {
  c: Criterion;
  onChange: (criterion: Criterion) => void;
  onRemove: () => void;
  /** Of the last run. */
  count?: Count;
  /** How many it takes away, and not how many meet it. */
  removedLabel?: boolean;
  readOnly?: boolean;
}

/** One criterion: what it says, how many meet it, and below what it asks. */
export function CriterionEditor(props: CriterionEditorProps) {
  const { c, onChange, onRemove, count, removedLabel, readOnly } = props;
  const label = criterionLabel(c);
  // TypeScript can't link the looked-up entry to the type of `c`, hence the cast. Its `undefined`
  // covers a criterion whose type has no entry here: the row then shows the bare type name and its
  // label, without inputs. The components come from a table outside the render, so their identity
  // is stable and an input keeps its focus while the criterion changes.
  const Inputs = INPUTS[c.type] as ((fields: InputsProps<CriterionType>) => React.ReactNode) | undefined;
  return (
    <li className="rs-criterion">
      <Group wrap="nowrap" align="baseline" gap="sm">
        <b>{CRITERION_TYPES[c.type] ?? c.type}</b>
        <span className="rs-grow">{label}</span>
        {count && (
          <span className="rs-figure">
            {removedLabel && 'minus '}
            {countText(count)}
          </span>
        )}
        {!readOnly && (
          <Button
            variant="subtle"
            color="gray"
            size="compact-sm"
            aria-label={`Remove ${label}`}
            onClick={onRemove}
          >
            Remove
          </Button>
        )}
      </Group>
      {!readOnly && Inputs && (
        <div className="rs-inputs">
          <Inputs c={c} set={changes => onChange({ ...c, ...changes } as Criterion)} />
        </div>
      )}
    </li>
  );
}

/**
 * The type parameter ties `c` and `set` to the same kind of criterion. `set` merges top-level
 * fields only, so an entry that changes a list has to pass the whole new list.
 */
interface InputsProps<Type extends CriterionType> {
  c: CriterionOf<Type>;
  set: (changes: Partial<CriterionOf<Type>>) => void;
}

/**
 * An emptied number field reports '', which is stored as null. The test is against '' and not for
 * a falsy value, so a typed 0 stays 0.
 */
const orNull = (value: number | '') => (value === '' ? null : value);

/**
 * Described by shape and not by criterion type, so each kind that has `withinMonths` can pass its
 * own `c` and `set` straight through.
 */
interface PeriodProps {
  c: { withinMonths: number | null };
  set: (changes: { withinMonths: number | null }) => void;
}

/**
 * Typing 12 stores `withinMonths: 12`; emptying the field stores null, which stands for no limit
 * in time.
 */
const Period = ({ c, set }: PeriodProps) => (
  <Group gap={6} wrap="nowrap">
    <span>in the last</span>
    <NumberField
      aria-label="Months"
      min={1}
      max={600}
      decimals={0}
      w={70}
      value={c.withinMonths}
      onChange={months => set({ withinMonths: orNull(months) })}
    />
    <span>months (empty for no limit)</span>
  </Group>
);

/**
 * `value2` is optional because it has a meaning for the operator 'between' alone.
 */
interface ComparedProps {
  c: { operator: string; value: number | null; value2?: number | null };
  set: (changes: { operator?: string; value?: number | null; value2?: number | null }) => void;
  unit?: string;
}

/**
 * Changing the operator changes nothing else. With 'between' 7 and 9, a switch to another operator
 * hides the upper field but leaves `value2` at 9, and it shows again when 'between' is chosen once
 * more. The Select can report null, and the `operator &&` check keeps that out of the criterion.
 */
const Compared = ({ c, set, unit }: ComparedProps) => (
  <Group gap={6} wrap="nowrap">
    <Select
      aria-label="Comparison"
      data={choicesOf(OPERATORS)}
      allowDeselect={false}
      w={150}
      value={c.operator}
      onChange={operator => operator && set({ operator })}
    />
    <NumberField
      aria-label="Value"
      w={90}
      value={c.value}
      onChange={value => set({ value: orNull(value) })}
    />
    {c.operator === 'between' && (
      <>
        <span>and</span>
        <NumberField
          aria-label="Upper value"
          w={90}
          value={c.value2}
          onChange={value => set({ value2: orNull(value) })}
        />
      </>
    )}
    <span>{unit}</span>
  </Group>
);

/**
 * `words` is the stored list and `onWords` receives its full replacement, parsed from the text.
 */
interface WordsProps {
  label: string;
  placeholder: string;
  words: readonly string[];
  onWords: (words: string[]) => void;
}

/** A list with commas between its words; it counts once somebody goes on. */
function Words({ label, placeholder, words, onWords }: WordsProps) {
  // Undefined means that nobody is typing, and the field shows the stored words. An empty string
  // is different: somebody has cleared the field. Keeping the raw text here matters because
  // parsing and joining at each key could take away a comma that was just typed.
  const [typed, setTyped] = useState<string>();
  return (
    <TextInput
      aria-label={label}
      placeholder={placeholder}
      flex={1}
      miw={220}
      value={typed ?? words.join(', ')}
      onChange={event => setTyped(event.currentTarget.value)}
      onBlur={() => {
        // Compared with undefined so that a cleared field is still reported, while merely passing
        // through the field reports nothing.
        if (typed !== undefined) onWords(typedList(typed));
        // Gives the field back to the stored list, so it now shows the words as they were parsed
        // and joined again.
        setTyped(undefined);
      }}
    />
  );
}

/**
 * Stands in the Select for a test that is not listed. It is never written to the criterion:
 * `choose` finds no lab test under it and clears the fields instead.
 */
const OTHER_TEST = 'other';
const TESTS = [
  ...LAB_TESTS.map(({ code, display }) => ({ value: code as string, label: `${display} (LOINC ${code})` })),
  { value: OTHER_TEST, label: 'Other test…' },
];
const SYSTEMS = [
  { value: 'icd10', label: 'ICD 10' },
  { value: 'icd11', label: 'ICD 11' },
  { value: 'snomed', label: 'SNOMED CT' },
];

/**
 * Hands on the new state as a plain boolean, so that callers can put it directly into a change.
 */
const Tick = ({
  label,
  checked,
  onTick,
}: {
  label: string;
  checked: boolean;
  onTick: (is: boolean) => void;
}) => <Checkbox label={label} checked={checked} onChange={event => onTick(event.currentTarget.checked)} />;

/**
 * The mapped type demands an entry for each CriterionType, so a new type without inputs doesn't
 * compile, and inside an entry `c` has just the fields of its own kind.
 */
const INPUTS: { [Type in CriterionType]: (props: InputsProps<Type>) => React.ReactNode } = {
  // Each bound is changed alone and may be null. A minimum of 18 with an empty maximum gives `min:
  // 18, max: null`, a range that is open above.
  age: ({ c, set }) => (
    <>
      <span>Age between</span>
      <NumberField
        aria-label="Minimum age"
        min={0}
        max={130}
        decimals={0}
        w={70}
        value={c.min}
        onChange={min => set({ min: orNull(min) })}
      />
      <span>and</span>
      <NumberField
        aria-label="Maximum age"
        min={0}
        max={130}
        decimals={0}
        w={70}
        value={c.max}
        onChange={max => set({ max: orNull(max) })}
      />
      <span>years (leave one empty for no limit)</span>
    </>
  ),
  // Ticking appends the value and unticking filters it out, both into a new array. The order is
  // thus that of the ticking: 'male' and then 'female' gives ['male', 'female'].
  sex: ({ c, set }) =>
    ['female', 'male', 'other'].map(sex => (
      <Tick
        key={sex}
        label={capital(sex)}
        checked={c.values.includes(sex)}
        onTick={is => set({ values: is ? [...c.values, sex] : c.values.filter(each => each !== sex) })}
      />
    )),
  // Codes have no id of their own, so changing and removing both go by position in the list.
  diagnosis: ({ c, set }) => {
    // Builds a new list in which the code at `at` alone is replaced. With three codes, `change(1,
    // { code: 'E11' })` keeps the objects at 0 and 2 and copies the middle one with its new code.
    const change = (at: number, changes: Partial<DiagnosisCode>) =>
      set({ codes: c.codes.map((code, index) => (index === at ? { ...code, ...changes } : code)) });
    // The button that removes a code is drawn from two codes on, so the last row can't be taken
    // away here. Each row reads its values from `c.codes`, so after a removal the rows below show
    // the codes that moved up.
    return (
      <div className="rs-codes">
        {c.codes.map((code, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: codes are known by their place alone
          <Group key={at} gap="xs" wrap="nowrap">
            <Select
              aria-label="Code system"
              data={SYSTEMS}
              allowDeselect={false}
              w={130}
              value={code.system}
              onChange={system => system && change(at, { system })}
            />
            <TextInput
              aria-label="Diagnosis code"
              placeholder="e.g. E11"
              maxLength={20}
              w={130}
              value={code.code}
              onChange={event => change(at, { code: event.currentTarget.value })}
            />
            <Tick
              label="All subcodes"
              checked={code.includeChildren}
              onTick={includeChildren => change(at, { includeChildren })}
            />
            {c.codes.length > 1 && (
              <CloseButton
                aria-label="Remove code"
                onClick={() => set({ codes: c.codes.filter((_, index) => index !== at) })}
              />
            )}
          </Group>
        ))}
        <Group gap="md">
          <Button variant="subtle" size="compact-sm" onClick={() => set({ codes: [...c.codes, newCode()] })}>
            + Another code
          </Button>
          <Tick
            label="Active on the problem list only"
            checked={c.activeOnly}
            onTick={activeOnly => set({ activeOnly })}
          />
          <Period c={c} set={set} />
        </Group>
      </div>
    );
  },
  lab: ({ c, set }) => {
    // Whether the test is a listed one is worked out from the code and stored nowhere. Typing a
    // listed LOINC code by hand therefore selects that test in the list and hides the two free
    // fields.
    const known = LAB_TESTS.find(({ code }) => code === c.code);
    // A listed test brings its own fields along, so code, name and unit change together. For
    // 'other' nothing is found and the three are emptied; otherwise the name and unit of the
    // former test would stay beside a new code. Comparison and period are not cleared.
    const choose = (value: string | null) => {
      const test = LAB_TESTS.find(({ code }) => code === value);
      set(test ? { ...test } : { code: '', display: '', unit: '' });
    };
    return (
      <>
        <Select
          aria-label="Lab test"
          data={TESTS}
          allowDeselect={false}
          w={260}
          value={known?.code ?? OTHER_TEST}
          onChange={choose}
        />
        {!known && (
          <>
            <TextInput
              aria-label="LOINC code"
              placeholder="LOINC code"
              maxLength={20}
              w={120}
              value={c.code}
              onChange={event => set({ code: event.currentTarget.value.trim() })}
            />
            <TextInput
              aria-label="Test name"
              placeholder="Test name"
              w={170}
              value={c.display}
              onChange={event => set({ display: event.currentTarget.value })}
            />
          </>
        )}
        <Compared c={c} set={set} unit={c.unit} />
        <Period c={c} set={set} />
      </>
    );
  },
  // Names and codes are two separate lists, and each is reported when its own field is left.
  medication: ({ c, set }) => (
    <>
      <Words
        label="Medicine names"
        placeholder="Medicine names, e.g. metformin"
        words={c.terms}
        onWords={terms => set({ terms })}
      />
      <Words
        label="Medication codes"
        placeholder="Codes (optional)"
        words={c.codes}
        onWords={codes => set({ codes })}
      />
      <Tick label="Currently prescribed" checked={c.activeOnly} onTick={activeOnly => set({ activeOnly })} />
      <Period c={c} set={set} />
    </>
  ),
  // The unit is looked up from the chosen sign at each render, whereas a lab criterion carries its
  // unit with it. For a field that `vitalSign` doesn't find, no unit is shown.
  vital: ({ c, set }) => (
    <>
      <Select
        aria-label="Vital sign"
        data={VITAL_SIGNS.map(({ value, label }) => ({ value: value as string, label }))}
        allowDeselect={false}
        w={220}
        value={c.field}
        onChange={field => field && set({ field })}
      />
      <Compared c={c} set={set} unit={vitalSign(c.field)?.unit} />
      <Period c={c} set={set} />
    </>
  ),
  pregnancy: ({ c, set }) => (
    <>
      <span>Pregnancy recorded</span>
      <Period c={c} set={set} />
    </>
  ),
  programme: ({ c, set }) => (
    <>
      <Words
        label="Programme codes"
        placeholder="Programme codes, e.g. NCD"
        words={c.programCodes}
        onWords={programCodes => set({ programCodes })}
      />
      <Tick label="Still enrolled" checked={c.activeOnly} onTick={activeOnly => set({ activeOnly })} />
    </>
  ),
  // A missing department is shown as '' so that the input stays controlled from its first render.
  // Clearing it later stores an empty string.
  encounter: ({ c, set }) => (
    <>
      <span>Visit to</span>
      <TextInput
        aria-label="Clinic or department"
        placeholder="Any clinic"
        w={220}
        value={c.department ?? ''}
        onChange={event => set({ department: event.currentTarget.value })}
      />
      <Period c={c} set={set} />
    </>
  ),
  // Compared with false because the field may be missing: undefined shows as ticked, and only an
  // explicit false, stored by unticking, shows as unticked.
  other_trial: ({ c, set }) => (
    <>
      <Tick
        label="Interventional trials only"
        checked={c.interventionalOnly !== false}
        onTick={interventionalOnly => set({ interventionalOnly })}
      />
      <Text size="sm" c="dimmed">
        Consented or enrolled in another Velto trial
      </Text>
    </>
  ),
  // This kind asks for free text in place of coded fields, so neither Compared nor Period applies.
  // The wrapper order puts the explanation below the input.
  manual: ({ c, set }) => (
    <TextInput
      aria-label="Question to confirm"
      placeholder="e.g. Able to attend monthly visits"
      description="Not in the record; the coordinator confirms it at screening."
      inputWrapperOrder={['input', 'description']}
      maxLength={300}
      w="100%"
      value={c.question}
      onChange={event => set({ question: event.currentTarget.value })}
    />
  ),
};

/** Adds a criterion of the chosen kind. */
export const AddCriterionMenu = ({
  label,
  onAdd,
}: {
  label: string;
  /**
   * Called with a fresh criterion, made at the click by `newCriterion`. Choosing the same kind
   * twice thus calls it twice, and where the criterion is placed is up to the caller.
   */
  onAdd: (criterion: Criterion) => void;
}) => (
  <Menu position="bottom-end">
    <Menu.Target>
      <Button variant="default" size="xs" leftSection={<IconPlus size={14} />}>
        {label}
      </Button>
    </Menu.Target>
    <Menu.Dropdown>
      {(Object.keys(CRITERION_TYPES) as CriterionType[]).map(type => (
        <Menu.Item key={type} onClick={() => onAdd(newCriterion(type) as Criterion)}>
          {CRITERION_TYPES[type]}
        </Menu.Item>
      ))}
    </Menu.Dropdown>
  </Menu>
);
