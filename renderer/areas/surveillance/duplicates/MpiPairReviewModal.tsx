/*
 * Shows both records of a pair side by side and takes the decision about them. Choosing an option
 * sets the action, the form collects notes and the days to count again, and the confirm button
 * runs submit. That checks the days, saves the decision and then, if asked, has the figures
 * counted again. On success the page is told before the dialog closes; on failure the dialog shows
 * the error, and a conflict also tells the page that its data is old.
 */
import { Button, Checkbox, Group, Textarea } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { Toast } from '#ui/feedback/Toast';
import { DaysBetween } from '#ui/inputs/DaysBetween';
import { decidePair } from '../services/decidePair';
import type { PatientIdentityPair } from '../services/patientIdentityPair';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import { Decisions } from './Decisions';
import { MpiConfidenceBadge, MpiStatusBadge } from './mpiBadges';
import { matchedFieldLabel, sideName } from './mpiRules';
import { PairComparison } from './PairComparison';
import './duplicates.css';

/**
 * Each value goes to decidePair both as the action and as the resolution.
 */
export type MpiAction = 'accept' | 'reject' | 'defer';

/**
 * The const assertion keeps the values as literals, so Decisions hands back an MpiAction and not
 * just any string.
 */
const CHOICES = [
  { value: 'accept', label: 'Accept Match', hint: 'Merge into one patient record' },
  { value: 'reject', label: 'Reject Match', hint: 'Keep as separate patients' },
  { value: 'defer', label: 'Defer', hint: 'Skip — review later' },
] as const;

/**
 * The form at the start, whose type also bounds what change accepts. An empty from or to means
 * that no day has been entered.
 */
const NOTHING = { notes: '', reprocess: false, from: '', to: '' };

interface MpiPairReviewModalProps {
  item: PatientIdentityPair;
  onClose: () => void;
  /**
   * Called after the decision is saved, even when counting the figures again has failed.
   */
  onResolved: (pairId: string, action: MpiAction) => void;
  /** Somebody else was faster: what the page shows of this pair is old. */
  onDecidedElsewhere?: () => void;
}

/** Two records that may be one patient, and the decision about them. */
export function MpiPairReviewModal(props: MpiPairReviewModalProps) {
  const { item, onClose, onResolved, onDecidedElsewhere } = props;
  // Undefined until somebody chooses, which keeps the confirm button disabled.
  const [action, setAction] = useState<MpiAction>();
  const [form, setForm] = useState(NOTHING);
  const change = (changes: Partial<typeof NOTHING>) => setForm({ ...form, ...changes });
  // The tick stays in the form when the choice moves to 'defer', though its checkbox disappears.
  // This keeps a hidden tick from starting a recount; going back to accept or reject brings it
  // into force again.
  const reprocesses = action !== 'defer' && form.reprocess;

  const submit = useAction(
    async (chosen: MpiAction) => {
      // Before the decision, which stands from then on.
      if (reprocesses && !(form.from && form.to))
        throw new Error('Enter the first and the last day to be counted again, or untick that.');
      // The days are compared as texts, which is right for the form year-month-day: '2025-03-05'
      // sorts before '2025-03-10'. One and the same day for both passes.
      if (reprocesses && form.from > form.to) throw new Error('The first day lies after the last one.');
      // Notes of blanks alone are sent as undefined, like no notes.
      const notes = form.notes.trim() || undefined;
      // Awaited before the recount, so a decision that fails starts no recount and ends in
      // onFailed.
      await decidePair(item, { action: chosen, notes, resolution: chosen });
      if (!reprocesses) return;
      // The decision stands whatever becomes of the figures; they can be asked for anew in the audit.
      const days = { startDate: form.from, endDate: form.to };
      // The failure is caught here so that the action still counts as done and onDone runs. Passed
      // on, it would show a saved decision as failed and invite the user to submit it again.
      await surveillanceApiClient.reprocessLateSync(days).catch(() => {
        Toast.warning('The decision is saved, but the figures were not counted again.', 8000);
      });
    },
    {
      done: false,
      failed: 'Failed to submit resolution. Try again.',
      // The page hears of the decision first, because onClose takes the dialog off the page.
      onDone: () => {
        if (action) onResolved(item._id, action);
        onClose();
      },
      // 409 is the HTTP status for a conflict. Other failures leave the page's data as it is, and
      // neither case calls onClose, so the notes are kept.
      onFailed: error => statusOf(error) === 409 && onDecidedElsewhere?.(),
    },
  );

  const [a, b] = [sideName(item.patientA), sideName(item.patientB)];
  // The text for the foot of the dialog, so the effect of a choice can be read before it is
  // confirmed. The Record type asks for one per action.
  const outcome: Record<MpiAction, ReactNode> = {
    accept: (
      <>
        <b>{a}</b> and <b>{b}</b> become one patient. Nothing here undoes it.
      </>
    ),
    reject: 'They stay two patients, and both count.',
    defer: 'The pair stays out of the figures until somebody decides.',
  };
  // Without this right the choices, the notes and the confirm button are all left out. The action
  // then stays undefined, so the recount checkbox does not appear either.
  const mayDecide = maySurveillance('decide');
  return (
    <Dialog
      title="Patient Identity Review"
      sub="Review potential duplicate — resolve before this pair enters aggregates"
      size={840}
      onClose={onClose}
      busy={submit.busy}
      unsaved={form.notes.trim() !== ''}
      foot={leave => (
        <div className="sd-foot">
          <span>{action ? outcome[action] : mayDecide ? 'Choose one of the three.' : LOOKS_ONLY}</span>
          <Button variant="default" disabled={submit.busy} onClick={leave}>
            Cancel
          </Button>
          {mayDecide && (
            <Button
              color={action === 'accept' ? 'red' : undefined}
              disabled={!action || submit.busy}
              onClick={() => action && submit.run(action)}
            >
              {submit.busy ? 'Submitting…' : 'Confirm Resolution'}
            </Button>
          )}
        </div>
      )}
    >
      <div className="sd-head">
        <MpiConfidenceBadge score={item.score} />
        <MpiStatusBadge status={item.status} />
        {item.matchedFields.length > 0 && (
          <span>
            Matched on:{' '}
            {item.matchedFields.map(name => (
              <Tag key={name}>{matchedFieldLabel(name)}</Tag>
            ))}
          </span>
        )}
      </div>
      <PairComparison pair={item} />
      {mayDecide && (
        <>
          <Decisions label="Resolution" options={CHOICES} value={action} onChange={setAction} />
          <Textarea
            aria-label="Notes"
            // Not the first decision: a key pressed in passing would choose the merge.
            data-autofocus
            rows={2}
            placeholder="Notes (optional) — reason for decision, supporting evidence…"
            value={form.notes}
            onChange={event => change({ notes: event.currentTarget.value })}
          />
        </>
      )}
      {(action === 'accept' || action === 'reject') && (
        <Group gap="md" mt="sm" mih={36}>
          <Checkbox
            label="Trigger aggregate reprocessing after resolution"
            checked={form.reprocess}
            onChange={event => change({ reprocess: event.currentTarget.checked })}
          />
          {form.reprocess && (
            <>
              <DaysBetween from={form.from} to={form.to} onChange={change} />
            </>
          )}
        </Group>
      )}
      <ActionError of={submit} mt="sm" mb={0} />
    </Dialog>
  );
}

/**
 * Can stand below the component that uses it, since it is read at rendering, when the module has
 * already run to its end.
 */
const LOOKS_ONLY = 'Your account looks at pairs; analysts and administrators decide about them.';
