/*
 * Lets the user choose which patients a nurse may see, by level, with further settings under each
 * level that is ticked. The parent owns the scope; the picker fills its gaps, and each change
 * sends the whole filled scope back through onChange. Next to that, usePreviews asks the server
 * how many patients each level would show and keeps the answers by level. A change of user,
 * facility, department or wards ends the running round of questions and starts a new one.
 */
import { Checkbox, Chip, Group, Text, Textarea } from '@mantine/core';
import { useEffect, useState } from 'react';
import { counted } from '#core/display/counts';
import { isOfflineError } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { DateInput } from '#ui/inputs/DateInput';
import {
  NURSE_SCOPE_LEVELS,
  NURSE_SCOPE_OPTIONS,
  NURSE_SCOPE_REASSURANCE,
  type NurseScope,
  type NurseScopeLevel,
  normalizeNurseScopeLevels,
  nurseScopePreviewText,
  oneYearFromToday,
  toggleNurseScopeLevel,
  validateNurseScope,
} from '../services/nurseScopeRules';
import { nurseScopeService } from '../services/nurseScopeService';
import './scope-picker.css';

/**
 * The id can come under either name, so the chips read it through idOf.
 */
interface FacilityWard {
  id?: string;
  _id?: string;
  name: string;
}

export interface NurseScopePickerProps {
  value: NurseScope;
  /**
   * Gets the complete scope, not only the field that changed.
   */
  onChange: (scope: NurseScope) => void;
  /** None while she is being created. */
  userId: string | null;
  facilityId?: string;
  /** Undefined while they are not known. */
  wards: readonly FacilityWard[] | undefined;
  /**
   * Matters only while wards is undefined: it tells a failed load from one that is still running.
   */
  areWardsMissing?: boolean;
  /** Her home department. */
  departmentId?: string;
  /**
   * Left out, it counts as 0, which reads as a nurse without departments and goes into the
   * validation as such.
   */
  departmentCount?: number;
  disabled?: boolean;
  showErrors?: boolean;
}

interface Preview {
  state: 'loading' | 'ready' | 'failed';
  count?: number;
  /**
   * Why there is no number to show. It can come along with the state 'ready'.
   */
  unavailable?: string;
}
/**
 * Empty on the first render, before the effect has run; sentenceOf treats a missing level as
 * loading.
 */
type Previews = Partial<Record<NurseScopeLevel, Preview>>;

/**
 * Each change restarts the wait. Three wards ticked 200 ms apart lead to one round of questions,
 * 350 ms after the last tick.
 */
const SETTLED_MS = 350;

/** How many patients each level would show her now, one question after the other. */
function usePreviews(
  userId: string | null,
  facilityId: string | undefined,
  departmentId: string | undefined,
  wardIds: string,
): Previews {
  const [previews, setPreviews] = useState<Previews>({});
  useEffect(() => {
    const pass = new AbortController();
    const note = (level: NurseScopeLevel, preview: Preview) => {
      // An answer that arrives after its round was ended is dropped, or it would overwrite the
      // newer one. The update builds on the state before it because several levels are noted in a
      // row.
      if (!pass.signal.aborted) setPreviews(before => ({ ...before, [level]: preview }));
    };
    // Set before the wait, so that no count of the earlier settings stands beside the new ones.
    for (const level of NURSE_SCOPE_LEVELS) note(level, { state: 'loading' });
    const timer = setTimeout(async () => {
      for (const level of NURSE_SCOPE_LEVELS) {
        if (pass.signal.aborted) return;
        // Wards go along only for the level 'ward'. With none chosen the string is empty, and
        // spreading it adds no key.
        const of = { facilityId, departmentId, ...(level === 'ward' && wardIds && { wardIds }) };
        try {
          const { patients, unavailable } = await nurseScopeService.preview(userId, level, of, pass.signal);
          note(level, { state: 'ready', count: patients, unavailable });
        } catch (error) {
          note(level, { state: 'failed' });
          // Other errors spoil only their own level and the loop goes on. If ending the round
          // makes the request fail, that lands here too: note is silent by then, and the next turn
          // returns.
          if (!isOfflineError(error)) continue;
          // Without a line each of the others would wait as long.
          for (const other of NURSE_SCOPE_LEVELS) note(other, { state: 'failed' });
          return;
        }
      }
    }, SETTLED_MS);
    // Clearing the timer stops a round that has not begun; one already under way needs the abort.
    return () => {
      clearTimeout(timer);
      pass.abort();
    };
  }, [userId, facilityId, departmentId, wardIds]);
  return previews;
}

/** "What patients should this nurse see?" */
export function NurseScopePicker(props: NurseScopePickerProps) {
  const { value, onChange, userId, facilityId, wards, areWardsMissing, departmentId } = props;
  const { departmentCount = 0, disabled = false, showErrors = false } = props;
  const known = normalizeNurseScopeLevels(value);
  // A scope without a known level is shown as 'assigned', so at least one level is ticked.
  const levels: NurseScopeLevel[] = known.length > 0 ? known : ['assigned'];
  // Reason and expiry are defaults that the value overrides, whereas wardIds and levels stand
  // after the spread and replace what the value had.
  const scope = { reason: '', expiresAt: '', ...value, wardIds: value.wardIds ?? [], levels };
  // The wards are joined to a string because effects compare by identity. The fallback to an empty
  // array is new on each render, so passing it on would restart the effect after each state
  // change, without end.
  const previews = usePreviews(userId, facilityId, departmentId, scope.wardIds.join(','));

  const toggle = (level: NurseScopeLevel) => {
    const next = toggleNurseScopeLevel(scope, level);
    // With 'facility' among the new levels and no date set, it becomes a year from today; a date
    // already there is kept. Unticking the level clears neither date nor reason.
    const expiresAt = next.includes('facility') && !scope.expiresAt ? oneYearFromToday() : scope.expiresAt;
    onChange({ ...scope, levels: next, expiresAt });
  };
  // A reason from the server goes first. Only without one does the level 'ward' with no ward
  // chosen count as 'no-wards'.
  const sentenceOf = (level: NurseScopeLevel) => {
    const { state, count, unavailable } = previews[level] ?? { state: 'loading' };
    return nurseScopePreviewText(count, {
      loading: state === 'loading',
      failed: state === 'failed',
      unavailable: unavailable ?? (level === 'ward' && scope.wardIds.length === 0 ? 'no-wards' : undefined),
      fresh: !userId,
    });
  };
  // Drawn only under a ticked level. Wards that are not known are told apart from an empty list,
  // since only the latter means that one has to be added.
  const details: Partial<Record<NurseScopeLevel, React.ReactNode>> = {
    ward: !wards ? (
      <Text size="sm">{areWardsMissing ? 'The wards could not be loaded.' : 'The wards are loading…'}</Text>
    ) : wards.length > 0 ? (
      <Chip.Group multiple value={scope.wardIds} onChange={wardIds => onChange({ ...scope, wardIds })}>
        <Group gap={6} role="group" aria-label="Wards">
          {wards.map(ward => (
            <Chip key={idOf(ward)} size="xs" value={idOf(ward)} disabled={disabled}>
              {ward.name}
            </Chip>
          ))}
        </Group>
      </Chip.Group>
    ) : (
      <Text size="sm">This facility has no wards yet. Add one under Beds & Wards first.</Text>
    ),
    department: (
      <Text size="sm">
        {departmentCount > 0
          ? `She is a member of ${counted(departmentCount, 'department')}. Change that from the Departments screen.`
          : 'She is not a member of any department yet. Add her to one from the Departments screen first.'}
      </Text>
    ),
    facility: (
      <Group align="flex-start" gap="sm">
        <Textarea
          flex={1}
          autosize
          label="Why does she need this?"
          placeholder="e.g. night supervisor covering the whole hospital"
          disabled={disabled}
          value={asText(scope.reason)}
          onChange={event => onChange({ ...scope, reason: event.currentTarget.value })}
        />
        <DateInput
          label="Until"
          max=""
          disabled={disabled}
          value={asText(scope.expiresAt)}
          onChange={event => onChange({ ...scope, expiresAt: event.target.value })}
        />
      </Group>
    ),
  };
  return (
    <section className="nsp">
      <h3>What patients should this nurse see?</h3>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would take its options' names into its own */}
      <div role="group" aria-label="Patient visibility">
        {NURSE_SCOPE_OPTIONS.map(option => {
          const level = option.value;
          // Unticking hides the details but leaves their values in the scope, so chosen wards are
          // back when the level is ticked again.
          const isOn = levels.includes(level);
          return (
            <div key={level} className="nsp-option" data-on={isOn || undefined}>
              <Checkbox
                checked={isOn}
                disabled={disabled}
                onChange={() => toggle(level)}
                label={
                  <>
                    <b>{option.title}</b> {option.recommended && <Tag color="info">recommended</Tag>}
                    {level === 'assigned' && <Tag color="neutral">always</Tag>}
                  </>
                }
                description={[option.blurb, sentenceOf(level)].filter(Boolean).join(' ')}
              />
              {isOn && details[level] && <div className="nsp-more">{details[level]}</div>}
            </div>
          );
        })}
      </div>
      <Text size="sm" c="gray.7">
        {NURSE_SCOPE_REASSURANCE}
      </Text>
      {showErrors &&
        validateNurseScope(scope, { departmentCount }).map(problem => (
          <Text key={problem} size="sm" c="critical.7" role="alert">
            {problem}
          </Text>
        ))}
    </section>
  );
}
