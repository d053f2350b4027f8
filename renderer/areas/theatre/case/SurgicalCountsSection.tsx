/*
 * Lists the surgical counts of an operation, warns while one of them is open and takes new ones.
 * SurgicalCountsSection receives the loaded counts from its parent and has them judged together,
 * for the warning and again for the table. CountForm gets the same list, because a new count is
 * compared with the earlier ones while it is typed and also when its body is built. The parent's
 * state must therefore be kept up to date, as nothing here loads the counts.
 */
import { Alert, Checkbox, SimpleGrid, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { facilityClock } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import type { LoadedState } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { InlineForm } from '#ui/record/InlineForm';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { type JudgedCount, judgedCounts, MISCOUNTED } from '../services/surgicalCounts';
import type { SurgicalCount } from '../services/theatreRecords';
import { latestCounts } from '../shared/caseRules';
import { COUNT_PHASES, COUNT_TYPES } from '../vocabulary';
import { CasePart } from './CasePart';
import { checkCount, countBody, fewerThanBefore, gapOf, lastCountText, NO_COUNT } from './countRules';

/**
 * Shows the outcome while the numbers are being typed, before anything is sent. The checkbox for a
 * miscount appears when the count falls short of an earlier one, and the field for notes when
 * there is a gap or that box is ticked.
 */
function CountForm({
  counts,
  isBlind,
  bookingId,
  onClose,
}: {
  counts: readonly SurgicalCount[];
  /** The earlier counts are not known here: something may be missing by them. */
  isBlind: boolean;
  bookingId: string;
  onClose: () => void;
}) {
  const draft = useDraft({
    first: NO_COUNT,
    check: checkCount,
    // The earlier counts go into the body as well as the form, so the list passed in affects what
    // is recorded and not just what is shown.
    save: form => operatingTheatresService.recordCount(bookingId, countBody(counts, form)),
    done: 'Count recorded',
    failed: 'Failed to record count',
    onDone: onClose,
  });
  const form = draft.values;
  const zone = useRosterZone();
  // Depends on what is chosen in the form so far and may be missing. When "differs" is set, the
  // line turns red and says how the numbers typed depart from that count.
  const last = lastCountText(counts, form, zone);
  // "Added" may stay blank. An empty field is '' and not 0, so Initial 10 with Final 0 is judged,
  // while Initial 10 with an empty Final shows no status yet.
  const isWhole = form.initialCount !== '' && form.finalCount !== '';
  const gap = isWhole ? gapOf(counts, form) : '';
  // Matching numbers say less when the earlier counts are not known, so the wording then limits
  // itself to the numbers typed.
  const fits = isBlind ? 'These numbers match. The earlier counts are not known here' : 'Counts match';
  const error = (name: 'phase' | 'countType') => draft.field(name).error as string | undefined;
  return (
    <InlineForm draft={draft} submit="Record" onClose={onClose}>
      <Text component="h3" size="sm" fw={600} mb="xs">
        Record Count
      </Text>
      <SegmentChoice
        label="Phase"
        options={COUNT_PHASES.options}
        value={form.phase}
        onChange={phase => draft.change({ phase })}
        error={error('phase')}
      />
      <SegmentChoice
        label="Type"
        options={COUNT_TYPES.options}
        value={form.countType}
        onChange={countType => draft.change({ countType })}
        error={error('countType')}
      />
      <SimpleGrid cols={3} spacing="xs" my="sm">
        <NumberField label="Initial" min={0} decimals={0} {...draft.field('initialCount')} />
        <NumberField label="Added" min={0} decimals={0} {...draft.field('addedCount')} />
        <NumberField label="Final" min={0} decimals={0} {...draft.field('finalCount')} />
      </SimpleGrid>
      {last && (
        <Text size="sm" mt={4} c={last.differs ? 'red.7' : 'dimmed'} fw={last.differs ? 600 : undefined}>
          {last.text}
          {last.differs && `: “Initial” and “Added” are ${last.differs}`}
        </Text>
      )}
      {isWhole && (
        <Text size="sm" my="sm" role="status" fw={600} c={gap ? 'red.7' : 'teal.8'}>
          Status: {gap ? `Discrepancy detected: ${gap}` : fits}
        </Text>
      )}
      {isWhole && fewerThanBefore(counts, form) > 0 && (
        <Checkbox
          label={MISCOUNTED}
          checked={form.wasMiscounted}
          onChange={event => draft.change({ wasMiscounted: event.currentTarget.checked })}
          mb="sm"
        />
      )}
      {(gap || form.wasMiscounted) && (
        <Textarea
          label="Discrepancy Notes"
          placeholder="Explain the discrepancy..."
          rows={2}
          mb="sm"
          {...draft.field('discrepancy')}
        />
      )}
    </InlineForm>
  );
}

/**
 * Open if judging found a gap or if the entry itself was recorded as incorrect. An entry that says
 * nothing on isCorrect is not open for that reason alone.
 */
const isOpen = ({ count, gap }: JudgedCount) => gap !== '' || count.isCorrect === false;

interface SurgicalCountsSectionProps {
  bookingId: string;
  canManage: boolean;
  counts: LoadedState<SurgicalCount[]>;
}

/** Swabs, instruments, needles and sharps: each count is an entry of its own, and none is ever changed. */
export function SurgicalCountsSection({ bookingId, canManage, counts }: SurgicalCountsSectionProps) {
  const [adding, setAdding] = useState(false);
  // Not loaded and loaded but empty both give an empty list here. The form is told the difference
  // through isBlind, which looks at counts.data itself.
  const known = counts.data ?? [];
  // A single open entry anywhere in the list raises the warning, even where the newest count of
  // that type fits. The line "Newest" stands beside it for that reason, giving the latest state
  // for each type. In the table a missing "Added" is shown as 0, but a missing "Initial" or
  // "Final" as a dash, since no number was given for it.
  const judged = judgedCounts(known);
  const zone = useRosterZone();
  return (
    <CasePart
      title="Surgical Counts"
      from={counts}
      failed="The surgical counts could not be loaded."
      empty="No surgical counts recorded yet."
      add={canManage && '+ Record Count'}
      onAdd={() => setAdding(true)}
      note={
        judged.some(isOpen) && (
          <Alert color="red" mb="sm" role="alert">
            <b>⚠ Count discrepancy detected — review surgical counts before proceeding</b>
            <p className="tbd-newest">
              Newest:{' '}
              {latestCounts(known)
                .map(({ count, gap }) => `${COUNT_TYPES.label(count.countType)} ${gap || 'fits'}`)
                .join(' · ')}
            </p>
          </Alert>
        )
      }
      form={
        adding && (
          <CountForm
            counts={known}
            isBlind={!counts.data}
            bookingId={bookingId}
            onClose={() => setAdding(false)}
          />
        )
      }
    >
      {rows => (
        <table className="tbd-counts">
          <thead>
            <tr>
              <th>Type</th>
              <th>Initial + Added</th>
              <th>Final</th>
              <th>Correct?</th>
            </tr>
          </thead>
          <tbody>
            {judgedCounts(rows)
              .reverse()
              .map(({ count, gap }) => (
                <tr key={count._id} data-missing={gap ? true : undefined}>
                  <th scope="row">
                    {COUNT_TYPES.label(count.countType)}
                    <small>
                      {COUNT_PHASES.label(count.phase)} · {facilityClock(count.recordedAt, zone)}
                    </small>
                    {count.discrepancy && <small>{count.discrepancy}</small>}
                    <SyncPendingBadge item={count} />
                  </th>
                  <td>
                    {count.initialCount ?? '—'} + {count.addedCount ?? 0}
                  </td>
                  <td>{count.finalCount ?? '—'}</td>
                  <td>{gap ? <Tag color="critical">{gap}</Tag> : 'Yes'}</td>
                </tr>
              ))}
          </tbody>
        </table>
      )}
    </CasePart>
  );
}
