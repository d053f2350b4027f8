/*
 * Shows the chart actions of a nurse as a list of checkboxes with an explanation behind each. The
 * parent owns the value: it comes in raw, is normalized for display, and goes back through
 * onChange as a whole new list when an option is pressed. The picker itself remembers only which
 * explanation is open. Options and errors appear only in the state 'ready', so a list that is
 * still loading or could not be read cannot be changed.
 */
import { ActionIcon, Text } from '@mantine/core';
import { IconCheck, IconInfoCircle } from '@tabler/icons-react';
import { type KeyboardEvent, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import {
  ALWAYS_ON_CHART_ACTION,
  NURSE_CHART_ACTIONS,
  NURSE_CHART_ACTIONS_REASSURANCE,
  type NurseChartAction,
  normalizeNurseChartActions,
  toggleNurseChartAction,
  validateNurseChartActions,
} from '../services/nurseChartActions';
import './chart-actions.css';

export interface NurseChartActionsPickerProps {
  /**
   * May lack the action that is always on. The normalized list is what gets drawn, but the parent
   * receives it only after a toggle, not on opening.
   */
  value: readonly string[];
  onChange: (value: string[]) => void;
  /** Nobody has chosen for her yet. */
  isDefault?: boolean;
  /**
   * Taken as 'ready' when left out, so a parent that loads the value has to pass its state.
   */
  state?: 'loading' | 'failed' | 'ready';
  disabled?: boolean;
  /**
   * Validation problems are listed only when this is set, and they are those of the normalized
   * list, not of the raw value.
   */
  showErrors?: boolean;
}

const ALWAYS_ON_REASON =
  'This one cannot be turned off. A nurse who has no way of telling a doctor she is worried is a risk to a patient, not a tidier set of permissions.';

/** Which buttons a nurse has at the top of a patient's page. */
export function NurseChartActionsPicker(props: NurseChartActionsPickerProps) {
  const { value, onChange, isDefault = false, state = 'ready', disabled = false, showErrors = false } = props;
  // One action's value or none, so opening a second explanation closes the first and pressing the
  // same sign again closes it.
  const [explained, setExplained] = useState<string>();
  const chosen = normalizeNurseChartActions(value);
  const toggle = (action: string) => {
    // This guard is what stops a disabled picker: the options are divs, and aria-disabled only
    // announces the state without blocking a click.
    if (!disabled) onChange(toggleNurseChartAction(chosen, action));
  };
  return (
    <section className="nca">
      <h3>What should this nurse be able to do?</h3>
      {state === 'loading' && <Text size="sm">Checking what she can do today…</Text>}
      {state === 'failed' && (
        <Text size="sm" role="alert">
          Her current actions could not be read, so they are not shown rather than guessed at. Nothing here
          has changed. Reopen this form to try again.
        </Text>
      )}
      {state === 'ready' && (
        <>
          <Text size="sm" c="gray.7">
            These are the buttons at the top of her patient screen. Press the{' '}
            <IconInfoCircle size={16} className="nca-sign" aria-label="information sign" role="img" /> beside
            one to see what it does.
          </Text>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would take its options' names into its own */}
          <div role="group" aria-label="Actions on a patient's chart">
            {NURSE_CHART_ACTIONS.map(action => (
              <Option
                key={action.value}
                action={action}
                isOn={chosen.includes(action.value)}
                isExplained={explained === action.value}
                disabled={disabled}
                onToggle={() => toggle(action.value)}
                onExplain={() => setExplained(before => (before === action.value ? undefined : action.value))}
              />
            ))}
          </div>
          <Text size="sm" c="gray.7">
            {NURSE_CHART_ACTIONS_REASSURANCE}
          </Text>
          {isDefault && (
            <Text size="sm">
              Nobody has chosen for her yet, so these are the starting points. Saving this form records them.
            </Text>
          )}
          {showErrors &&
            validateNurseChartActions(chosen).map(problem => (
              <Text key={problem} size="sm" c="critical.7" role="alert">
                {problem}
              </Text>
            ))}
        </>
      )}
    </section>
  );
}

/**
 * The parent decides about isOn and isExplained; the option only draws them and reports presses.
 */
interface OptionProps {
  action: NurseChartAction;
  isOn: boolean;
  isExplained: boolean;
  disabled: boolean;
  onToggle: () => void;
  onExplain: () => void;
}

function Option({ action, isOn, isExplained, disabled, onToggle, onExplain }: OptionProps) {
  const { value, title, blurb, what, caution, recommended } = action;
  // Affects only the tag, the aria state and the added reason. A press still calls onToggle, so it
  // is toggleNurseChartAction that has to keep this action in the list. The option also stays
  // reachable by keyboard, so its name and state can be read out.
  const isFixed = value === ALWAYS_ON_CHART_ACTION;
  // A div with the role of a checkbox gets no keyboard behaviour from the browser, so Enter and
  // Space are handled here.
  const onKey = (event: KeyboardEvent) => {
    // Keys that come from an element inside the option are left alone.
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    // Without this, Space would also scroll the page.
    event.preventDefault();
    onToggle();
  };
  // When off, data-on is undefined so that the attribute is missing; React would write false out
  // as the text "false", and a selector for the bare attribute would still match.
  return (
    <div className="nca-option" data-on={isOn || undefined}>
      {/* biome-ignore lint/a11y/useSemanticElements: its mark cannot be a native box, since one of them is fixed */}
      <div
        role="checkbox"
        aria-checked={isOn}
        aria-label={title}
        aria-disabled={disabled || isFixed}
        tabIndex={disabled ? -1 : 0}
        className="nca-choice"
        onClick={onToggle}
        onKeyDown={onKey}
      >
        <span className="nca-mark">{isOn && <IconCheck size={14} aria-hidden />}</span>
        <span>
          <b>{title}</b> {recommended && <Tag color="info">recommended</Tag>}
          {isFixed && <Tag color="neutral">always</Tag>}
          <small>{blurb}</small>
        </span>
      </div>
      <ActionIcon
        aria-label={`What does ${title} do?`}
        aria-expanded={isExplained}
        onClick={onExplain}
        disabled={disabled}
      >
        <IconInfoCircle size={18} aria-hidden />
      </ActionIcon>
      {isExplained && (
        <div className="nca-what">
          <p>{what}</p>
          {caution && <p>{caution}</p>}
          {isFixed && <p>{ALWAYS_ON_REASON}</p>}
        </div>
      )}
    </div>
  );
}
