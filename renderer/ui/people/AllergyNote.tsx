import { ActionIcon, Button } from '@mantine/core';
import { IconAlertTriangle, IconCloudOff, IconPencil } from '@tabler/icons-react';
import { type AllergyState, allergiesInWords, allergyText, mayBeMissing } from '#core/clinical/allergyState';
import { formatDay } from '#core/kit/dates';
import './patient-bar.css';

interface AllergyNoteProps {
  state: AllergyState;
  /** Offered where they could not be loaded. */
  onRetry?: () => void;
  /** Opens the dialog in which they are written. */
  onEdit?: () => void;
}

/** What is known of a patient's allergies; the four states look and read differently. */
export function AllergyNote({ state, onRetry, onEdit }: AllergyNoteProps) {
  const old = 'oldness' in state ? state.oldness : undefined;
  const isUnsafe = state.kind === 'failed' || state.kind === 'notAsked';
  if (state.kind !== 'named')
    return (
      <section className="pt-allergies" data-kind={state.kind} aria-label="Allergies">
        {isUnsafe && <IconAlertTriangle size={16} aria-hidden="true" />}
        <span>
          <b>{allergiesInWords(state)}</b>
          {state.kind === 'none' && (state.by || state.at) && (
            <small>
              {' '}
              asked{state.by && ` by ${state.by}`}
              {state.at && `, ${formatDay(state.at, 'short')}`}
            </small>
          )}
        </span>
        {state.kind === 'failed' && onRetry && (
          <Button size="compact-xs" variant="white" color="warning" onClick={onRetry}>
            Try again
          </Button>
        )}
        {onEdit && (
          <Button size="compact-xs" variant="white" color={isUnsafe ? 'warning' : 'gray'} onClick={onEdit}>
            {isUnsafe ? 'Record allergies' : 'Change'}
          </Button>
        )}
        {/* Behind the buttons: it comes and goes with the line. */}
        {old && <small>{old}</small>}
      </section>
    );
  const isPartial = mayBeMissing(state);
  return (
    <section className="pt-allergies" data-kind="named" aria-label="Allergies">
      <h2>
        <IconAlertTriangle size={16} aria-hidden="true" />
        Allergies
        {onEdit && (
          <ActionIcon aria-label="Change allergies" size="sm" variant="subtle" color="red" onClick={onEdit}>
            <IconPencil size={14} />
          </ActionIcon>
        )}
      </h2>
      <ul>
        {state.allergies.map(each => (
          <li key={allergyText(each)} data-mild={each.isIntolerance || undefined}>
            <strong>{each.substance}</strong>
            {allergyText(each).slice(each.substance.length)}
          </li>
        ))}
        {(isPartial || old) && (
          <li className="pt-old">
            {isPartial && <IconCloudOff size={14} aria-hidden="true" />}
            {[isPartial && 'There may be more: not all could be loaded', old].filter(Boolean).join(' · ')}
          </li>
        )}
      </ul>
    </section>
  );
}
