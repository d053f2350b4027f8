/*
 * Renders what publishing means outside the editor: whether discharges begin to wait for the form,
 * that a retired form becomes active again, and where the form will appear. The discharge warning
 * first compares draft and live placements through `newlyAwaited`; only if a place is newly
 * required does it ask for the hospital's settings, which decide between a mild note and an alert.
 * The place list and the retired note work from their props alone.
 */
import { IconAlertTriangle } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { customFormsService } from '../../services/customFormsService';
import { describeAudience } from '../../services/draftPlaces';
import { type FormBuilderMeta, pointLabel } from '../../services/formBuilding';
import type { FormDraft, FormPlacement } from '../../services/formPlaces';
import { workspaceTabSuffix } from '../../vocabulary';
import { AllDepartments } from '../places/AllDepartments';
import { newlyAwaited } from './reviewRules';
import './publish-review.css';

interface DischargeWarningProps {
  formId: string;
  draft: Pick<FormDraft, 'placements'>;
  /** Where the live version appears; none before the first. */
  live: readonly FormPlacement[];
  meta: FormBuilderMeta;
}

/** Where missing forms block a discharge, a new required one stops every discharge at that moment. */
export function DischargeWarning({ formId, draft, live, meta }: DischargeWarningProps) {
  const awaited = newlyAwaited(draft, live, meta);
  // Called before the early return below, since React needs the same hooks in the same order at
  // each render. `when` holds the request back if there is nothing to warn about.
  const settings = useLoaded({
    choice: [formId],
    when: awaited !== undefined,
    load: () => customFormsService.settings(),
  });
  if (!awaited) return null;
  const { places, fillers } = awaited;
  // `fillers` is empty when neither the places nor their touchpoints name a role.
  const who = `${fillers || 'Its usual staff'} can fill it.`;
  // Data is tested before the error, so if both are there the warning wins over the failure
  // message. Until either arrives nothing is drawn.
  if (!settings.data)
    return settings.error ? (
      <LoadFailed
        what={`It is now required at ${places}. Whether a discharge waits for it could not be looked up.`}
        error={settings.error}
        onRetry={settings.reload}
      />
    ) : null;
  if (!settings.data.enforceRequiredForms)
    return (
      <p className="pr-note">
        It is now required at {places}: whoever discharges a patient without it is warned, and departments
        that block missing forms wait for it. {who}
      </p>
    );
  return (
    <p className="pr-warn" role="alert">
      <IconAlertTriangle size={20} aria-hidden />
      <span>
        <b>Discharges will wait for this form.</b> It is now required at {places}, and a missing required form
        blocks discharge in this hospital. {who}
      </span>
    </p>
  );
}

/** The next version brings a retired form back. */
export const RetiredNote = ({ status }: { status: string }) =>
  status === 'retired' && <p className="pr-note">This form is retired. Publishing makes it active again.</p>;

/** Where a form appears, and for whom. */
export function PlaceList({ draft, meta }: Pick<DischargeWarningProps, 'draft' | 'meta'>) {
  return (
    <ul>
      {draft.placements.map((place, index) => {
        // The defaults give a missing entry its meaning: the form is optional there and not
        // limited to departments.
        const { touchpoint, requirement = 'optional', departmentIds = [], audience } = place;
        // Where a touchpoint is split by department, an empty list is spelled out as all
        // departments; elsewhere it goes unmentioned.
        const isScoped = meta.touchpoints.find(({ code }) => code === touchpoint)?.departmentScoped;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: two places may be alike
          <li key={index}>
            {pointLabel(meta, touchpoint)}
            {workspaceTabSuffix(place)} — {requirement}
            {departmentIds.length > 0 && `, ${counted(departmentIds.length, 'department')}`}
            {isScoped && departmentIds.length === 0 && (
              <>
                , <AllDepartments lower />
              </>
            )}
            {audience && ` · ${describeAudience(audience)}`}
          </li>
        );
      })}
    </ul>
  );
}
