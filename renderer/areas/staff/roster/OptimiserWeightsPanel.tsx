/*
 * Lets somebody set how strongly the automatic fill favours each goal, and try the fill on a
 * period without keeping the result. Saved weights are loaded from the service, while slider moves
 * sit in a separate set of edits laid over them. Saving writes just the weights that differ, asks
 * for a reload and clears the preview, which was made with the earlier weights.
 */
import { Button, Group, Slider, Text } from '@mantine/core';
import { useState } from 'react';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { type OptimiserPreview, type OptimiserWeights, rosterService } from '../services/rosterService';
import { OPTIMISER_WEIGHTS, RULE_CODES } from '../vocabulary';
import { NoticeBar } from './NoticeBar';
import { countOf, type Notice, shortDay } from './rosterRules';

/**
 * Caps how many gaps are spelled out, to keep the notice readable.
 */
const MOST_GAPS = 6;

/**
 * Turns the result of a dry run into a notice: the headline has the numbers, and the detail has
 * one line per point, joined by line breaks.
 */
function previewNotice({ placed, slotsConsidered, truncated, gaps }: OptimiserPreview): Notice {
  // One line per gap with its day and reason. The rule labels are added only if something blocked
  // the slot, since an empty list joins to an empty string.
  const lines = gaps.slice(0, MOST_GAPS).map(({ shiftDate, reason, blockedBy }) => {
    const blocked = blockedBy.map(code => RULE_CODES.label(code).toLowerCase()).join(', ');
    return `${shortDay(shiftDate)}: ${reason}${blocked && ` Blocked: ${blocked}`}`;
  });
  // With 9 gaps, 6 are listed and this adds "…and 3 more"; with exactly 6 it adds nothing.
  const more = gaps.length > MOST_GAPS ? [`…and ${gaps.length - MOST_GAPS} more`] : [];
  const rest = gaps.length
    ? [`${countOf(gaps.length)} it could not fill`, ...lines, ...more]
    : ['Every open shift would be covered.'];
  // The truncation remark is dropped by the filter when there is none, so no blank line is left in
  // the detail.
  return {
    kind: 'info',
    text: `Would fill ${placed} of ${countOf(slotsConsidered, 'open shift')}`,
    detail: ['Nothing has been changed — this is a dry run.', truncated, ...rest].filter(Boolean).join('\n'),
  };
}

/** What the automatic fill favours when it can't have everything. */
export function OptimiserWeightsPanel({
  periodId,
  canEdit = true,
}: {
  periodId?: string;
  canEdit?: boolean;
}) {
  // Holds only the sliders that were touched; a missing key means the saved value applies.
  const [edits, setEdits] = useState<OptimiserWeights>({});
  const [preview, setPreview] = useState<OptimiserPreview>();
  const weights = useLoaded({ load: signal => rosterService.getOptimiserWeights(signal) });
  // A weight that was never stored, or has not loaded yet, reads as 0.
  const savedOf = (key: string) => weights.data?.[key] ?? 0;
  // Compares values, not touches: moving a slider from 40 to 60 and back to 40 is no change. The
  // test against undefined lets an edit down to 0 count. After a save, the reloaded values match
  // the edits, so this list empties without the edits being reset.
  const changed = OPTIMISER_WEIGHTS.filter(
    ({ key }) => edits[key] !== undefined && edits[key] !== savedOf(key),
  );
  useUnsaved(changed.length > 0);

  const save = useAction(
    async () => {
      // Weights are stored per facility, so saving stops with an error before the first write when
      // none is selected.
      const facilityId = getFacilityId();
      if (!facilityId) throw new Error('No facility in scope.');
      // Writes run one after another. If one fails, the earlier ones stay saved and the later ones
      // are not sent.
      for (const { key } of changed) await rosterService.setOptimiserWeight(key, edits[key] ?? 0, facilityId);
    },
    { reload: weights, done: 'Weights saved', onDone: () => setPreview(undefined) },
  );
  // Sends the period id alone, so slider moves that haven't been saved play no part in the
  // preview. The button is shown only with a period, so the empty fallback just satisfies the
  // type.
  const look = useAction(() => rosterService.previewOptimisation(periodId ?? ''), {
    done: false,
    onDone: setPreview,
  });

  return (
    <Loaded from={weights} failed="The weights could not be loaded.">
      {() => (
        <div className="ro-weights">
          <ActionErrors of={[save, look]} />
          {preview && <NoticeBar of={previewNotice(preview)} onClose={() => setPreview(undefined)} />}
          {OPTIMISER_WEIGHTS.map(({ key, label, hint }) => {
            // An edit wins over the saved value, and an edit of 0 is respected because `??` skips
            // only missing ones.
            const value = edits[key] ?? savedOf(key);
            return (
              <div key={key} className="ro-weight">
                <span>
                  <b>{label}</b>
                  <small>{hint}</small>
                </span>
                <Slider
                  aria-label={label}
                  thumbLabel={label}
                  step={5}
                  min={0}
                  max={100}
                  label={null}
                  disabled={!canEdit}
                  value={value}
                  onChange={next => setEdits(before => ({ ...before, [key]: next }))}
                />
                <Text size="sm" ta="right">
                  {value}
                </Text>
              </div>
            );
          })}
          <Group gap="sm">
            {canEdit && (
              <Button
                size="xs"
                disabled={changed.length === 0}
                loading={save.busy}
                onClick={() => save.run()}
              >
                Save weights
              </Button>
            )}
            {changed.length > 0 && (
              <>
                <Button size="xs" variant="subtle" onClick={() => setEdits({})}>
                  Discard changes
                </Button>
                <small>Unsaved. Weights take effect the next time shifts are generated.</small>
              </>
            )}
            {periodId && (
              <Button
                size="xs"
                variant="default"
                ml="auto"
                title="Runs the real fill and rolls it back"
                loading={look.busy}
                onClick={() => look.run()}
              >
                Preview on this period
              </Button>
            )}
          </Group>
        </div>
      )}
    </Loaded>
  );
}
