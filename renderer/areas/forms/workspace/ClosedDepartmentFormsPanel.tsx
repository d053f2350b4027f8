/*
 * Lists the forms left behind by departments that were deleted or switched off, and takes a
 * decision for each. The open wind-downs are loaded with the 45-second refresh setting, and `draw`
 * makes one row per form: a decided form shows its outcome, an undecided one shows the selects and
 * Apply. What is picked stays in local state until Apply sends it through `decide`, which then
 * reloads the wind-downs and calls `onChanged`. The parent's forms and meta serve only to work out
 * target departments and the discharge warning.
 */
import { Button, Select } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { statusOf } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { DischargeWarning } from '../editor/publish/Consequences';
import { wordFor } from '../services/builderWords';
import { customFormsService } from '../services/customFormsService';
import type { CustomFormSummary, DepartmentWindDown, FormBuilderMeta } from '../services/formBuilding';
import './workspace.css';

/** What became of a form whose department was closed. */
const WIND_DOWN_ACTIONS: Readonly<Record<string, string>> = {
  move: 'Moved',
  facility_wide: 'Made facility-wide',
  retire: 'Retired',
  leave: 'Left suspended',
  resolved_elsewhere: 'Dealt with elsewhere',
};

/**
 * What is picked in a row but not applied yet. Both fields start out missing, and the department
 * is asked for only once the action is `move`.
 */
interface Choice {
  action?: string;
  toDepartmentId?: string;
}

interface ClosedDepartmentFormsPanelProps {
  /** The facility's forms: what is required at discharge counts for a new department at once. */
  forms: readonly CustomFormSummary[];
  meta: FormBuilderMeta;
  /**
   * Called after a decision went through, so that the parent can refresh what it holds itself; the
   * wind-downs are reloaded here.
   */
  onChanged: () => void;
}

type WindDownForm = DepartmentWindDown['forms'][number];

/**
 * A form without an action counts as open. With three forms of which one already has `retire`, the
 * head speaks of 2 forms that "still need" a decision; with exactly one left the verb becomes
 * "needs". Any `why` other than `deleted` reads as switched off.
 */
function windDownHead({ departmentName, why, forms }: DepartmentWindDown): string {
  const open = forms.filter(({ action }) => !action).length;
  const what = why === 'deleted' ? 'was deleted' : 'is switched off';
  return `${departmentName} ${what} — ${counted(open, 'form')} still need${open === 1 ? 's' : ''} a decision. Its places are suspended until you decide.`;
}

/** Forms of departments that were closed: each waits for a decision. */
export function ClosedDepartmentFormsPanel({ forms, meta, onChanged }: ClosedDepartmentFormsPanelProps) {
  const windDowns = useLoaded({ load: () => customFormsService.windDowns('open'), every: 45_000 });
  // Keyed by wind-down and form together, so a form that turns up in two wind-downs keeps a
  // separate choice in each.
  const [choices, setChoices] = useState<Readonly<Record<string, Choice>>>({});
  // The empty default for `action` only satisfies the type: Apply stays disabled until an action
  // is picked.
  const decide = useAction(
    (windDownId: string, formId: string, { action = '', toDepartmentId }: Choice) =>
      customFormsService.decideWindDown(windDownId, formId, { action, toDepartmentId }),
    { reload: windDowns, done: 'Decided', onDone: onChanged },
  );
  // An error does not hide rows that are already there. The failure notice below appears only when
  // there is no data at all, and a 403 hides the whole panel even if rows were loaded earlier.
  const { data = [], error } = windDowns;
  // Who may not decide has nothing to see here.
  if (statusOf(error) === 403 || (data.length === 0 && !error)) return null;

  const draw = (windDown: DepartmentWindDown, form: WindDownForm) => {
    const key = `${windDown._id} ${form.customFormId}`;
    const choice = choices[key] ?? {};
    // Merges into the newest state, so picking a department keeps the action already picked.
    // Clearing a select passes `undefined`, which overwrites the old value instead of leaving it.
    const choose = (next: Choice) => setChoices(now => ({ ...now, [key]: { ...now[key], ...next } }));
    // Missing parts drop out before joining: a `move` with a department name but no decider reads
    // "Moved to Cardiology".
    const decided = [
      wordFor(WIND_DOWN_ACTIONS, form.action),
      form.toDepartmentName && `to ${form.toDepartmentName}`,
      form.decidedByName && `by ${form.decidedByName}`,
    ];
    // `retire` is ready as soon as it is picked, while `move` also needs its department. The value
    // is a string or `undefined` rather than a boolean, so it is used only as a condition.
    const isReady = choice.action && (choice.action !== 'move' || choice.toDepartmentId);
    // A form can move only to a department that is live, and not back to the one being wound down.
    const others = meta.departments.filter(({ id, live }) => live && id !== windDown.departmentId);
    // Only these two outcomes offer the form somewhere again, so only they can add to what a
    // discharge requires. The warning waits for a complete choice.
    const isOffered = isReady && (choice.action === 'move' || choice.action === 'facility_wide');
    // The wind-down's form carries no places here, so they come from the parent's list. A form not
    // found there, as while that list is still loading, gives no places.
    const suspended = forms.find(({ _id }) => _id === form.customFormId)?.placements ?? [];
    // Builds the places as they would stand after the decision: only suspended ones are taken, and
    // the suspension reason and `isActive` are stripped. A picked department replaces the place's
    // `departmentIds`; with none picked they become `undefined`.
    const placements = suspended.flatMap(({ suspendedReason, isActive: _, ...place }) => {
      const departmentIds = choice.toDepartmentId ? [choice.toDepartmentId] : undefined;
      return suspendedReason ? [{ ...place, departmentIds }] : [];
    });
    return (
      <li key={key}>
        <span>
          <b>{form.formName}</b>
          <small>
            {form.ownedByDepartment ? `Built by ${windDown.departmentName}` : form.formCode}
            {form.restricted && ' · Department only'}
          </small>
        </span>
        {form.action ? (
          <span>{decided.filter(Boolean).join(' ')}</span>
        ) : (
          <>
            <Select
              size="xs"
              aria-label={`What becomes of ${form.formName}`}
              placeholder="Choose…"
              data={[
                { value: 'move', label: 'Move to another department' },
                ...(form.canMakeFacilityWide
                  ? [{ value: 'facility_wide', label: 'Make facility-wide' }]
                  : []),
                { value: 'retire', label: 'Retire' },
                ...(form.canLeave ? [{ value: 'leave', label: 'Leave suspended' }] : []),
              ]}
              value={choice.action ?? null}
              onChange={action => choose({ action: action ?? undefined })}
            />
            {choice.action === 'move' && (
              <Select
                size="xs"
                aria-label={`Department for ${form.formName}`}
                placeholder="Department…"
                data={others.map(({ id, name }) => ({ value: id, label: name }))}
                value={choice.toDepartmentId ?? null}
                onChange={id => choose({ toDepartmentId: id ?? undefined })}
              />
            )}
            <Button
              size="xs"
              variant="default"
              disabled={!isReady || decide.busy}
              onClick={() => void decide.run(windDown._id, form.customFormId, choice)}
            >
              Apply
            </Button>
            {isOffered && (
              <DischargeWarning formId={form.customFormId} draft={{ placements }} live={[]} meta={meta} />
            )}
          </>
        )}
      </li>
    );
  };
  return (
    <section className="fm-closed" aria-label="Closed departments' forms">
      {error !== null && data.length === 0 && (
        <LoadFailed
          what="The forms of closed departments could not be loaded."
          error={error}
          onRetry={windDowns.reload}
        />
      )}
      <ActionError of={decide} />
      {data.map(windDown => (
        <div key={windDown._id}>
          <p>
            <IconAlertTriangle size={18} aria-hidden /> {windDownHead(windDown)}
          </p>
          <ul>{windDown.forms.map(form => draw(windDown, form))}</ul>
        </div>
      ))}
    </section>
  );
}
