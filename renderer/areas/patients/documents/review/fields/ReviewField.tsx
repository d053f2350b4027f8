/*
 * Shows one value next to what the paper and, for a registered patient, the record say about it.
 * The text that was read and the record's value go through displayOf, which settles what is shown,
 * where it came from and whether it is locked; FieldControl then draws the input. Edits leave as
 * writeField changes, and focus is reported through actions.enter with the page of the reading.
 */
import { UnstyledButton } from '@mantine/core';
import { memo } from 'react';
import type { ReadField, TemplateField } from '../../../services/documentReviewRecord';
import { displayOf, fieldKey } from '../../../services/reviewRules';
import { textOf } from '../../../services/templateRules';
import { writeField } from '../../drafts/draftRules';
import { Pictogram } from '../Pictogram';
import { FieldControl } from './FieldControl';
import type { ReviewActions } from './reviewActions';

/**
 * The limit itself counts as sure: 0.75 gives no mark, 0.74 gives "74% sure". The figure is
 * rounded after the comparison, so 0.746 is marked and reads "75% sure".
 */
const UNSURE_BELOW = 0.75;
/**
 * The keys are the origins that displayOf gives back.
 */
const ORIGINS = { record: 'From the record', document: 'From the document', empty: 'Not given' };

interface ReviewFieldProps {
  instanceId: string;
  field: TemplateField;
  /**
   * Missing when the template asks for a value that was not found on the paper.
   */
  read?: ReadField;
  /** Set for the details of a patient who is registered, with what their record says. */
  besideRecord?: { onRecord?: unknown };
  problem?: string;
  locked: boolean;
  actions: ReviewActions;
}

/** One value to check against the paper. */
export const ReviewField = memo(function ReviewField(props: ReviewFieldProps) {
  const { instanceId, field, read, besideRecord, problem, locked, actions } = props;
  const { code, label } = field;
  // Names this field for the focus handler and the snippet button. Focus events bubble in React,
  // so the handler on the outer element hears either box of a date and time pair.
  const place = { instanceId, code };
  // Ties the label to the input; with "-notes" added it also ties the notes to the input through
  // aria-describedby.
  const id = `rv-${fieldKey(place)}`;
  const written = textOf(read);
  // Stays undefined for fields that have no record beside them; these show the written text as it
  // is, without an origin.
  const display = besideRecord && displayOf(field, besideRecord.onRecord, written);
  // A reading without a confidence counts as fully sure, so no mark appears for it.
  const { confidence = 1, snippet, page } = read ?? {};
  // A value that the record has settled is read-only even in an open draft, and neither the doubt
  // about the reading nor the snippet is shown for it.
  const isSettled = display?.locked ?? false;
  const notes = `${id}-notes`;
  const isWide = field.type === 'longtext';

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notices which of its inputs has the focus
    <div
      className="rv-field"
      data-wide={isWide || undefined}
      data-problem={problem ? true : undefined}
      data-settled={isSettled || undefined}
      data-place={fieldKey(place)}
      onFocus={() => actions.enter(place, page)}
    >
      <div className="rv-field-head">
        <label htmlFor={id}>
          {label}
          {field.required && ' *'}
        </label>
        {confidence < UNSURE_BELOW && !isSettled && (
          <span className="rv-unsure">{Math.round(confidence * 100)}% sure</span>
        )}
        {display && (
          <span className="rv-origin">
            {isSettled && <Pictogram of="🔒" />} {ORIGINS[display.origin]}
          </span>
        )}
      </div>
      <FieldControl
        id={id}
        field={field}
        value={display?.value ?? written}
        readOnly={locked || isSettled}
        hasProblem={problem !== undefined}
        describedBy={notes}
        onWrite={value => actions.change(writeField(instanceId, code, value))}
      />
      <div id={notes} className="rv-field-notes">
        {display?.recordValue && (
          <span>
            <Pictogram of="🔒" /> In the system: {display.recordValue}
          </span>
        )}
        {display?.flag && <span className="rv-flag">⚠ {display.flag}</span>}
        {problem && <span className="rv-problem">{problem}</span>}
        {snippet && !isSettled && (
          <UnstyledButton
            className="rv-snippet"
            tabIndex={-1}
            title={snippet}
            onClick={() => actions.enter(place, page)}
          >
            On paper{page ? ` (page ${page})` : ''}: “{snippet}”
          </UnstyledButton>
        )}
      </div>
    </div>
  );
});
