/*
 * Draws a request's stages as a numbered list, all worked out from one number: the position of the
 * current stage. Stages before it carry a mark, the one at it is announced as the current step,
 * and later ones show their own number.
 */
import { IconCheck, IconMinus } from '@tabler/icons-react';
import { MAINTENANCE_STAGE_LABELS, MAINTENANCE_STAGES } from '../vocabulary';
import '../maintenance.css';

interface MaintenanceStageStepsProps {
  /** "done" once all of them are over. */
  stage: string;
  /** Nobody had to look first. */
  skipInspection?: boolean;
  /** Nothing had to be bought. */
  skipProcurement?: boolean;
}

/** How far a request has come, in one line. */
export function MaintenanceStageSteps(props: MaintenanceStageStepsProps) {
  const { stage, skipInspection, skipProcurement } = props;
  const skipped = [skipInspection && 'inspection', skipProcurement && 'procurement'];
  // "done" lies one past the last index, so every stage counts as over. A stage that is not in the
  // list gives -1, which leaves all steps numbered and none current.
  const place =
    stage === 'done' ? MAINTENANCE_STAGES.length : MAINTENANCE_STAGES.findIndex(each => each === stage);
  return (
    <ol className="mt-steps" aria-label="Stages">
      {MAINTENANCE_STAGES.map((each, at) => {
        // A stage that was not needed gets its dash only once the request is past it; until then
        // it keeps its number.
        const isSkipped = skipped.includes(each) && place > at;
        const isDone = at < place && !isSkipped;
        const Mark = isSkipped ? IconMinus : IconCheck;
        return (
          <li
            key={each}
            aria-current={at === place ? 'step' : undefined}
            data-done={isDone || undefined}
            data-skipped={isSkipped || undefined}
            title={isSkipped ? 'Not needed' : undefined}
          >
            <i aria-hidden="true">{at < place ? <Mark size={11} stroke={3} /> : at + 1}</i>
            {MAINTENANCE_STAGE_LABELS.label(each)}
          </li>
        );
      })}
    </ol>
  );
}
